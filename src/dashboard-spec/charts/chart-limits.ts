/*
 * Refuses charts that hold too much to be read or too little for their type. limitFaults goes on
 * through its checks after a fault, so one answer names all that apply. Each refusal carries
 * advice for the model in English and a reason for the person in Russian; checkLimits returns the
 * former and adds the latter to the caller's list.
 */
import type { ShownChart } from '../shown/shown-spec.ts';
import { cellsOf, distinctTexts, seriesColumn, valueColumns } from './chart-columns.ts';
import { type ChartFault, refusal, tellFaults } from './chart-faults.ts';
import { isOtherBucket } from './chart-labels.ts';
import { BAR_CHART_TYPES, ROUND_CHART_TYPES } from './chart-types.ts';

/**
 * foldBarTail cuts to the same number, so a chart it has folded passes the check below.
 */
export const MAX_BAR_CATEGORIES = 25;
/** Those that gather the rest aren't counted. */
export const MAX_DONUT_PARTS = 6;
/**
 * Applied by the folds of lines, not by limitFaults.
 */
export const MAX_LINES = 7;
export const MAX_CHART_POINTS = 10_000;
const MIN_STREAM_SERIES = 2;
const MIN_STREAM_POINTS = 3;
const MIN_CIRCULAR_BARS = 3;

const grouped = (count: number) => count.toLocaleString('ru-RU');

function* limitFaults(chart: ShownChart): Generator<ChartFault> {
  const { type, enc, data } = chart;
  // Compared as text, so null cells make up a category of their own.
  const categories = distinctTexts(cellsOf(chart, enc.x));
  if ((BAR_CHART_TYPES.has(type) || type === 'bullet') && categories.length > MAX_BAR_CATEGORIES) {
    // A counted slice can be limited where it is asked for; other rows the model has to fold
    // itself.
    const advice = chart.counted
      ? `order the slice by the measure and give it "limit": ${MAX_BAR_CATEGORIES}`
      : `keep the top ${MAX_BAR_CATEGORIES - 1} and fold the rest into «Прочее»`;
    yield refusal(
      `${categories.length} categories, more than ${MAX_BAR_CATEGORIES}; ${advice}`,
      `столбцов ${categories.length}, а помещается не больше ${MAX_BAR_CATEGORIES}`,
    );
  }
  // Six parts and a bucket still fit.
  const parts = categories.filter((category) => !isOtherBucket(category)).length;
  if (ROUND_CHART_TYPES.has(type) && parts > MAX_DONUT_PARTS) {
    yield refusal(
      `${parts} parts, more than ${MAX_DONUT_PARTS}; keep the top ${MAX_DONUT_PARTS - 1} and fold the rest into «Прочее»`,
      `частей ${parts}, а помещается не больше ${MAX_DONUT_PARTS}`,
    );
  }
  if (type === 'streamgraph') {
    // Series are the distinct colors or, without a split, the value columns.
    const color = seriesColumn(chart);
    const series = color ? distinctTexts(cellsOf(chart, color)) : valueColumns(chart);
    if (series.length < MIN_STREAM_SERIES) {
      yield refusal(
        `streamgraph needs at least ${MIN_STREAM_SERIES} series, got ${series.length}; for one series use area`,
        'остался один ряд',
      );
    }
    if (categories.length < MIN_STREAM_POINTS) {
      yield refusal(
        `streamgraph needs at least ${MIN_STREAM_POINTS} points in time, got ${categories.length}; use bar_stacked`,
        `точек во времени ${categories.length}, а нужно хотя бы ${MIN_STREAM_POINTS}`,
      );
    }
  }
  if (type === 'circular_bar' && categories.length < MIN_CIRCULAR_BARS) {
    yield refusal(
      `circular_bar needs at least ${MIN_CIRCULAR_BARS} categories, got ${categories.length}; use bar`,
      `категорий меньше ${MIN_CIRCULAR_BARS}`,
    );
  }
  // Each value column draws a point per row: 2 500 rows with 5 columns make 12 500 and are
  // refused, while exactly 10 000 pass. A chart without value columns still counts its rows once.
  const points = data.rows.length * Math.max(1, valueColumns(chart).length);
  if (points > MAX_CHART_POINTS) {
    yield refusal(
      `${points} points, more than ${MAX_CHART_POINTS}; aggregate the data before charting`,
      `точек ${grouped(points)}, а помещается не больше ${grouped(MAX_CHART_POINTS)}`,
    );
  }
}

/** Whether a mended chart has more or less to draw than can be read. */
export const checkLimits = (chart: ShownChart, reasons: string[]) => tellFaults(limitFaults(chart), reasons);
