/*
 * Builds the chart option and height for values over time. buildLine fits the value axis, margins,
 * legend and tooltip, while lineSeries turns each model series into a line or column series with
 * its marks and labels. Both ask the same small predicates about the model, so the room kept on
 * the right matches the names drawn there. No state is kept between calls.
 */
import { colorRoleOf, seriesColor } from '../chart-colors.ts';
import type { ChartContext } from '../chart-context.ts';
import { type ChartModel, type ChartSeries, extent, highlighted, keyIndexes, totals } from '../chart-model.ts';
import { categoryAxis, timeZoom, valueAxis } from '../pieces/axes.ts';
import { baseOption, LINE_HEIGHT } from '../pieces/base-option.ts';
import { changeNote, seriesTooltip, shareNote } from '../pieces/chart-tooltip.ts';
import { FONT_SIZE, LABEL_LINE_HEIGHT, labelLayout, labelText, markLabel, textWidth } from '../pieces/labels.ts';
import { legend, legendTop } from '../pieces/legend.ts';

/** So many lines can carry their names at their ends. */
const DIRECT_LABEL_SERIES = 4;
/** In pixels, where names are as long. */
const LEAST_NAMES_WIDTH = 86;
/** More points would run into each other. */
const DENSE_LINE_POINTS = 40;
/** Values that differ less, as a part of the largest, need an axis of their own. */
const FLAT_SPREAD = 0.25;

/** Values over time, as lines, areas or columns. */
export function buildLine(model: ChartModel, context: ChartContext) {
  const { chart, series, cats, xSem, ySem } = model;
  const { theme } = context;
  const base = baseOption(context);
  const columns = isColumns(model);
  const names = series.map(({ name }) => name);
  // A stack reaches as high as its series added up, so its axis is fitted to the totals: three
  // series of 10 need room for 30, not 10.
  const values = isStacked(model) ? totals(model, context.hidden) : series.flatMap((one) => one.values);
  const [low, high] = extent(values);
  // Values from 80 to 100 differ by 20 / 100 = 0.2, below 0.25, so the axis is told to scale; from
  // 70 to 100 it is 0.3 and the axis is not. Asking for low > 0 also keeps the division away from
  // zero.
  const isFlat = chart.type === 'line' && low > 0 && (high - low) / high < FLAT_SPREAD;
  const zoom = timeZoom(context, model);

  const option = {
    ...base,
    xAxis: { ...categoryAxis(context, cats, xSem), boundaryGap: columns },
    yAxis: valueAxis(context, ySem, values, { scale: isFlat }),
    grid: {
      ...base.grid,
      ...(chart.labels !== 'none' && {
        right: hasDirectLabels(model) && !columns ? namesWidth(model, context) + 10 : 48,
      }),
      top: legendTop(context, names, 14),
      ...(zoom && { bottom: zoom.height }),
    },
    legend: legend(context, names),
    ...(zoom && { dataZoom: zoom.dataZoom }),
    tooltip: {
      ...base.tooltip,
      trigger: 'axis',
      ...(!columns && { axisPointer: { type: 'line', lineStyle: { color: theme.axis } } }),
      formatter: tooltipOf(model, context),
    },
    series: lineSeries(model, context),
  };
  // The zoom's height is added here and is the grid's bottom margin above, so the chart grows by
  // the strip the zoom takes. The two have to change together.
  return { option, height: LINE_HEIGHT + (zoom?.height ?? 0) };
}

/** Bars over dates are drawn as columns. */
const isColumns = ({ chart }: ChartModel) => chart.type === 'column_time' || chart.type === 'bar';

const isStacked = ({ chart }: ChartModel) => chart.type === 'area_stacked';

/**
 * Columns can pass this test too, so code that draws end names or keeps room for them has to ask
 * isColumns as well.
 */
const hasDirectLabels = ({ chart, series, multi }: ChartModel) =>
  multi && series.length <= DIRECT_LABEL_SERIES && chart.labels !== 'none';

/** Of those at the ends of lines. */
function namesWidth({ series }: ChartModel, { width }: ChartContext): number {
  const longest = Math.max(...series.map(({ name }) => textWidth(name)));
  // At a width of 600 the cap is 150: a longest name of 120 gets 130, and one of 200 gets 150 and
  // is truncated by endLabel. At 300 a quarter is just 75, so the cap stays at 86.
  return Math.min(longest + 10, Math.max(LEAST_NAMES_WIDTH, width / 4));
}

function lineSeries(model: ChartModel, context: ChartContext) {
  const { chart, series, cats, multi } = model;
  const { theme, palette, print } = context;
  const columns = isColumns(model);
  const stacked = isStacked(model);
  const named = hasDirectLabels(model) && !columns;
  const isDense = cats.length > DENSE_LINE_POINTS;
  // Up to 40 places every point can have its mark. From 41 on, a printed chart with labels marks
  // the key places, so that its value labels point at something.
  const marksKeysOnly = print && isDense && chart.labels !== 'none';
  const isMarking = !multi && colorRoleOf(chart) === 'highlight';

  return series.map((one, position) => {
    const color = multi ? seriesColor(context, chart, one, position) : isMarking ? palette.highlight : palette.single;
    const isMarked = (place: number) => isMarking && highlighted(chart, cats[place]!);
    const keys = stacked ? new Set() : keyIndexes(one.values, chart.labels, { time: true });
    const alone = loneValues(one.values);
    // One lone value is enough to switch the whole series to marks set point by point. Without
    // that a dense line, which shows no symbols, would lose the value entirely.
    const marksSome = marksKeysOnly || alone.size > 0;
    const hasMark = (place: number) =>
      alone.has(place) || (marksKeysOnly ? keys.has(place) || isMarked(place) : !isDense);
    return {
      type: columns ? 'bar' : 'line',
      name: one.name,
      color,
      data: cats.map((_, place) => {
        const value = one.values[place] ?? null;
        // On screen, lines named at their ends go without value labels; in print they get both.
        const isKey = keys.has(place) || isMarked(place);
        // Columns that stand side by side have no room for them.
        const isLabelled = isKey && value !== null && !(multi && columns) && (print || !hasDirectLabels(model));
        return {
          value,
          ...(marksSome && { symbol: hasMark(place) ? 'circle' : 'none' }),
          itemStyle: {
            ...(isMarking && { color: isMarked(place) ? palette.highlight : palette.muted }),
            ...(columns && (value ?? 0) < 0 && { borderRadius: [0, 0, 3, 3] }),
          },
          ...(isLabelled && {
            label: {
              ...markLabel(context, labelText(value, one.semantic), 'top'),
              align: !columns && place === cats.length - 1 ? 'right' : 'center',
            },
          }),
        };
      }),
      ...(stacked && { stack: 'total' }),
      ...((chart.type === 'area' || stacked) && { areaStyle: { color, opacity: stacked ? 0.55 : 0.18 } }),
      showSymbol: !isDense || marksSome,
      ...(marksSome && { showAllSymbol: true }),
      symbol: 'circle',
      symbolSize: 5,
      connectNulls: false,
      lineStyle: { width: 2 },
      itemStyle: { color, borderRadius: columns ? [3, 3, 0, 0] : 0 },
      barMaxWidth: 28,
      emphasis: { focus: multi ? 'series' : 'none' },
      labelLayout: labelLayout(context),
      ...(named && {
        endLabel: {
          ...{ show: true, formatter: () => one.name, distance: 6 },
          ...{ color: theme.text, fontSize: FONT_SIZE, lineHeight: LABEL_LINE_HEIGHT },
          ...{ width: namesWidth(model, context), overflow: 'truncate' },
        },
      }),
    };
  });
}

/** Between two gaps there is no line to see. */
const loneValues = (values: ChartSeries['values']): ReadonlySet<number> => {
  const isEmpty = (place: number) => (values[place] ?? null) === null;
  // Places before the first and after the last value read as undefined and count as empty. In 5,
  // null, 7, 8 the 5 is alone, while 7 and 8 have a line between them.
  return new Set([...values.keys()].filter((place) => !isEmpty(place) && isEmpty(place - 1) && isEmpty(place + 1)));
};

function tooltipOf(model: ChartModel, context: ChartContext) {
  // A share needs a total to refer to, so a stack of several series notes the share and the other
  // charts note the change.
  return seriesTooltip(model, context, isStacked(model), (one, place, total) =>
    isStacked(model) && model.multi ? shareNote(one.values[place], total, 'от итога') : changeNote(model, one, place),
  );
}
