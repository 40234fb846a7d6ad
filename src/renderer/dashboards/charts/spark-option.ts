/*
 * Turns a figure's points into the option of a small line chart without visible axes. The points
 * are sorted by period once, and axis, line and tooltip all read that one sorted list. The tooltip
 * depends on this, as it finds its point by the index of the hovered mark.
 */
import type { EChartsCoreOption } from 'echarts/core';
import type { ShownBlock } from '../../../dashboard-spec/shown/shown-spec.ts';
import { escapeHtml } from '../../../shared/escape-html.ts';
import { formatDate } from '../formatting/dates.ts';
import { formatValue } from '../formatting/format-value.ts';
import type { ChartContext } from './chart-context.ts';
import { tooltipLook } from './pieces/base-option.ts';
import { asList, type HoveredMark } from './pieces/chart-tooltip.ts';

type Spark = NonNullable<Extract<ShownBlock, { kind: 'number' }>['spark']>;

/** The small line below a figure. */
export function buildSparkOption(
  { semantic, points }: Spark,
  context: Pick<ChartContext, 'theme' | 'animate' | 'palette'>,
): EChartsCoreOption {
  const { animate, palette } = context;
  // The periods are compared as text, so they must be written such that text order is time order.
  // A sorted copy is made, and the caller's points keep their order.
  const ordered = points.toSorted(([one], [other]) => one.localeCompare(other, 'ru'));
  return {
    animation: animate,
    grid: { left: 2, right: 2, top: 4, bottom: 2 },
    xAxis: { type: 'category', show: false, data: ordered.map(([period]) => period), boundaryGap: false },
    yAxis: { type: 'value', show: false, scale: true },
    tooltip: {
      ...tooltipLook(context),
      trigger: 'axis',
      formatter(params: HoveredMark | readonly HoveredMark[]) {
        // With no mark in the list the index falls back to -1, which finds no point, and the
        // tooltip stays empty.
        const [period, value] = ordered[asList(params)[0]?.dataIndex ?? -1] ?? [];
        if (period === undefined) return '';
        const grain = semantic.t === 'date' ? semantic.grain : undefined;
        const figure = formatValue(value, semantic, { exact: true });
        return `${escapeHtml(formatDate(period, grain, 'text'))}: <b>${escapeHtml(figure)}</b>`;
      },
    },
    series: [
      {
        ...{ type: 'line', data: ordered.map(([, value]) => value), showSymbol: false, symbol: 'none' },
        lineStyle: { width: 1.5, color: palette.single },
        areaStyle: { color: palette.single, opacity: 0.1 },
      },
    ],
  };
}
