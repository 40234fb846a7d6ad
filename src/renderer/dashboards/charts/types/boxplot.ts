/*
 * Draws one box per category from the first five series of the model, taken by position as
 * minimum, lower quartile, median, upper quartile and maximum. The same list of boxes feeds the
 * drawn series, the range of the value axis and the tooltip, so the three agree.
 */
import { mix } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import type { ChartModel } from '../chart-model.ts';
import { valueAxis } from '../pieces/axes.ts';
import { baseOption } from '../pieces/base-option.ts';
import { categoryTooltip } from '../pieces/chart-tooltip.ts';
import { columnAxis } from '../pieces/column-names.ts';
import { exact } from '../pieces/labels.ts';

const BOX_HEIGHT = 300;
/** As the columns come. */
const BOX_STAT_WORDS = ['Минимум', 'Нижний квартиль', 'Медиана', 'Верхний квартиль', 'Максимум'] as const;

/** Where most of each category's values lie. */
export function buildBoxplot(model: ChartModel, context: ChartContext): ChartDrawing {
  const { chart, series, cats, xSem, ySem } = model;
  const { palette, theme } = context;
  const base = baseOption(context);
  // Turns series by category into category by series: the box at place 2 takes item 2 of each of
  // the five series. A series that is absent or too short gives null.
  const boxes = cats.map((_, place) => BOX_STAT_WORDS.map((_, stat) => series[stat]?.values[place] ?? null));
  const names = columnAxis(context, cats, xSem);

  const option = {
    ...base,
    xAxis: names.axis,
    yAxis: valueAxis(context, ySem, boxes.flat(), { scale: true }),
    tooltip: categoryTooltip(model, context, (place) => {
      const box = boxes[place]!;
      // Only a box without a single figure has no rows; with one figure known, all five are
      // listed.
      if (box.every((stat) => stat === null)) return null;
      return BOX_STAT_WORDS.map((label, stat) => ({ label, value: exact(box[stat], ySem) }));
    }),
    series: [
      {
        type: 'boxplot',
        name: chart.title,
        boxWidth: [8, 36],
        itemStyle: {
          color: mix(palette.single, theme.surface, 0.75),
          borderColor: palette.single,
          borderWidth: 1.5,
        },
        data: boxes,
      },
    ],
  };
  return { option, height: BOX_HEIGHT + names.height };
}
