/*
 * Draws, for each category, a horizontal bar for what was reached and a thin upright mark for the
 * target, plus a scatter series of zero-sized points that only carries the bars' texts. Values,
 * targets and categories are matched by place, and both lists of numbers are handed to the value
 * axis, so its range takes in the targets too.
 */
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, semanticOf, titleOf, valuesAt } from '../chart-model.ts';
import { BESIDE_ACROSS, categoryAxis, valueAxis } from '../pieces/axes.ts';
import { baseOption, MAX_CHART_HEIGHT } from '../pieces/base-option.ts';
import { categoryTooltip, shareNote } from '../pieces/chart-tooltip.ts';
import { exact, FONT_SIZE, labelText } from '../pieces/labels.ts';
import { legend, legendTop } from '../pieces/legend.ts';

/** What was reached, with a mark at what was wanted. */
export function buildBullet(model: ChartModel, context: ChartContext): ChartDrawing {
  const { chart, cats, series, xSem, ySem } = model;
  const { theme, palette } = context;
  const { name, values } = series[0] ?? { name: '', values: [] };
  const targets = valuesAt(model, chart.enc.target ?? '');
  const targetName = titleOf(chart, chart.enc.target);
  // The label series reuses the first name, so it adds no third entry to the legend.
  const names = [name, targetName];
  const base = baseOption(context);
  // The height is 70 pixels plus 40 for each category: five give 270, while one would give 110 and
  // is raised to 140.
  return {
    option: {
      ...base,
      grid: { ...base.grid, right: BESIDE_ACROSS, top: legendTop(context, names, 10) },
      legend: legend(context, names),
      xAxis: valueAxis(context, ySem, [...values, ...targets], { horizontal: true }),
      yAxis: categoryAxis(context, cats, xSem, { beside: true }),
      series: [
        {
          ...{ type: 'bar', name, barMaxWidth: 14, data: values },
          itemStyle: { color: palette.single, borderRadius: [0, 3, 3, 0] },
        },
        {
          ...{
            type: 'scatter',
            name: targetName,
            symbol: 'rect',
            symbolSize: [3, 22],
            itemStyle: { color: theme.text },
          },
          data: targets.map((target, place) => [target, place]),
        },
        // The bars' labels, where no target can stand in them.
        {
          ...{ type: 'scatter', name, symbolSize: 0, silent: true },
          data: values.map((value, place) => [Math.max(0, value ?? 0, targets[place] ?? 0), place]),
          label: {
            ...{ show: chart.labels !== 'none', position: 'right', color: theme.text, fontSize: FONT_SIZE },
            // The point lies at the largest of value, target and zero, so its own position can't
            // be used as the text; the value is looked up by place instead. A value of 80 with a
            // target of 100 is labelled 80, to the right of 100.
            formatter: ({ dataIndex }: { dataIndex: number }) => labelText(values[dataIndex], ySem),
          },
        },
      ],
      tooltip: {
        ...categoryTooltip(model, context, (place) => {
          const [value, target] = [values[place], targets[place]];
          // Either number alone is enough for both rows.
          if (value === null && target === null) return null;
          return [
            { label: name, value: exact(value, ySem), note: shareNote(value, target, 'от цели') },
            { label: targetName, value: exact(target, semanticOf(chart, chart.enc.target)) },
          ];
        }),
        trigger: 'axis',
      },
    },
    height: Math.min(MAX_CHART_HEIGHT, Math.max(140, cats.length * 40 + 70)),
  };
}
