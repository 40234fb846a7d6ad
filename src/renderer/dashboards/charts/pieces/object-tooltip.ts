import { valueColumns } from '../../../../dashboard-spec/charts/chart-columns.ts';
import type { ShownChart } from '../../../../dashboard-spec/shown/shown-spec.ts';
import type { ChartContext } from '../chart-context.ts';
import { columnAt, semanticOf, titleOf } from '../chart-model.ts';
import { baseOption } from './base-option.ts';
import { exact } from './labels.ts';
import { tooltipHtml } from './tooltip.ts';

/** Of a chart whose marks are whole rows: all that is drawn of the row. */
export function objectTooltip(chart: ShownChart, context: ChartContext) {
  return {
    ...baseOption(context).tooltip,
    trigger: 'item',
    formatter({ data }: { data?: { row: number } }) {
      // One that was just hidden may still lie below the pointer.
      if (!data) return '';
      const row = chart.data.rows[data.row] ?? [];
      const lines = valueColumns(chart).map((id) => ({
        label: titleOf(chart, id),
        value: exact(row[columnAt(chart, id)] ?? null, semanticOf(chart, id)),
      }));
      return tooltipHtml(context, String(row[columnAt(chart, chart.enc.x)] ?? null), lines);
    },
  };
}
