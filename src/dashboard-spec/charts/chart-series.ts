/*
 * Takes out of a chart the series that carry no information and the totals that stand among their
 * own parts. Series leave by narrowing `y`, total rows by replacing the row list, and the notes
 * returned tell what went. Both functions leave the chart as it is where nothing would remain.
 * They run before parts and lines are folded, so what goes here takes up no place under the limits
 * there.
 */
import type { ShownChart } from '../shown/shown-spec.ts';
import type { Cell } from '../slices/slice-results.ts';
import { cellsOf, distinctTexts, isSplitByColor, setY, titleOfColumn, yList } from './chart-columns.ts';
import { hasToken, isTotalLabel, PLAN_TOKENS } from './chart-labels.ts';
import { type ChartType, OBJECT_CHART_TYPES, VALUE_CHART_TYPES } from './chart-types.ts';

const STACKED_TYPES: ReadonlySet<ChartType> = new Set(['bar_stacked', 'area_stacked', 'streamgraph']);
const TOTAL_ROW_TYPES: ReadonlySet<ChartType> = new Set(['donut', 'pie', 'treemap', 'sunburst', 'bar_stacked']);
const MAX_MISSING_SHARE = 0.7;
const MIN_CONSTANT_VALUES = 3;

function weakness(chart: ShownChart, id: string): string | undefined {
  const cells = cellsOf(chart, id);
  const numbers = cells.filter((cell) => typeof cell === 'number');
  // `Math.max` keeps a chart without rows from dividing by zero; its columns then count as 100%
  // empty. Text cells count as missing too.
  const missing = 1 - numbers.length / Math.max(1, cells.length);
  if (missing > MAX_MISSING_SHARE) return `${Math.round(missing * 100)}% of its cells are empty`;
  const [first] = numbers;
  const isConstant = numbers.length >= MIN_CONSTANT_VALUES && numbers.every((number) => number === first);
  // A constant zero stays, and so does a constant part of a stack, since it still adds to the
  // height of the whole.
  if (!isConstant || first === 0 || STACKED_TYPES.has(chart.type)) return;
  if (hasToken(`${id} ${titleOfColumn(chart, id)}`, PLAN_TOKENS)) return;
  return `it holds one value, ${first}, in every row`;
}

/** Takes away series that are nearly empty or say nothing, as long as one is left. */
export function dropWeakSeries(chart: ShownChart): string[] {
  const { type } = chart;
  const series = yList(chart);
  const isJudged = !VALUE_CHART_TYPES.has(type) && !OBJECT_CHART_TYPES.has(type);
  if (!isJudged || type === 'boxplot' || type === 'bullet' || series.length < 2) return [];
  const weak = new Map<string, string>();
  for (const id of series) {
    const reason = weakness(chart, id);
    if (reason) weak.set(id, `column "${id}" dropped: ${reason}`);
  }
  // Filtered from `series`, so the order of the lines is kept. If all are weak the chart stays
  // whole.
  const kept = series.filter((id) => !weak.has(id));
  if (weak.size === 0 || kept.length === 0) return [];
  setY(chart, kept);
  const missing = [...weak.keys()].map((id) => titleOfColumn(chart, id));
  chart.drawn = { shown: kept.length, of: series.length, missing };
  return [...weak.values()];
}

function dropTotalRows(chart: ShownChart, id: string | undefined, word: string): string[] {
  const cells = cellsOf(chart, id);
  const isTotal = (cell: Cell | undefined) => cell !== undefined && isTotalLabel(cell);
  // `cells` was read from the same rows, so the index matches.
  const rows = chart.data.rows.filter((_, row) => !isTotal(cells[row]));
  if (rows.length === 0 || rows.length === chart.data.rows.length) return [];
  // A new list is set and the old one left alone, because the caller's chart still holds it.
  chart.data.rows = rows;
  return distinctTexts(cells.filter(isTotal)).map(
    (label) => `${word} «${label}» dropped: a total is not a part of itself`,
  );
}

/** Takes totals away from among their own parts. */
export function dropTotals(chart: ShownChart): string[] {
  const { type, enc } = chart;
  const notes: string[] = [];
  if (STACKED_TYPES.has(type)) {
    const series = yList(chart);
    // The id or the title is enough: a column v titled «Итого» is a total.
    const totals = series.filter((id) => isTotalLabel(id) || isTotalLabel(titleOfColumn(chart, id)));
    if (totals.length > 0 && totals.length < series.length) {
      setY(
        chart,
        series.filter((id) => !totals.includes(id)),
      );
      for (const id of totals) {
        notes.push(
          `column «${titleOfColumn(chart, id)}» dropped from the stack: a total is not added on top of its parts`,
        );
      }
    }
    // `dropTotalRows` reads the cells anew, so a stack can lose total series here and total
    // categories below without the indexes drifting apart.
    if (isSplitByColor(chart)) notes.push(...dropTotalRows(chart, enc.color, 'series'));
  }
  if (TOTAL_ROW_TYPES.has(type)) notes.push(...dropTotalRows(chart, enc.x, 'row'));
  if ((type === 'treemap' || type === 'sunburst') && isSplitByColor(chart)) {
    notes.push(...dropTotalRows(chart, enc.color, 'group'));
  }
  return notes;
}
