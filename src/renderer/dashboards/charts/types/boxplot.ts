import { mix } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, isDate } from '../chart-model.ts';
import { valueAxis } from '../pieces/axes.ts';
import { baseOption } from '../pieces/base-option.ts';
import { asList, type HoveredMark, NO_DATA, tooltipHtml } from '../pieces/chart-tooltip.ts';
import { columnAxis } from '../pieces/column-names.ts';
import { catText, exact } from '../pieces/labels.ts';

const BOX_HEIGHT = 300;
/** As the columns come. */
const BOX_STAT_WORDS = ['Минимум', 'Нижний квартиль', 'Медиана', 'Верхний квартиль', 'Максимум'] as const;

/** Where most of each category's values lie. */
export function buildBoxplot({ chart, series, cats, xSem, ySem }: ChartModel, context: ChartContext): ChartDrawing {
  const { palette, theme } = context;
  const base = baseOption(context);
  const boxes = cats.map((_, place) => BOX_STAT_WORDS.map((_, stat) => series[stat]?.values[place] ?? null));
  const names = columnAxis(context, cats, xSem);

  const option = {
    ...base,
    xAxis: names.axis,
    yAxis: valueAxis(context, ySem, boxes.flat(), { scale: true }),
    tooltip: {
      ...base.tooltip,
      trigger: isDate(xSem) ? 'axis' : 'item',
      formatter(marks: HoveredMark | readonly HoveredMark[]) {
        const place = asList(marks)[0]?.dataIndex;
        if (place === undefined) return '';
        const box = boxes[place]!;
        const rows = BOX_STAT_WORDS.map((label, stat) => ({ label, value: exact(box[stat], ySem) }));
        const isMissing = box.every((stat) => stat === null);
        return tooltipHtml(context, catText(cats[place]!, xSem), isMissing ? [{ value: NO_DATA }] : rows);
      },
    },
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
