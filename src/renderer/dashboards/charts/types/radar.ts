/*
 * Draws each row as a closed line over a web with one spoke for each value column. Spokes are
 * scaled separately, from 0 to their column's rounded largest value, which is why the limit is
 * written under the spoke's name. The sizes depend on each other: the radius follows from the
 * chart's width, and the length allowed for names from what the radius leaves.
 */
import { cellsOf, valueColumns } from '../../../../dashboard-spec/charts/chart-columns.ts';
import { colorFor } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, semanticOf, titleOf, toNumber } from '../chart-model.ts';
import { niceStep } from '../pieces/axes.ts';
import { baseOption } from '../pieces/base-option.ts';
import { objectTooltip } from '../pieces/chart-tooltip.ts';
import {
  inTwoLines,
  LABEL_LINE_HEIGHT,
  LETTER_WIDTH,
  labelText,
  quietText,
  shortened,
  withoutRichSyntax,
} from '../pieces/labels.ts';
import { LEGEND_ROW_HEIGHT, legend, legendTop } from '../pieces/legend.ts';

const RADAR_HEIGHT = 360;
const RADAR_RINGS = 4;
/** More would hide each other. */
const FEW_RADAR_FILLS = 3;
/** Beside the web, on each side. */
const NAME_WIDTH = 100;
const NAME_GAP = 20;
const LEAST_RADIUS = 40;

/** One closed line a row, over one spoke a value column. */
export function buildRadar({ chart }: ChartModel, context: ChartContext): ChartDrawing {
  const { theme } = context;
  const columns = valueColumns(chart).map((id) => ({ id, values: cellsOf(chart, id).map(toNumber) }));
  const names = cellsOf(chart, chart.enc.x).map(String);
  const rowLegend = legend(context, names);
  // Legend rows beyond the first push the web's center down and add the same amount to the height,
  // so the web keeps its size and its distance from the bottom.
  const moreLegend = Math.max(0, legendTop(context, names, 0) - LEGEND_ROW_HEIGHT);
  // At a width of 400 this gives min(111.6, 100) = 100 pixels, which leaves 200 - 100 - 20 = 80
  // for a name on each side. At 260 it would be 30, so the least radius of 40 applies.
  const radius = Math.max(LEAST_RADIUS, Math.min(RADAR_HEIGHT * 0.31, context.width / 2 - NAME_WIDTH));
  const longest = Math.floor((context.width / 2 - radius - NAME_GAP) / LETTER_WIDTH);
  return {
    option: {
      ...baseOption(context),
      tooltip: objectTooltip(chart, context),
      legend: rowLegend,
      radar: {
        indicator: columns.map(({ id, values }) => {
          // Nulls count as 0 here. Without rows the maximum is minus infinity, which roundedUp
          // turns into 1.
          const max = roundedUp(Math.max(...values.map((value) => value ?? 0)));
          const lines = inTwoLines(withoutRichSyntax(titleOf(chart, id)), longest).split('\n');
          const name = [
            ...lines.map((line) => shortened(line, longest)),
            `до ${labelText(max, semanticOf(chart, id))}`,
          ];
          return { max, min: 0, name: name.join('\n') };
        }),
        ...{ shape: 'polygon', radius, splitNumber: RADAR_RINGS },
        center: ['50%', RADAR_HEIGHT * (rowLegend ? 0.56 : 0.52) + moreLegend],
        axisName: { ...quietText(context), lineHeight: LABEL_LINE_HEIGHT },
        axisLine: { lineStyle: { color: theme.axis } },
        splitLine: { lineStyle: { color: theme.grid } },
        splitArea: { show: false },
      },
      series: [
        {
          ...{ type: 'radar', symbol: 'circle', symbolSize: 5, emphasis: { lineStyle: { width: 3 } } },
          data: names.map((name, row) => {
            const color = colorFor(context, chart, name);
            return {
              ...{ name, row, value: columns.map(({ values }) => values[row]) },
              itemStyle: { color },
              lineStyle: { color, width: 2 },
              ...(names.length <= FEW_RADAR_FILLS && { areaStyle: { color, opacity: 0.14 } }),
            };
          }),
        },
      ],
    },
    height: RADAR_HEIGHT + moreLegend,
  };
}

/** Where a spoke ends. */
function roundedUp(value: number): number {
  // A spoke from 0 to 0 would have no length to place values on, so its end is put at 1.
  if (value <= 0) return 1;
  const step = niceStep(value / RADAR_RINGS);
  // With a step of 25, a largest value of 87 gives ceil(3.48) * 25 = 100, a whole number of steps
  // and never less than the value.
  return Math.ceil(value / step) * step;
}
