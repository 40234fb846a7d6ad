import { documentExtensionOf } from '../../../src/contract/documents.ts';
import { readCsv } from './read-csv.ts';
import { readText } from './read-text.ts';
import { type DocumentTables, readWorkbook } from './read-workbook.ts';

const ANY_CELL = /[^\s,;"]/;

/** The tables of a file that consists of them, as texts: numbers with a point, dates as 2026-05-31. */
export async function tablesOf(name: string, bytes: Uint8Array): Promise<DocumentTables> {
  const extension = documentExtensionOf(name);
  if (extension === '.xlsx') return readWorkbook(bytes);
  if (extension !== '.csv') return [];
  const text = readText(bytes);
  if (text === null) return null;
  const table = readCsv(text);
  if (table) return [{ sheet: null, notes: [], ...table }];
  return ANY_CELL.test(text) ? { refused: 'too_large' } : [];
}
