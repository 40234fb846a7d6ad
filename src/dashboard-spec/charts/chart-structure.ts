/*
 * Finds what keeps a chart from being drawn, in four stages: the shape of the table, the
 * references to columns, the columns of values, and the rules of the chart type. `checkStructure`
 * passes the findings of a stage through `tellFaults`, together with the caller's `reasons`, and
 * returns at the first stage that leaves errors. Later stages can therefore look up columns and
 * cells without asking again whether they are there.
 */
import type { ShownChart } from '../shown/shown-spec.ts';
import { checkRowWidths, columnIndex } from '../tables/table-shape.ts';
import { columnOf, valueColumns, yList } from './chart-columns.ts';
import { type ChartFault, notNumeric, refusal, tellFaults } from './chart-faults.ts';
import { typeFaults } from './chart-type-rules.ts';
import { GRID_CHART_TYPES, SINGLE_VALUE_CHART_TYPES, VALUE_CHART_TYPES } from './chart-types.ts';

function tableFaults({ data }: ShownChart): string[] {
  const errors: string[] = [];
  columnIndex(data.columns, 'data.', errors);
  checkRowWidths(data.rows, data.columns.length, 'data.', errors);
  return errors;
}

function* referenceFaults(chart: ShownChart): Generator<ChartFault> {
  const { type, enc, highlight } = chart;
  // A field that is left out is no fault here; only a name without a column is.
  const isMissing = (id: string | undefined) => id !== undefined && !columnOf(chart, id);
  for (const field of ['x', 'color', 'value', 'target', 'size', 'order'] as const) {
    if (isMissing(enc[field])) yield `enc.${field} refers to missing column "${enc[field]}"`;
  }
  const values = valueColumns(chart);
  // In a grid `enc.y` names the rows, not the numbers, so its own list is checked instead of the
  // value columns.
  for (const id of GRID_CHART_TYPES.has(type) ? yList(chart) : values) {
    if (isMissing(id)) yield `enc.y refers to missing column "${id}"`;
  }
  if (isMissing(highlight?.column)) yield `highlight.column refers to missing column "${highlight?.column}"`;
  if (!enc.x) yield 'enc.x is required: the category (or date) column; the category always goes to x';
  // A histogram may go without values, since it can count the raw numbers of `enc.x` itself.
  if (values.length === 0 && type !== 'histogram') {
    yield VALUE_CHART_TYPES.has(type)
      ? `enc.value is required: the numeric column of the ${type}`
      : 'enc.y is required: the numeric column(s)';
  }
}

function* valueFaults(chart: ShownChart): Generator<ChartFault> {
  const { type, enc } = chart;
  const values = valueColumns(chart);
  // The target is drawn against the values, so it has to be numeric and in their currency too.
  const measures = [...values, ...(enc.target === undefined ? [] : [enc.target])];
  const currencies = new Map<string, string>();
  for (const id of measures) {
    const semantic = columnOf(chart, id)?.semantic;
    // Money without a currency counts as a kind of its own: one column in USD and one without a
    // code make two codes, and the chart is refused.
    if (semantic?.t === 'money') currencies.set(id, semantic.currency ?? 'no code');
  }
  const codes = new Set(currencies.values());
  if (codes.size > 1) {
    const ids = [...currencies.keys()].map((id) => JSON.stringify(id)).join(', ');
    yield refusal(
      `columns ${ids} hold money in different currencies (${[...codes].join(', ')}), so one axis and sign would be false; draw each currency on its own chart`,
      'у рядов разные валюты',
    );
  }
  if (SINGLE_VALUE_CHART_TYPES.has(type) && values.length !== 1) yield `${type} takes exactly one value column`;
  if (type === 'histogram' && values.length > 1) {
    yield 'histogram takes at most one value column in enc.y: the count (or weight) of each value or bin';
  }
  for (const id of measures) {
    const fault = notNumeric(chart, id);
    if (fault) yield `${fault}; categories go to enc.x`;
  }
}

/** Whether a chart can be drawn as its type says. Each stage relies on what the one before has checked. */
export function checkStructure(chart: ShownChart, reasons: string[]): string[] {
  // The last two stages are generators, so their bodies run only while `tellFaults` reads them.
  for (const stage of [tableFaults, referenceFaults, valueFaults]) {
    const errors = tellFaults(stage(chart), reasons);
    if (errors.length > 0) return errors;
  }
  return tellFaults(typeFaults(chart), reasons);
}
