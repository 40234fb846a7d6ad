import { isTotalLabel } from '../../../../dashboard-spec/charts/chart-labels.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, isDate } from '../chart-model.ts';
import { valueAxis } from '../pieces/axes.ts';
import { baseOption, LINE_HEIGHT } from '../pieces/base-option.ts';
import { categoryTooltip } from '../pieces/chart-tooltip.ts';
import { columnAxis } from '../pieces/column-names.ts';
import { exact } from '../pieces/labels.ts';

interface Step {
  readonly start: number;
  readonly end: number;
  readonly delta: number | null;
  readonly total: boolean;
}

/** Each change begins where the one before it ended; a total begins at zero. */
function waterfallSteps({ cats, series }: Pick<ChartModel, 'cats' | 'series'>): readonly Step[] {
  let sum = 0;
  return cats.map((category, place) => {
    const delta = series[0]?.values[place] ?? null;
    const total = isTotalLabel(category);
    const start = total ? 0 : sum;
    sum = total ? (delta ?? sum) : sum + (delta ?? 0);
    return { start, end: sum, delta, total };
  });
}

const WIDEST_STEP = 80;

interface StepPlaces {
  coord(place: readonly [number, number]): [number, number];
  size(size: readonly [number, number]): [number, number];
}

/** Changes on their way to a total. */
export function buildWaterfall(model: ChartModel, context: ChartContext): ChartDrawing {
  const { chart, cats, xSem, ySem } = model;
  const { theme, palette } = context;
  const steps = waterfallSteps(model);
  const ends = steps.map(({ end }) => end);
  const base = baseOption(context);
  const names = columnAxis(context, cats, xSem);
  const isMissing = (place: number) => isDate(xSem) && steps[place]!.delta === null && !steps[place]!.total;
  const colorOf = ({ total, delta }: Step) => {
    if (total) return palette.single;
    return (delta ?? 0) < 0 ? (palette.div[0] ?? palette.muted) : (palette.categorical[1] ?? palette.single);
  };
  return {
    option: {
      ...base,
      xAxis: names.axis,
      yAxis: valueAxis(context, ySem, ends),
      series: [
        {
          type: 'custom',
          name: chart.title,
          encode: { x: 0, y: [1, 2] },
          data: steps.map(({ start, end }, place) => [place, start, end]),
          renderItem({ dataIndex }: { dataIndex: number }, places: StepPlaces) {
            const step = steps[dataIndex]!;
            if (isMissing(dataIndex)) return undefined;
            const [x, from] = places.coord([dataIndex, step.start]);
            const [, to] = places.coord([dataIndex, step.end]);
            const width = Math.min(WIDEST_STEP, places.size([1, 0])[0] * 0.6);
            const shape = {
              x: x - width / 2,
              y: Math.min(from, to),
              width,
              height: Math.max(1, Math.abs(to - from)),
              r: 2,
            };
            return { type: 'rect', shape, style: { fill: colorOf(step) } };
          },
        },
      ],
      tooltip: {
        ...categoryTooltip(model, context, (place) => {
          if (isMissing(place)) return null;
          const { delta, end, total } = steps[place]!;
          const reached = exact(end, ySem);
          if (total) return [{ value: reached }];
          return [
            { label: 'Изменение', value: exact(delta, ySem) },
            { label: 'Нарастающим итогом', value: reached },
          ];
        }),
        extraCssText: `${base.tooltip.extraCssText}color:${theme.text};`,
      },
    },
    height: LINE_HEIGHT + names.height,
  };
}
