import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import { NUMERIC_SEMANTIC_TYPES } from '../../../dashboard-spec/vocabulary.ts';
import { nameText } from '../formatting/format-value.ts';

const NAMELESS = 'пусто';

/** The charting library keeps what it knows by name in plain objects: this one would change all of them. */
const PROTOTYPE = '__proto__';
const INVISIBLE_JOINER = '\u2060';

/** A line break has no place on an axis. */
function inOneLine(text: string): string {
  const line = text.replace(/\s*[\n\r]\s*/g, ' ');
  return line === PROTOTYPE ? line + INVISIBLE_JOINER : line;
}

function nameOf(cell: Cell): string {
  if (cell === null || cell === '') return NAMELESS;
  return inOneLine(nameText(cell));
}

/** The cells of a column as names: those that differ still do, whatever has become of them. */
function namesInColumn(cells: readonly Cell[]): readonly string[] {
  const distinct = [...new Set(cells)];
  const isKept = (cell: Cell) => cell === nameOf(cell);
  const taken = new Set(distinct.filter(isKept));
  const names = new Map<Cell, string>();
  for (const cell of distinct) {
    const name = nameOf(cell);
    let free = name;
    for (let count = 2; !isKept(cell) && taken.has(free); count += 1) free = `${name} (${count})`;
    taken.add(free);
    names.set(cell, free);
  }
  return cells.map((cell) => names.get(cell) ?? '');
}

/** As a chart is drawn: cells that would name something and are empty are named, too, and names have one line. */
export function withNames(chart: ShownChart): ShownChart {
  const { highlight } = chart;
  const columns = chart.data.columns.map((column) => ({ ...column, title: inOneLine(column.title) }));
  const cells = columns.map(({ semantic }, place) => {
    const own = chart.data.rows.map((row) => row[place] ?? null);
    return NUMERIC_SEMANTIC_TYPES.has(semantic.t) ? own : namesInColumn(own);
  });
  const rows = chart.data.rows.map((_, row) => cells.map((column) => column[row] ?? null));
  return {
    ...chart,
    data: { columns, rows },
    ...(highlight && { highlight: { ...highlight, values: highlight.values.map(nameOf) } }),
  };
}
