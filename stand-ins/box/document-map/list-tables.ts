/*
 * Describes the tables of a document page by page, each with its address, size, header and first
 * rows, until the budget of tokens is used up. The last line tells which tables were shown and
 * with what offset to go on.
 */
import { countTokens } from '../language-model/count-tokens.ts';
import type { DocumentMap } from './document-map.ts';
import { headerLines, type MapTable, rowGlimpse } from './map-table.ts';

const ROWS_SHOWN = 3;
const CELL_LENGTH = 100;

export function listTables({ places }: DocumentMap, { offset, budget }: { offset: number; budget: number }): string {
  const tables = places.flatMap(({ address, block }) => (block.kind === 'table' ? { address, table: block } : []));
  if (tables.length === 0) return 'This document has no tables.';
  if (offset >= tables.length) return `This document has ${tables.length} tables: none is left after offset ${offset}.`;
  const shown: string[] = [];
  let tokens = 0;
  for (const { address, table } of tables.slice(offset)) {
    const text = describe(address, table);
    tokens += countTokens(text);
    // The first table is shown even if it alone exceeds the budget: otherwise the same offset
    // would come back again and again.
    if (shown.length > 0 && tokens > budget) break;
    shown.push(text);
  }
  // With offset 2 and three tables shown, `end` is 5: the answer says tables 3 to 5, and the next
  // offset is 5.
  const end = offset + shown.length;
  const next = end < tables.length ? ` See the next ones with offset ${end}.` : '';
  return `${shown.join('\n\n')}\n\n[Shown: tables ${offset + 1} to ${end} of ${tables.length}.${next}]`;
}

function describe(address: string, table: MapTable): string {
  const { caption, columns, rows } = table;
  const shortened = (text: string) => (text.length > CELL_LENGTH ? `${text.slice(0, CELL_LENGTH)}…` : text);
  return [
    `[${address}] ${caption ?? '(no caption)'}`,
    `Rows: ${rows.length}, columns: ${columns.length}`,
    headerLines(table),
    ...rows.slice(0, ROWS_SHOWN).map((row) => rowGlimpse(row.map(shortened))),
  ].join('\n');
}
