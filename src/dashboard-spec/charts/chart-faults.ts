import type { ShownChart } from '../shown/shown-spec.ts';
import type { Cell } from '../slices/slice-results.ts';
import { cellsOf, columnOf } from './chart-columns.ts';

/** A fault of which the person is told, too. */
interface Refusal {
  readonly model: string;
  readonly person: string;
}
export type ChartFault = string | Refusal;

export const refusal = (model: string, person: string): Refusal => ({ model, person });

/** What the model reads; what the person reads joins `reasons`. */
export function tellFaults(faults: Iterable<ChartFault>, reasons: string[]): string[] {
  return Array.from(faults, (fault) => {
    if (typeof fault === 'string') return fault;
    reasons.push(fault.person);
    return fault.model;
  });
}

/** Names the first cell of a column that is wrong. */
export function wrongCell(chart: ShownChart, id: string | undefined, isWrong: (cell: Cell) => boolean) {
  const cells = cellsOf(chart, id);
  const row = cells.findIndex(isWrong);
  return row < 0 ? undefined : `rows[${row}] has ${JSON.stringify(cells[row])}`;
}

export function notNumeric(chart: ShownChart, id: string | undefined) {
  const found = wrongCell(chart, id, (cell) => cell !== null && typeof cell !== 'number');
  return found && `column "${id}" must hold numbers (or null), ${found}`;
}

/** A column and what its values are. */
export const columnAndType = (chart: ShownChart, id: string | undefined) =>
  `"${id}" is ${JSON.stringify(columnOf(chart, id)?.semantic.t)}`;
