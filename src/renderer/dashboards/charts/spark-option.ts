import type { EChartsCoreOption } from 'echarts/core';
import type { ShownBlock } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { ChartContext } from './chart-context.ts';

type SparkData = NonNullable<Extract<ShownBlock, { kind: 'number' }>['spark']>;

/** The small line under a figure. */
export function buildSparkOption(
  { points }: SparkData,
  { animate, palette }: Pick<ChartContext, 'theme' | 'animate' | 'palette'>,
): EChartsCoreOption {
  const sorted = points.toSorted(([a], [b]) => a.localeCompare(b));
  return {
    animation: animate,
    grid: { left: 2, right: 2, top: 4, bottom: 2 },
    xAxis: { type: 'category', show: false, data: sorted.map(([period]) => period), boundaryGap: false },
    yAxis: { type: 'value', show: false, scale: true },
    series: [
      {
        type: 'line',
        data: sorted.map(([, value]) => value),
        symbol: 'none',
        lineStyle: { width: 1.5, color: palette.single },
        areaStyle: { color: palette.single, opacity: 0.1 },
      },
    ],
  };
}
