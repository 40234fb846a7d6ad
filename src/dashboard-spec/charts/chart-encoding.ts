/*
 * Mends a chart whose columns stand in the wrong channels, judging by the chart type and by
 * whether a column is numeric. The chart is changed in place, and each change leaves a note. The
 * value channel is settled first, then a scatter with sizes becomes a bubble, and last a bar chart
 * with crossed axes is turned round.
 */
import type { ShownChart } from '../shown/shown-spec.ts';
import { columnOf, isNumericColumn, yList } from './chart-columns.ts';
import { BAR_CHART_TYPES, GRID_CHART_TYPES, VALUE_CHART_TYPES } from './chart-types.ts';

const singleY = (chart: ShownChart) => {
  const ids = yList(chart);
  return ids.length === 1 ? ids[0] : undefined;
};

/** Moves columns that stand in the wrong channel of the given chart, and tells which. */
export function repairChartEncoding(chart: ShownChart): string[] {
  const { enc, type } = chart;
  const notes: string[] = [];
  if (GRID_CHART_TYPES.has(type)) {
    const y = singleY(chart);
    if (!enc.value && isNumericColumn(chart, y) && enc.color && !isNumericColumn(chart, enc.color)) {
      notes.push(
        `heatmap value column "${y}" moved from enc.y to enc.value, row category "${enc.color}" from enc.color to enc.y`,
      );
      enc.value = y;
      enc.y = enc.color;
      delete enc.color;
    }
  } else if (VALUE_CHART_TYPES.has(type)) {
    if (!enc.x && enc.color) {
      notes.push(`${type} category "${enc.color}" moved from enc.color to enc.x`);
      enc.x = enc.color;
      delete enc.color;
    }
    const y = singleY(chart);
    if (!enc.value && y) {
      notes.push(`${type} value column "${y}" moved from enc.y to enc.value`);
      enc.value = y;
      delete enc.y;
    }
  }
  if (type === 'scatter' && enc.size) {
    notes.push(`scatter with enc.size "${enc.size}" shown as bubble`);
    chart.type = 'bubble';
  }
  // Read again, because the branches above may have moved or removed enc.y.
  const y = singleY(chart);
  // An id without a column isn't numeric either, so columnOf keeps an unknown y from being taken
  // for a category.
  const isSwapped = isNumericColumn(chart, enc.x) && columnOf(chart, y) && !isNumericColumn(chart, y);
  if (BAR_CHART_TYPES.has(type) && isSwapped) {
    notes.push(`category column "${y}" moved from enc.y to enc.x`);
    enc.y = enc.x;
    enc.x = y;
  }
  return notes;
}
