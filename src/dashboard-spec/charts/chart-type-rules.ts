/*
 * Holds a chart to the demands of its type. `TYPE_RULES` pairs sets of types with rules, and
 * `typeFaults` runs those that match, in the order of the table, collecting every fault they
 * return. A rule answers with a plain message, or with a `refusal` that carries a second, short
 * text in Russian. The rules read cells straight from the columns, so they count on
 * `checkStructure` having checked references and numbers before.
 */
import type { ShownChart } from '../shown/shown-spec.ts';
import type { Cell } from '../slices/slice-results.ts';
import {
  cellsOf,
  haveOneUnit,
  isNegative,
  isNumericColumn,
  isSplitByColor,
  semanticTypeOf,
  valueColumns,
  yList,
} from './chart-columns.ts';
import { type ChartFault, columnAndType, notNumeric, refusal, wrongCell } from './chart-faults.ts';
import { checkObjects } from './chart-object-rules.ts';
import { checkPathOrder } from './chart-path-rules.ts';
import {
  CHART_TYPES,
  type ChartType,
  GRID_CHART_TYPES,
  OBJECT_CHART_TYPES,
  SCATTER_CHART_TYPES,
  TIME_CHART_TYPES,
} from './chart-types.ts';
import { addsUp } from './joined-cells.ts';
import { codeDepth, isHierarchicalCode } from './label-codes.ts';
import { isDateValue } from './label-order.ts';

/**
 * Four levels still pass: 01.11.12 has three, while 01.02.03.04.05 has five and is refused.
 */
const MAX_SUNBURST_DEPTH = 4;
export const CORRELATION_MIN = -1;
export const CORRELATION_MAX = 1;
const BOXPLOT_STATS = ['min', 'q1', 'median', 'q3', 'max'];

/**
 * A day with a clock time behind it, as in 2025-01-31T09:30:00. The pattern ends at the first
 * colon, so whatever follows the hour is not looked at.
 */
const EXACT_TIME = /^\d{4}-\d\d-\d\d[T ]\d\d:/;

/**
 * Asks three things in turn, and the first that fails is told: is the column a date, is each row
 * filled, can each cell be read as a date.
 */
function timeAxis(chart: ShownChart) {
  const { type, enc } = chart;
  if (semanticTypeOf(chart, enc.x) !== 'date') {
    return `for "${type}" enc.x must be a date column (semantic {"t":"date"}), but ${columnAndType(chart, enc.x)}`;
  }
  // Gaps come before the format: an empty cell is no date value either, and would otherwise get
  // advice on ISO spelling.
  const empty = wrongCell(chart, enc.x, (cell) => cell === null || cell === '');
  if (empty) {
    return refusal(
      `date column "${enc.x}" must fill every row, ${empty}; leave out what has no date (in a slice, by a filter with "op": "not_null")`,
      'у части строк нет даты',
    );
  }
  const found = wrongCell(chart, enc.x, (cell) => !isDateValue(cell));
  // A grain helps only where every cell is a date or an exact time and the chart was counted from
  // a slice. A label such as «январь 2025» gets the advice on ISO forms instead.
  const areTimes = cellsOf(chart, enc.x).every((cell) => isDateValue(cell) || EXACT_TIME.test(String(cell)));
  const advice =
    chart.counted && areTimes
      ? 'in its slice, give the group a "grain": "day", "week", "month", "quarter" or "year"'
      : 'use ISO YYYY, YYYY-MM, YYYY-MM-DD or YYYY-Qn';
  return found && `date column "${enc.x}" ${found}; ${advice}`;
}

function numericAxis(chart: ShownChart) {
  const { type, enc } = chart;
  if (isNumericColumn(chart, enc.x)) return notNumeric(chart, enc.x);
  return `${type} enc.x must be a numeric column, but ${columnAndType(chart, enc.x)}`;
}

/**
 * The size is checked from the coarse to the fine: that it is given, that its column is numeric,
 * that its cells are numbers, and last that none is negative, as an area can't be.
 */
function bubbleSize(chart: ShownChart) {
  const { size } = chart.enc;
  if (!size) return 'bubble needs enc.size: the numeric column that sets the area of each bubble';
  if (!isNumericColumn(chart, size)) {
    return `bubble enc.size must be a numeric column, but ${columnAndType(chart, size)}`;
  }
  const negative = wrongCell(chart, size, isNegative);
  return notNumeric(chart, size) ?? (negative && `bubble size cannot be negative, ${negative}`);
}

/** The outer rings of a sunburst come from the colour column or from the codes. */
function checkNesting(chart: ShownChart) {
  // A colour column already gives the outer group, so the labels need not be codes.
  if (isSplitByColor(chart)) return;
  const { x } = chart.enc;
  const labels = cellsOf(chart, x);
  if (!isHierarchicalCode(labels)) {
    return refusal(
      'sunburst needs nesting: enc.color with the outer group, or codes like 01.11.12 in enc.x; for flat parts use pie or treemap',
      'у долей нет вложенности',
    );
  }
  // The depth is that of the deepest label, so a single long code is enough for a refusal.
  const depth = codeDepth(labels);
  if (depth <= MAX_SUNBURST_DEPTH) return;
  return refusal(
    `codes in "${x}" go ${depth} levels deep, more than ${MAX_SUNBURST_DEPTH} levels do not fit in a sunburst; shorten the codes or use treemap`,
    `вложенность глубже ${MAX_SUNBURST_DEPTH} уровней`,
  );
}

/**
 * Such a chart draws sums, so each column must be one whose rows are joined by `sum`, and all of
 * them need one unit. An average fails the first test, pieces next to money the second. Only the
 * first column that doesn't add up is named.
 */
function checkAdditive(chart: ShownChart) {
  const { type } = chart;
  const ids = valueColumns(chart);
  const stray = ids.find((id) => !addsUp(chart, id));
  if (stray !== undefined) {
    return refusal(
      `values of "${stray}" do not add up, so a ${type} would show a meaningless size; use line or bar`,
      'значения нельзя складывать',
    );
  }
  if (haveOneUnit(chart, ids)) return;
  return refusal(
    `${type} adds its series up, so they need one unit, but ${ids.join(', ')} differ; use line`,
    'у рядов разные единицы',
  );
}

/**
 * A numeric `enc.x` holds raw values, and counts are optional. Any other column names ready bins,
 * which mean nothing without a count for each.
 */
function histogramBins(chart: ShownChart) {
  const { x } = chart.enc;
  if (isNumericColumn(chart, x)) return notNumeric(chart, x);
  if (valueColumns(chart).length > 0) return;
  return `histogram over ready bins (${columnAndType(chart, x)}) needs enc.y: the count in each bin; for raw values make enc.x a numeric column`;
}

const isCorrelation = (cell: Cell | undefined) =>
  typeof cell === 'number' && cell >= CORRELATION_MIN && cell <= CORRELATION_MAX;

function correlations(chart: ShownChart) {
  const cells = cellsOf(chart, chart.enc.value);
  // Null passes, as a pair may have no correlation; `correlatedPairs` looks at whether any pair
  // has one. The row in the message counts from 0.
  const row = cells.findIndex((cell) => cell !== null && !isCorrelation(cell));
  if (row < 0) return;
  return `correlogram enc.value holds correlations from ${CORRELATION_MIN} to ${CORRELATION_MAX}, but row ${row} has ${JSON.stringify(cells[row])}; take the slice with "correlation"`;
}

/**
 * A column always correlates with itself, so the diagonal proves nothing: at least one filled cell
 * must stand where the two names differ. With a/a = 1, b/b = 1 and a/b = null the chart is turned
 * down.
 */
function correlatedPairs(chart: ShownChart) {
  const { x, y, value } = chart.enc;
  // Anything but a single column name is not judged here; `gridRows` counts the columns of
  // `enc.y`.
  if (typeof y !== 'string') return;
  const [across, down] = [cellsOf(chart, x), cellsOf(chart, y)];
  if (cellsOf(chart, value).some((cell, row) => cell !== null && across[row] !== down[row])) return;
  return 'correlogram has nothing to count on: no pair of columns has enough shared rows with values that vary; say so in words, or take other columns';
}

function gridRows(chart: ShownChart) {
  const ids = yList(chart);
  if (ids.length !== 1) {
    return `${chart.type} enc.y is required: the category column for the rows of the grid; the number goes to enc.value`;
  }
  if (!isNumericColumn(chart, ids[0])) return;
  return `${chart.type} enc.y must be a category column (the rows of the grid), but ${columnAndType(chart, ids[0])}; the number goes to enc.value`;
}

/**
 * The order of the columns in `enc.y` decides which statistic each one is; their names are not
 * looked at.
 */
function boxplotStats(chart: ShownChart) {
  const columns = valueColumns(chart).map((id) => cellsOf(chart, id));
  if (columns.length !== BOXPLOT_STATS.length) {
    return `boxplot takes five value columns in enc.y, in this order: ${BOXPLOT_STATS.join(', ')}`;
  }
  for (const row of chart.data.rows.keys()) {
    // A cell that the row lacks is treated like null.
    const stats = columns.map((cells) => cells[row] ?? null);
    // Nothing was there to count.
    if (stats.every((stat) => stat === null)) continue;
    // Equal neighbours are allowed, a gap in a partly filled row is not: [1, 2, 2, 5, 9] passes,
    // while [1, 3, 2, 5, 9] fails at its third number, since 2 is below 3.
    const rises = stats.every((stat, index) => stat !== null && (index === 0 || stat >= (stats[index - 1] ?? stat)));
    if (!rises) {
      return `rows[${row}]: boxplot values must go ${BOXPLOT_STATS.join(' ≤ ')}, got ${JSON.stringify(stats)}`;
    }
  }
  return undefined;
}

function funnelStages(chart: ShownChart) {
  // Looking at the first column is enough: `valueFaults` lets a funnel through with exactly one.
  const negative = wrongCell(chart, valueColumns(chart)[0], isNegative);
  return (
    negative && refusal(`funnel stages cannot be negative, ${negative}`, 'у одного из этапов отрицательное значение')
  );
}

const only = (...types: ChartType[]): ReadonlySet<ChartType> => new Set(types);
/**
 * For fields that a single type draws: every other type has to reject them, or they would be
 * dropped without a word.
 */
const allBut = (type: ChartType) => only(...CHART_TYPES.filter((other) => other !== type));

/**
 * Undefined and an empty string both mean that nothing is wrong; `typeFaults` turns either into no
 * entry.
 */
type TypeRule = (chart: ShownChart) => ChartFault | undefined;

/** In the order in which their faults are told. */
const TYPE_RULES: readonly (readonly [ReadonlySet<ChartType>, TypeRule])[] = [
  [TIME_CHART_TYPES, timeAxis],
  [SCATTER_CHART_TYPES, numericAxis],
  [allBut('bubble'), ({ type, enc }) => enc.size && `enc.size belongs to bubble; ${type} does not draw a size`],
  [
    allBut('connected_scatter'),
    ({ type, enc }) => enc.order && `enc.order belongs to connected_scatter; ${type} does not draw a path`,
  ],
  [only('bubble'), bubbleSize],
  [only('connected_scatter'), checkPathOrder],
  [
    only('lollipop', 'circular_bar'),
    (chart) =>
      isSplitByColor(chart)
        ? `${chart.type} shows one series, enc.color "${chart.enc.color}" would split it; use bar for several series`
        : undefined,
  ],
  [
    only('circular_bar'),
    (chart) =>
      isNumericColumn(chart, chart.enc.x)
        ? `circular_bar enc.x must name categories, but ${columnAndType(chart, chart.enc.x)}`
        : undefined,
  ],
  [only('sunburst'), checkNesting],
  [only('sunburst', 'streamgraph'), checkAdditive],
  [OBJECT_CHART_TYPES, checkObjects],
  [only('histogram'), histogramBins],
  [only('correlogram'), correlations],
  [only('correlogram'), correlatedPairs],
  [GRID_CHART_TYPES, gridRows],
  [only('boxplot'), boxplotStats],
  [
    only('bullet'),
    ({ enc }) => (enc.target ? undefined : 'bullet needs enc.target: the column with the goal for each bar'),
  ],
  [only('funnel'), funnelStages],
];

/** What a chart that holds together breaks of the rules of its type. */
export const typeFaults = (chart: ShownChart): ChartFault[] =>
  TYPE_RULES.flatMap(([types, rule]) => (types.has(chart.type) && rule(chart)) || []);
