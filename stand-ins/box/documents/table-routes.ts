import { z } from 'zod';
import { documentExtensionOf } from '../../../src/contract/documents.ts';
import { FILE_PREPARE_WAIT_MAX_MS } from '../../../src/contract/file-limits.ts';
import {
  THREAD_TABLES_FILES_MAX,
  type ThreadTable,
  type ThreadTablesView,
  threadTablesViewSchema,
} from '../../../src/contract/file-preparation.ts';
import { FILE_LIBRARY_PATH, fileIdSchema } from '../../../src/contract/files.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { createStoredFiles, type StoredFile } from '../files/stored-files.ts';
import { tablePassport } from './convert-document.ts';
import { readCsv } from './read-csv.ts';
import { readText } from './read-text.ts';
import { setTotalsApart } from './total-rows.ts';

const questionSchema = z.object({
  files: z
    .string()
    .transform((ids) => ids.split(','))
    .pipe(z.array(fileIdSchema).max(THREAD_TABLES_FILES_MAX)),
  waitMs: z.coerce.number().int().min(0).max(FILE_PREPARE_WAIT_MAX_MS).default(0),
});

/** CSV files of one question that belong together are taken for the parts of one table. */
export function tableRoutes(parts: BoxParts): Routes {
  const files = createStoredFiles(parts);
  const joined = new Map<string, readonly ThreadTable[]>();

  /** What stands alone is no part of anything. */
  const filesOfTables = (found: readonly StoredFile[]): StoredFile[][] => {
    const groups: (readonly Named[])[] = [];
    for (const file of found) {
      const one = { file, columns: readCsv(readText(parts.blobs.get(file.sha256)) ?? '')?.columns ?? null };
      const own = groups.filter((group) => group.some((other) => belongTogether(one, other)));
      for (const group of own) groups.splice(groups.indexOf(group), 1);
      groups.push([...own.flat(), one]);
    }
    return groups.flatMap((group) => (group.length > 1 ? [group.map((one) => one.file)] : []));
  };

  const csvFile = (personId: string, fileId: string) => {
    const file = files.findInUse(personId, fileId);
    return file && documentExtensionOf(file.name) === '.csv' ? file : [];
  };

  const join = (found: readonly StoredFile[]): ThreadTable => {
    // A file that is replaced makes another set.
    const partsKey = found.map(({ version_id }) => version_id).join(' ');
    const title = titleOfParts(found.map(({ name }) => name));
    const contents = found.map(({ name, sha256 }) => ({ name, bytes: parts.blobs.get(sha256) }));
    const fileIds = found.map(({ id }) => id);
    return { title, partsKey, parts: found.length, fileIds, ...joinTables(title, contents) };
  };

  return {
    [`GET ${FILE_LIBRARY_PATH}/threads/{threadId}/tables`]: parts.routes.forPeople(
      { query: questionSchema, answer: threadTablesViewSchema },
      ({ person, query }): ThreadTablesView => {
        const found = query.files.flatMap((id) => csvFile(person.id, id));
        if (found.length < 2) return { tables: [], relations: [], pending: [] };
        const key = found.map(({ version_id }) => version_id).join(' ');
        const known = joined.get(key);
        const tables = known ?? filesOfTables(found).map(join);
        joined.set(key, tables);
        if (known || query.waitMs > 0 || tables.length === 0)
          return { tables: [...tables], relations: [], pending: [] };
        // Joining takes this server no time, yet whoever asks first and doesn't wait learns only that it has begun.
        const begun = tables.map(({ title, partsKey, parts: count, fileIds }) => ({
          title,
          partsKey,
          parts: count,
          fileIds,
        }));
        return {
          tables: begun.map((table) => ({ ...table, state: 'assembling' })),
          relations: [],
          pending: ['assemble'],
        };
      },
    ),
  };
}

interface TablePart {
  readonly name: string;
  readonly bytes: Uint8Array;
}

/** Puts files with one header together to one table, or tells which of them doesn't fit. */
function joinTables(
  title: string,
  files: readonly TablePart[],
): Pick<ThreadTable, 'state' | 'reason' | 'note' | 'markdown'> {
  const parts = files.flatMap(({ name, bytes }) => {
    const table = readCsv(readText(bytes) ?? '');
    return table ? { name, ...setTotalsApart(table) } : [];
  });
  const [first] = parts;
  if (!first || parts.length < files.length) return { state: 'failed', reason: 'convert_failed' };
  const header = JSON.stringify(first.columns);
  const misfit = parts.find(({ columns }) => JSON.stringify(columns) !== header);
  if (misfit) {
    const note = `Таблицу «${title}» собрать не удалось: в файле «${misfit.name}» не те колонки, что в «${first.name}».`;
    return { state: 'failed', reason: 'different_columns', note };
  }
  const rows = parts.flatMap((part) => part.rows);
  return {
    state: 'ready',
    markdown: tablePassport([{ title, columns: first.columns, rows, totals: parts.flatMap(({ totals }) => totals) }]),
  };
}

const wordsOfName = (name: string) => name.replace(/\.[^.]*$/, '').split(/[\s_,-]+/);

interface Named {
  readonly file: StoredFile;
  /** Null for a file that can't be read. */
  readonly columns: readonly string[] | null;
}

/** Their columns are equal, or their names begin alike: then a column may have another name in one of them. */
function belongTogether(one: Named, other: Named): boolean {
  const isAlike = firstWord(one.file.name) === firstWord(other.file.name);
  if (!one.columns || !other.columns) return isAlike;
  const shared = one.columns.filter((name) => other.columns?.includes(name));
  return isAlike ? shared.length > 0 : JSON.stringify(one.columns) === JSON.stringify(other.columns);
}

/** Numbers before it, such as a year, say nothing of what a file holds. */
const firstWord = (name: string) => wordsOfName(name.toLowerCase()).find((word) => /\p{L}/u.test(word));

/** What the names begin with in common: «Продажи» for «Продажи, май.csv» and «Продажи, июнь.csv». */
function titleOfParts(names: readonly string[]): string {
  const [first = [], ...others] = names.map(wordsOfName);
  const different = first.findIndex((word, place) => others.some((words) => words[place] !== word));
  const common = different === -1 ? first : first.slice(0, different);
  return common.join(' ') || `${first.join(' ')} и другие`;
}
