import { colorFor, colorRoleOf, seriesColor } from '../chart-colors.ts';
import type { ChartContext } from '../chart-context.ts';
import {
  type ChartModel,
  type ChartSeries,
  extent,
  highlighted,
  isDate,
  isWhole,
  keyIndexes,
  totals,
} from '../chart-model.ts';
import { BESIDE_ACROSS, categoryAxis, timeZoom, valueAxis } from '../pieces/axes.ts';
import { baseOption, LEAST_BORDERED, LINE_HEIGHT, MAX_CHART_HEIGHT } from '../pieces/base-option.ts';
import { changeNote, seriesTooltip, shareNote } from '../pieces/chart-tooltip.ts';
import { columnAxis } from '../pieces/column-names.ts';
import { ALL_LABELS_UP_TO, labelLayout, labelText, markLabel } from '../pieces/labels.ts';
import { legend, legendTop } from '../pieces/legend.ts';

/** More categories don't find room for their names below a stacked chart. */
const HORIZONTAL_BAR_THRESHOLD = 6;
/** Nor do longer names, in characters. */
const LONG_LABEL = 12;

export function buildBar(model: ChartModel, context: ChartContext) {
  const { series, cats, xSem, ySem, multi } = model;
  const base = baseOption(context);
  const stacked = isStacked(model);
  const horizontal = isHorizontal(model);
  const names = series.map(({ name }) => name);
  const values = stacked ? totals(model, context.hidden) : series.flatMap((one) => one.values);
  const categories =
    horizontal || isDate(xSem)
      ? { axis: categoryAxis(context, cats, xSem, { beside: horizontal }), height: 0 }
      : columnAxis(context, cats, xSem);
  const amounts = valueAxis(context, ySem, values, { horizontal });
  const isTotalled = stacked && multi && model.chart.labels !== 'none';
  const zoom = horizontal ? null : timeZoom(context, model);

  const option = {
    ...base,
    xAxis: horizontal ? amounts : categories.axis,
    yAxis: horizontal ? categories.axis : amounts,
    grid: {
      ...base.grid,
      ...(horizontal && { right: BESIDE_ACROSS }),
      top: legendTop(context, names, horizontal ? 10 : 14),
      ...(zoom && { bottom: zoom.height }),
    },
    legend: legend(context, names),
    ...(zoom && { dataZoom: zoom.dataZoom }),
    tooltip: {
      ...base.tooltip,
      // An empty place has no mark to point at.
      trigger: multi || isDate(xSem) ? 'axis' : 'item',
      formatter: tooltipOf(model, context),
    },
    series: [...barSeries(model, context), ...(isTotalled ? [stackTotals(model, context)] : [])],
  };
  const room = multi && !stacked && !isPartitioned(model) ? 16 * series.length + 10 : 30;
  const height = horizontal
    ? Math.max(180, cats.length * room + 70)
    : LINE_HEIGHT + categories.height + (zoom?.height ?? 0);
  return { option, height: Math.min(height, MAX_CHART_HEIGHT) };
}

const isStacked = ({ chart }: ChartModel) => chart.type === 'bar_stacked';

export const isHorizontal = (model: ChartModel) =>
  !isDate(model.xSem) &&
  (!isStacked(model) ||
    model.cats.length > HORIZONTAL_BAR_THRESHOLD ||
    model.cats.some((cat) => String(cat).length > LONG_LABEL));

/** Each category belongs to one series: there are no bars to stand side by side. */
const isPartitioned = ({ series, cats }: ChartModel) =>
  cats.every((_, place) => series.filter(({ values }) => (values[place] ?? null) !== null).length <= 1);

/** One for each series of the model; a lollipop is put together from the first. */
export function barSeries(model: ChartModel, context: ChartContext) {
  const { chart, series, cats, multi } = model;
  const { theme } = context;
  const stacked = isStacked(model);
  const horizontal = isHorizontal(model);
  const range = extent(series.flatMap(({ values }) => values));

  return series.map((one, position) => {
    const color = seriesColor(context, chart, one, position);
    const labelled = labelledPlaces(model, context, one);
    return {
      type: 'bar' as const,
      name: one.name,
      ...(stacked && { stack: 'total' }),
      data: cats.map((cat, place) => {
        const value = one.values[place] ?? null;
        const isMarked = colorRoleOf(chart) === 'highlight' && highlighted(chart, cat);
        return {
          value,
          itemStyle: {
            color: multi ? color : colorFor(context, chart, cat, value, range),
            // The round end is the one away from zero.
            ...(!stacked && (value ?? 0) < 0 && { borderRadius: horizontal ? [4, 0, 0, 4] : [0, 0, 4, 4] }),
          },
          ...(labelled.has(place) && {
            label: {
              ...markLabel(context, labelText(value, one.semantic), sideOf(model)),
              fontWeight: isMarked ? 600 : 400,
            },
          }),
        };
      }),
      barMaxWidth: horizontal ? 22 : 36,
      barGap: isPartitioned(model) ? '-100%' : '12%',
      barCategoryGap: '32%',
      itemStyle: {
        borderRadius: stacked ? 0 : horizontal ? [0, 4, 4, 0] : [4, 4, 0, 0],
        borderColor: theme.surface,
        borderWidth: stacked && (horizontal || context.width / cats.length > LEAST_BORDERED) ? 1 : 0,
        color,
      },
      emphasis: { focus: multi ? 'series' : 'none' },
      labelLayout: labelLayout(context),
    };
  });
}

/** In pixels. */
const LABEL_WIDTH = 56;

/** Upright bars this close have no room for a label each: only the last and the largest have one. */
const isCrowded = (model: ChartModel, { width }: ChartContext) =>
  !isHorizontal(model) && width / model.cats.length < LABEL_WIDTH;

/** Bars below zero, too, have their label on this side of zero: there nothing else stands. */
const sideOf = (model: ChartModel) => (isHorizontal(model) ? 'right' : 'top');

/** What stands at the ends of stacks. It is a series without height, as the last one may have no value there or be hidden. */
function stackTotals(model: ChartModel, context: ChartContext) {
  const shown = model.series.filter(({ name }) => !context.hidden.has(name));
  const sums = totals(model, context.hidden);
  const keys = isCrowded(model, context) ? keyIndexes(sums, model.chart.labels, { time: true }) : new Set(sums.keys());
  const isEmpty = (place: number) => shown.every(({ values }) => values[place] === null);
  return {
    ...{ type: 'bar', stack: 'total', stackStrategy: 'positive', silent: true, tooltip: { show: false } },
    data: sums.map((total, place) => ({
      value: 0,
      ...(keys.has(place) &&
        !isEmpty(place) && { label: markLabel(context, labelText(total, model.ySem), sideOf(model)) }),
    })),
    labelLayout: labelLayout(context),
  };
}

/** Where values of a series stand written. */
function labelledPlaces(model: ChartModel, context: ChartContext, one: ChartSeries): ReadonlySet<number> {
  const { chart, cats, multi } = model;
  const { labels: mode } = chart;
  if (mode === 'none') return new Set();
  // On paper nobody can point at a value.
  if (multi) return context.print && !isStacked(model) ? keyIndexes(one.values, mode, { top: 1 }) : new Set();
  const keys = keyIndexes(
    one.values,
    mode,
    isCrowded(model, context) ? { time: true } : { allIfFew: ALL_LABELS_UP_TO },
  );
  const isMarking = colorRoleOf(chart) === 'highlight';
  return new Set([...keys, ...[...cats.keys()].filter((place) => isMarking && highlighted(chart, cats[place]!))]);
}

function tooltipOf(model: ChartModel, context: ChartContext) {
  const { chart, xSem, multi } = model;
  const whole = totals(model, context.hidden).reduce((sum, total) => sum + total, 0);
  return seriesTooltip(model, context, isStacked(model), (one, place, total) => {
    if (isStacked(model) && multi) return shareNote(one.values[place], total, 'от столбца');
    if (multi) return '';
    if (isDate(xSem)) return changeNote(model, one, place);
    return chart.intent === 'part' && isWhole(chart) ? shareNote(one.values[place], whole, 'от итога') : '';
  });
}
