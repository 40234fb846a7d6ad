import { mix } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, extent } from '../chart-model.ts';
import { categoryAxis, valueAxis } from '../pieces/axes.ts';
import { baseOption } from '../pieces/base-option.ts';
import { VALUES_WIDTH, withColumnNames } from '../pieces/column-names.ts';
import { catText, exact } from '../pieces/labels.ts';
import { asList, type HoveredMark, tooltipHtml } from '../pieces/tooltip.ts';

const BOX_HEIGHT = 300;
/** As the columns come. */
const BOX_STAT_WORDS = ['Минимум', 'Нижний квартиль', 'Медиана', 'Верхний квартиль', 'Максимум'] as const;

/** Where most of each category's values lie. */
export function buildBoxplot({ chart, series, cats, xSem, ySem }: ChartModel, context: ChartContext): ChartDrawing {
  const { palette, theme } = context;
  const base = baseOption(context);
  const boxes = cats.map((_, place) => BOX_STAT_WORDS.map((_, stat) => series[stat]?.values[place] ?? null));
  const [low, high] = extent(boxes.flat());
  const names = withColumnNames(context, categoryAxis(context, cats, xSem), VALUES_WIDTH);

  const option = {
    ...base,
    xAxis: names.axis,
    yAxis: valueAxis(context, ySem, Math.max(Math.abs(low), Math.abs(high)), { scale: true }),
    tooltip: {
      ...base.tooltip,
      trigger: 'item',
      formatter(params: HoveredMark) {
        const place = asList(params)[0]?.dataIndex ?? 0;
        const rows = BOX_STAT_WORDS.map((label, stat) => ({ label, value: exact(boxes[place]?.[stat] ?? null, ySem) }));
        return tooltipHtml(context, catText(cats[place] ?? null, xSem), rows);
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
