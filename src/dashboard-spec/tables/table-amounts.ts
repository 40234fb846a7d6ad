import type { ShownTable } from '../shown/shown-spec.ts';
import type { Cell } from '../slices/slice-results.ts';
import { amountColumn, parseAmount } from './amounts.ts';

interface TableReading {
  readonly table: ShownTable;
  readonly repaired: readonly string[];
  /** Tell of columns of numbers in which other texts stand. These columns stay as they are. */
  readonly errors: readonly string[];
}

/** Turns amounts that were written as text into numbers. */
export function withNumericAmounts(table: ShownTable): TableReading {
  const repaired: string[] = [];
  const errors: string[] = [];
  const { highlight, total } = table;
  const columns = [...table.columns];
  const lines = (total ? [...table.rows, total] : table.rows).map((line): Cell[] => [...line]);
  const converted = new Set<string>();
  for (const [position, column] of columns.entries()) {
    const cells = lines.map((line) => line[position] ?? null);
    const read = amountColumn(column.semantic, cells);
    const name = `column "${column.title || column.id}" ("${column.id}")`;
    if (!read.ok) {
      errors.push(
        `${name}: ${JSON.stringify(read.bad)} is not a number; write the value as a number (1200000, not "1,2 млн ₽"); the window adds the scale and the currency sign itself`,
      );
    } else if (read.converted) {
      repaired.push(`${name}: amounts written as text became numbers with semantic "${read.semantic.t}"`);
      converted.add(column.id);
      columns[position] = { ...column, semantic: read.semantic };
      // A line that is too short stays so: it is told of later.
      for (const [row, line] of lines.entries()) if (position < line.length) line[position] = read.cells[row] ?? null;
    }
  }
  const shown = { ...table, columns, rows: lines.slice(0, table.rows.length), ...(total && { total: lines.at(-1) }) };
  if (highlight && converted.has(highlight.column)) {
    const values = highlight.values.map((value) => String(parseAmount(value)?.value ?? value));
    shown.highlight = { ...highlight, values };
  }
  return { table: shown, repaired, errors };
}
