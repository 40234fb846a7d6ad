/*
 * Reads the tables of .xlsx and .csv files and sets the totals of each apart from its rows. The
 * outcomes must be kept distinct: a list of tables, an empty list if there are none or the file is
 * of another kind, null if it can't be read, and a refusal with its code.
 */
import { documentExtensionOf } from '../../../src/contract/documents.ts';
import type { Refused } from './document-blocks.ts';
import { readCsv } from './read-csv.ts';
import { readText } from './read-text.ts';
import { type DocumentTable, readWorkbook } from './read-workbook.ts';
import { setTotalsApart, type TotalRows } from './total-rows.ts';

const ANY_CELL = /[^\s,;|"]/;

/** The tables of a file that consists of them, as texts: numbers with a point, dates as 2026-05-31. */
export async function tablesOf(
  name: string,
  bytes: Uint8Array,
): Promise<readonly (DocumentTable & TotalRows)[] | null | Refused> {
  const extension = documentExtensionOf(name);
  if (extension === '.xlsx') {
    const tables = await readWorkbook(bytes);
    return tables && 'refused' in tables ? tables : (tables?.map(setTotalsApart) ?? null);
  }
  if (extension !== '.csv') return [];
  const text = readText(bytes);
  if (text === null) return null;
  const table = readCsv(text);
  if (table) return [setTotalsApart({ sheet: null, ...table })];
  // No table can mean two things here. Text with nothing but blanks, separators and quotes, such
  // as ",,", simply has none; if anything else is in it, there was content that readCsv didn't
  // take.
  return ANY_CELL.test(text) ? { refused: 'too_large' } : [];
}
