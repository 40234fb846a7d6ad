import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, totals } from '../chart-model.ts';
import { asList, type HoveredMark } from '../pieces/chart-tooltip.ts';
import { cornerNote, labelText } from '../pieces/labels.ts';
import { buildLine } from './line.ts';

const CAPTION_ROOM = 18;

/** Bands over time around a middle line, as wide as their values. */
export function buildStreamgraph(model: ChartModel, context: ChartContext): ChartDrawing {
  const chart = { ...model.chart, type: 'area_stacked', labels: 'none' } as const;
  const { option: areas, height } = buildLine({ ...model, chart }, context);
  const sums = totals(model, context.hidden);
  const peak = Math.max(0, ...sums);
  // Where nothing is known, no band is as thin as nothing.
  const isEmpty = (place: number) => model.series.every(({ values }) => (values[place] ?? null) === null);
  const isAlone = (place: number) => isEmpty(place - 1) && isEmpty(place + 1);
  const band = { type: 'line', stack: 'total', stackStrategy: 'all', smooth: true, smoothMonotone: 'x' };
  return {
    option: {
      ...areas,
      grid: { ...areas.grid, top: areas.grid.top + CAPTION_ROOM, right: 16 },
      xAxis: { ...areas.xAxis, axisLine: { ...areas.xAxis.axisLine, onZero: false } },
      yAxis: { type: 'value', show: false, min: -peak / 2, max: peak / 2 },
      graphic: [
        cornerNote(
          context,
          `Ширина — значение, пик ${labelText(peak, model.ySem)}`,
          areas.grid.top,
          context.width - 32,
        ),
      ],
      series: [
        // The bands stand on it.
        {
          ...{ ...band, name: '', data: sums.map((sum, place) => (isEmpty(place) ? null : -sum / 2)) },
          ...{ symbol: 'none', lineStyle: { opacity: 0 }, silent: true },
        },
        ...areas.series.map((area) => ({
          ...{ ...area, ...band },
          data: area.data.map(({ value }, place) => {
            if (isEmpty(place)) return null;
            return isAlone(place) ? { value, symbol: 'circle' } : (value ?? 0);
          }),
          ...{ symbol: 'none', showSymbol: true, showAllSymbol: true },
          ...{ lineStyle: { width: 0 }, areaStyle: { ...area.areaStyle, opacity: 0.85 } },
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
