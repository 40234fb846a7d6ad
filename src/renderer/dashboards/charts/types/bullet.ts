import { formatShare } from '../../formatting/numbers.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, columnAt, titleOf, toNumber } from '../chart-model.ts';
import { BESIDE_ACROSS, categoryAxis, valueAxis } from '../pieces/axes.ts';
import { baseOption, MAX_CHART_HEIGHT } from '../pieces/base-option.ts';
import { catText, exact, labelText } from '../pieces/labels.ts';
import { legend, legendTop } from '../pieces/legend.ts';
import { asList, type HoveredMark, tooltipHtml } from '../pieces/tooltip.ts';

/** What was reached, with a mark at what was wanted. */
export function buildBullet(model: ChartModel, context: ChartContext): ChartDrawing {
  const { chart, cats, series, xSem, ySem } = model;
  const { theme, palette } = context;
  const { name, values } = series[0] ?? { name: '', values: [] };
  const targets = targetsOf(model);
  const targetName = titleOf(chart, chart.enc.target);
  const largest = Math.max(0, ...[...values, ...targets].map((value) => Math.abs(value ?? 0)));
  const base = baseOption(context);
  return {
    option: {
      ...base,
      grid: { ...base.grid, right: BESIDE_ACROSS, top: legendTop(context, ['', ''], 10) },
      legend: legend(context, [name, targetName]),
      xAxis: valueAxis(context, ySem, largest, { horizontal: true }),
      yAxis: categoryAxis(context, cats, xSem, { inverse: true, noLine: true }),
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
            ...{ show: chart.labels !== 'none', position: 'right', color: theme.text, fontSize: 11 },
            formatter: ({ dataIndex }: { dataIndex: number }) => labelText(values[dataIndex] ?? null, ySem),
          },
        },
      ],
      tooltip: {
        ...base.tooltip,
        trigger: 'axis',
        axisPointer: { type: 'shadow', shadowStyle: { color: theme.hover } },
        formatter(points: HoveredMark | readonly HoveredMark[]) {
          const place = asList(points)[0]?.dataIndex;
          if (place === undefined) return '';
          const [value, target] = [values[place] ?? null, targets[place] ?? null];
          const share = value === null || target === null ? '' : formatShare(value, target);
          return tooltipHtml(context, catText(cats[place] ?? null, xSem), [
            { label: name, value: exact(value, ySem), note: share && `${share} от цели` },
            { label: targetName, value: exact(target, ySem) },
          ]);
        },
      },
    },
    height: Math.min(MAX_CHART_HEIGHT, Math.max(140, cats.length * 40 + 70)),
  };
}

/** One for each category. */
function targetsOf({ chart, cats }: ChartModel): readonly (number | null)[] {
  const [xPlace, targetPlace] = [columnAt(chart, chart.enc.x), columnAt(chart, chart.enc.target)];
  const targets = new Map<string, number | null>();
  for (const row of chart.data.rows) {
    const category = String(row[xPlace] ?? null);
    if (!targets.has(category)) targets.set(category, toNumber(row[targetPlace]));
  }
  return cats.map((category) => targets.get(String(category)) ?? null);
}
