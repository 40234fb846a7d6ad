import { haveOneUnit, isSplitByColor, valueColumns } from '../../../../dashboard-spec/charts/chart-columns.ts';
import { colorFor, colorRoleOf } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, columnAt, extent, semanticOf, seriesCount, titleOf, toNumber } from '../chart-model.ts';
import { axisScale, axisTick } from '../pieces/axes.ts';
import { baseOption } from '../pieces/base-option.ts';
import { LABEL_LINE_HEIGHT, textWidth } from '../pieces/labels.ts';
import { legend, legendTop } from '../pieces/legend.ts';
import { niceStep } from '../pieces/nice-step.ts';
import { objectTooltip } from '../pieces/object-tooltip.ts';

const PARALLEL_HEIGHT = 320;
const PARALLEL_TICKS = 4;
const LEAST_BESIDE = 64;
/** More are drawn thin and faint. */
const MANY_LINES = 12;

/** One upright axis a value column, one line a row across them. */
export function buildParallel({ chart }: ChartModel, context: ChartContext): ChartDrawing {
  const { theme } = context;
  const { rows } = chart.data;
  const ids = valueColumns(chart);
  const names = rows.map((row) => String(row[columnAt(chart, chart.enc.x)] ?? null));
  const colorPlace = isSplitByColor(chart) ? columnAt(chart, chart.enc.color) : -1;
  const keyOf = (row: number) => {
    if (colorPlace >= 0) return String(rows[row]![colorPlace] ?? null);
    return seriesCount(chart) > 1 ? names[row]! : '';
  };
  const keyOfRows = rows.map((_, row) => keyOf(row));
  const groups = [...new Set(keyOfRows)];
  const keys = groups.filter((key) => key !== '');
  const groupLegend = legend(context, keys);
  const colorOf = (name: string) => colorFor(context, chart, name, null, [0, 0]);
  const look = rows.length > MANY_LINES ? { width: 1, opacity: 0.5 } : { width: 2, opacity: 0.9 };
  // A name stands above the middle of its axis, and is cut where the next one begins.
  const besideOf = (id: string | undefined) =>
    Math.max(LEAST_BESIDE, Math.min(textWidth(titleOf(chart, id)), context.width / ids.length) / 2);
  const isHighlight = colorRoleOf(chart) === 'highlight';

  return {
    option: {
      ...baseOption(context),
      tooltip: objectTooltip(chart, context),
      legend: groupLegend,
      parallel: {
        ...{
          left: besideOf(ids[0]),
          right: besideOf(ids.at(-1)),
          bottom: 24,
          top: 22 + (groupLegend ? legendTop(context, keys, 14) : 20),
        },
        parallelAxisDefault: { type: 'value', scale: true },
      },
      parallelAxis: axesOf(chart, ids).map(({ id, values }, dim) => {
        const semantic = semanticOf(chart, id);
        const { div, name } = axisScale(Math.max(...values.map(Math.abs)), semantic);
        return {
          ...{ dim, ...axisRoom(values) },
          ...{ name: `${titleOf(chart, id)}\n${name}`, nameLocation: 'end', nameGap: 10 },
          nameTextStyle: { color: theme.muted, fontSize: 11, lineHeight: LABEL_LINE_HEIGHT },
          axisLine: { lineStyle: { color: theme.axis } },
          axisTick: { lineStyle: { color: theme.axis } },
          axisLabel: { color: theme.muted, fontSize: 11, hideOverlap: true, formatter: axisTick(semantic, div) },
          splitLine: { show: false },
        };
      }),
      series: groups.map((key) => {
        const color = colorOf(key);
        const members = [...rows.keys()].filter((row) => keyOfRows[row] === key);
        return {
          ...{ type: 'parallel', name: key, smooth: false, inactiveOpacity: 0.12, activeOpacity: 1, color },
          lineStyle: { color, ...look },
          emphasis: { lineStyle: { width: 3, opacity: 1 } },
          data: members.map((row) => ({
            ...{ name: names[row], row, value: ids.map((id) => toNumber(rows[row]![columnAt(chart, id)])) },
            ...(isHighlight && { lineStyle: { color: colorOf(names[row]!) } }),
          })),
        };
      }),
    },
    height: PARALLEL_HEIGHT,
  };
}

/** Columns of one unit share their axis: lines between them can be compared. */
function axesOf(chart: ChartModel['chart'], ids: readonly string[]) {
  const valuesOf = (id: string) => chart.data.rows.map((row) => toNumber(row[columnAt(chart, id)]) ?? 0);
  const first = semanticOf(chart, ids[0]);
  const isPlain = first.t === 'number' && !first.unit;
  const shared = haveOneUnit(chart, ids) && !isPlain ? ids.flatMap(valuesOf) : undefined;
  return ids.map((id) => ({ id, values: shared ?? valuesOf(id) }));
}

/** So that a value on an edge doesn't open another step. */
const EDGE_EPSILON = 1e-9;

/** The round range of an axis. */
function axisRoom(values: readonly number[]) {
  const [low, high] = extent(values);
  const span = high - low || Math.abs(high) || 1;
  const step = niceStep(span / PARALLEL_TICKS);
  const min = Math.floor(low / step + EDGE_EPSILON) * step;
  const max = Math.ceil(high / step - EDGE_EPSILON) * step;
  return { min, max: max > min ? max : min + step, interval: step };
}
