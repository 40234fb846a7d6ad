/*
 * Draws how a column's values are spread, as one bar for each bin. A numeric column is cut into
 * equal ranges here, while any other keeps the categories and values the model already has. Both
 * ways end in the same shape, with labels, values and data rows matched by place, so the drawing
 * doesn't depend on which was taken. A bar counts rows or, where there is a value column, adds up
 * its numbers.
 */
import { cellsOf, valueColumns } from '../../../../dashboard-spec/charts/chart-columns.ts';
import type { ShownChart } from '../../../../dashboard-spec/shown/shown-spec.ts';
import type { Semantic } from '../../../../dashboard-spec/spec-fields.ts';
import { parseAmount } from '../../../../dashboard-spec/tables/amounts.ts';
import { NUMERIC_SEMANTIC_TYPES } from '../../../../dashboard-spec/vocabulary.ts';
import { formatValue, join } from '../../formatting/format-value.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, extent, keyIndexes, magnitudeOf, semanticOf, titleOf, toNumber } from '../chart-model.ts';
import { axisScale, axisTick, categoryAxis, niceStep, valueAxis } from '../pieces/axes.ts';
import { baseOption, LINE_HEIGHT } from '../pieces/base-option.ts';
import { type HoveredMark, tooltipHtml } from '../pieces/chart-tooltip.ts';
import {
  ALL_LABELS_UP_TO,
  catText,
  exact,
  LABEL_LINE_HEIGHT,
  labelLayout,
  labelText,
  markLabel,
  withoutUnit,
} from '../pieces/labels.ts';

const MAX_BINS = 30;
/** A value this close below an edge, in steps, stands on it. */
const BIN_EDGE_EPSILON = 1e-9;

/** How a column's values are spread. */
export function buildHistogram(model: ChartModel, context: ChartContext): ChartDrawing {
  const { chart } = model;
  const base = baseOption(context);
  const { labels, values, rows } = histogramBins(model);
  const [weight] = valueColumns(chart);
  const semantic: Semantic = weight === undefined ? { t: 'count' } : semanticOf(chart, weight);
  // The places of the bars that get a label of their own; the others carry none.
  const keys = keyIndexes(values, chart.labels, { allIfFew: ALL_LABELS_UP_TO, top: 1 });
  const axis = categoryAxis(context, labels, { t: 'category' });

  const option = {
    ...base,
    xAxis: { ...axis, axisLabel: { ...axis.axisLabel, ...binLabels(chart) } },
    yAxis: valueAxis(context, semantic, values),
    tooltip: {
      ...base.tooltip,
      trigger: 'item',
      formatter: ({ dataIndex }: HoveredMark) =>
        tooltipHtml(context, labels[dataIndex]!, [{ value: exact(values[dataIndex], semantic) }]),
    },
    series: [
      {
        type: 'bar',
        name: titleOf(chart, chart.enc.x),
        barCategoryGap: '4%',
        labelLayout: labelLayout(context),
        itemStyle: { color: context.palette.single, borderRadius: [2, 2, 0, 0] },
        data: values.map((value, place) => ({
          value,
          rows: rows[place],
          ...(keys.has(place) && { label: markLabel(context, labelText(value, withoutUnit(semantic)), 'top') }),
        })),
      },
    ],
  };
  return { option, height: LINE_HEIGHT };
}

const hasRanges = (chart: ShownChart) => NUMERIC_SEMANTIC_TYPES.has(semanticOf(chart, chart.enc.x).t);

/**
 * The undefined width is there on purpose: spread over the axis label, it overrides the width set
 * there, which would otherwise stay in force.
 */
const binLabels = (chart: ShownChart) =>
  hasRanges(chart) ? { width: undefined, lineHeight: LABEL_LINE_HEIGHT, formatter: inTwoLines } : { width: 90 };

/** In characters. */
const SHORT_RANGE = 12;

/** The edges of large numbers stand below each other: more bins can be named. */
const inTwoLines = (label: string) =>
  label.length > SHORT_RANGE ? label.replace(RANGE, `${RANGE.trimEnd()}\n`) : label;

/**
 * Both joins the edges and finds the place to split them again, so the two uses have to share it.
 * In two lines, the dash stays at the end of the first.
 */
const RANGE = ' – ';

interface Bins {
  readonly labels: readonly string[];
  /** How much falls into each. */
  readonly values: readonly (number | null)[];
  /** Of the chart's data; a click names them. */
  readonly rows: readonly (readonly number[])[];
}

export const histogramBins = (model: ChartModel): Bins =>
  hasRanges(model.chart) ? rangeBins(model.chart) : givenBins(model);

function givenBins({ chart, cats, series, xSem }: ChartModel): Bins {
  const names = cellsOf(chart, chart.enc.x).map(String);
  const rowsOf = new Map(names.map((name): [string, number[]] => [name, []]));
  // One pass groups the row numbers by the text of their cell. A category that no row names gets
  // an empty list.
  for (const [row, name] of names.entries()) rowsOf.get(name)!.push(row);
  return {
    labels: cats.map((cat) => catText(cat, xSem)),
    values: series[0]?.values ?? [],
    rows: cats.map((cat) => rowsOf.get(String(cat)) ?? []),
  };
}

function rangeBins(chart: ShownChart): Bins {
  const xSem = semanticOf(chart, chart.enc.x);
  const [weight] = valueColumns(chart);
  const weights = weight === undefined ? undefined : cellsOf(chart, weight);
  const points = cellsOf(chart, chart.enc.x).flatMap((cell, row) => {
    const x = toNumber(cell);
    // Cells that aren't numbers are left out, but each point keeps its row number in the full
    // data, so the rows of a bar stay right. A weight that isn't a number adds 0, though its row
    // is still listed.
    return x === null ? [] : { x, weight: weights ? (toNumber(weights[row]) ?? 0) : 1, row };
  });
  if (points.length === 0) return { labels: [], values: [], rows: [] };
  const [low, high] = extent(points.map(({ x }) => x));
  const total = points.reduce((sum, point) => sum + point.weight, 0);
  // Sturges' rule: a total of 100 gives ceil(6.64 + 1) = 8 bins. With a weight column the total is
  // the sum of the weights, and a total below 1 is raised to 1, which keeps the logarithm from
  // going negative.
  const wanted = Math.min(MAX_BINS, Math.ceil(Math.log2(Math.max(1, total)) + 1));
  // The number wanted only guides the step; how many bins there are follows from the step. Equal
  // values have no spread to divide, so they get a step of 1.
  const step = high > low ? niceStep((high - low) / wanted) : 1;
  // The first edge is the multiple of the step at or below the lowest value: 13 with a step of 5
  // starts at 10.
  const first = Math.floor(low / step) * step;
  // Division can land just below a whole number: 0.3 / 0.1 gives 2.9999999999999996, which would
  // fall into bin 2 instead of 3 without the small addition.
  const binOf = (x: number) => Math.floor((x - first) / step + BIN_EDGE_EPSILON);

  // A bin includes its lower edge but not its upper one, so a highest value on an edge opens one
  // more bin: from 0 with a step of 5, a 20 goes into the bin from 20 to 25.
  const values = Array.from({ length: Math.max(1, binOf(high) + 1) }, () => 0);
  const rows = values.map((): number[] => []);
  for (const { x, weight: own, row } of points) {
    const bin = Math.min(binOf(x), values.length - 1);
    values[bin]! += own;
    rows[bin]!.push(row);
  }
  // One more edge than bins. Each is multiplied out from the first, so rounding errors don't add
  // up along the row.
  const edges = Array.from({ length: values.length + 1 }, (_, bin) => first + bin * step);
  return { labels: rangeLabels(edges, step, xSem), values, rows };
}

/** What a text may differ from its edge, in steps. */
const READ_EPSILON = 1e-3;

function rangeLabels(edges: readonly number[], step: number, semantic: Semantic): readonly string[] {
  // Each text is paired with the one before it, so the edges 0, 5 and 10 give two labels, 0 – 5
  // and 5 – 10.
  const between = (texts: readonly string[]) => texts.slice(1).map((upper, bin) => `${texts[bin]}${RANGE}${upper}`);
  const isKept = (edge: number) => {
    // The edge is written and read back to see whether formatting lost too much of it; with a step
    // of 5, a difference below 0.005 is allowed. One edge that fails sends all of them to the axis
    // form, so the labels stay alike.
    const read = parseAmount(formatValue(edge, { t: 'number' }));
    return read !== null && Math.abs(read.value - edge) < READ_EPSILON * step;
  };
  if (edges.every(isKept)) return between(edges.map((edge) => formatValue(edge, semantic)));
  // Shortened, close edges would read the same: they are written as on an axis, with their unit once.
  const { div, name } = axisScale(magnitudeOf(edges), semantic);
  return between(edges.map(axisTick(semantic, div))).map((range) => join(range, '', name));
}
