import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, totals } from '../chart-model.ts';
import { labelText } from '../pieces/labels.ts';
import { asList, type HoveredMark } from '../pieces/tooltip.ts';
import { buildLine } from './line.ts';

const CAPTION_ROOM = 18;

/** What a stream takes over of stacked areas. */
interface StackedAreas {
  readonly grid: { readonly top: number };
  readonly xAxis: { readonly axisLine: object };
  readonly tooltip: { readonly formatter: (marks: readonly HoveredMark[]) => string };
  readonly series: readonly {
    readonly data: readonly { readonly value: number | null }[];
    readonly areaStyle: object;
  }[];
}

/** Bands over time around a middle line, as wide as their values. */
export function buildStreamgraph(model: ChartModel, context: ChartContext): ChartDrawing {
  const { theme } = context;
  const { option, height } = buildLine(
    { ...model, chart: { ...model.chart, type: 'area_stacked', labels: 'none' } },
    context,
  );
  const areas = option as unknown as StackedAreas;
  const sums = totals(model, context.hidden);
  const peak = Math.max(0, ...sums);
  const band = { type: 'line', stack: 'total', stackStrategy: 'all', smooth: true, smoothMonotone: 'x' };
  return {
    option: {
      ...option,
      grid: { ...areas.grid, top: areas.grid.top + CAPTION_ROOM, right: 16 },
      xAxis: { ...areas.xAxis, axisLine: { ...areas.xAxis.axisLine, onZero: false } },
      yAxis: { type: 'value', show: false, min: -peak / 2, max: peak / 2 },
      graphic: [
        {
          type: 'text',
          right: 16,
          top: areas.grid.top,
          style: {
            text: `Ширина — значение, пик ${labelText(peak, model.ySem)}`,
            ...{ fill: theme.muted, fontSize: 11, fontFamily: theme.font },
          },
        },
      ],
      series: [
        // The bands stand on it.
        {
          ...{ ...band, name: '', data: sums.map((sum) => -sum / 2) },
          ...{ symbol: 'none', lineStyle: { opacity: 0 }, silent: true },
        },
        ...areas.series.map((area) => ({
          ...{ ...area, ...band, data: area.data.map(({ value }) => value ?? 0) },
          ...{ showSymbol: false, lineStyle: { width: 0 }, areaStyle: { ...area.areaStyle, opacity: 0.85 } },
        })),
      ],
      tooltip: {
        ...areas.tooltip,
        formatter(marks: HoveredMark | readonly HoveredMark[]) {
          const bands = asList(marks).filter(({ seriesIndex }) => seriesIndex > 0);
          return areas.tooltip.formatter(bands.map((mark) => ({ ...mark, seriesIndex: mark.seriesIndex - 1 })));
        },
      },
    },
    height,
  };
}
