/*
 * Joins CSV files that have the same columns into one table, and makes a title from the words
 * their names share. One unfit file fails the whole: nothing is joined in part.
 */
import type { ThreadTable } from '../../../src/contract/file-preparation.ts';
import { readCsv } from '../documents/read-csv.ts';
import { readText } from '../documents/read-text.ts';
import { tablePassport } from '../documents/table-passport.ts';

interface TablePart {
  readonly name: string;
  readonly bytes: Uint8Array;
}

/** Puts files with one header together to one table, or tells which of them doesn't fit. */
export function joinTables(
  title: string,
  files: readonly TablePart[],
): Pick<ThreadTable, 'state' | 'reason' | 'note' | 'markdown'> {
  const parts = files.flatMap(({ name, bytes }) => {
    const table = readCsv(readText(bytes) ?? '');
    return table ? { name, ...table } : [];
  });
  const [first] = parts;
  // A file that gave no table was dropped above, so fewer parts than files means that one couldn't
  // be read. No files at all fail as well.
  if (!first || parts.length < files.length) return { state: 'failed', reason: 'convert_failed' };
  // Compared as JSON, columns must agree in spelling and order, and ["a,b"] stays different from
  // ["a", "b"].
  const header = JSON.stringify(first.columns);
  const misfit = parts.find(({ columns }) => JSON.stringify(columns) !== header);
  if (misfit) {
    const note = `Таблицу «${title}» собрать не удалось: в файле «${misfit.name}» не те колонки, что в «${first.name}».`;
    return { state: 'failed', reason: 'different_columns', note };
  }
  const rows = parts.flatMap((part) => part.rows);
  return { state: 'ready', markdown: tablePassport(title, { columns: first.columns, rows }) };
}

/** What the names begin with in common: «Продажи» for «Продажи, май.csv» and «Продажи, июнь.csv». */
export function titleOfParts(names: readonly string[]): string {
  const [first = [], ...others] = names.map((name) => name.replace(/\.[^.]*$/, '').split(/[\s_,-]+/));
  // For the names above, place 0 agrees and place 1 differs, so one word is kept. With no common
  // word, the first name and «и другие» make the title.
  const different = first.findIndex((word, place) => others.some((words) => words[place] !== word));
  const common = different === -1 ? first : first.slice(0, different);
  return common.join(' ') || `${first.join(' ')} и другие`;
}
