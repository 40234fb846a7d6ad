/*
 * Draws the first series as funnel stages in the order given, with their names and values in a
 * column on the right. The width is split once, 58 percent for the shapes and the rest for the
 * labels, and what the labels get decides whether name and value share a line. A layout step then
 * moves each label into the column and leads its line there. The tooltip compares later stages
 * with the first one that has a value.
 */
import { rampAt } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import type { ChartModel } from '../chart-model.ts';
import { baseOption, MAX_CHART_HEIGHT } from '../pieces/base-option.ts';
import { type HoveredMark, shareNote, tooltipHtml } from '../pieces/chart-tooltip.ts';
import {
  catLabel,
  catText,
  exact,
  FONT_SIZE,
  LABEL_LINE_HEIGHT,
  labelText,
  textWidth,
  withoutRichSyntax,
} from '../pieces/labels.ts';

/** Of the width. */
const LABELS_PART = 0.42;

/** Stages, each as wide as its value. */
export function buildFunnel(model: ChartModel, context: ChartContext): ChartDrawing {
  const { chart, cats, series, xSem, ySem } = model;
  const { theme, palette } = context;
  const values = series[0]?.values ?? [];
  // Nulls and zeros are passed over, so an empty opening stage doesn't become what the others are
  // divided by. It is 0 only if no stage has a value.
  const first = values.find((value) => value !== null && value !== 0) ?? 0;
  // Works on a copy, so the shared palette keeps its order. Four stages read the ramp at 0, 1/3,
  // 2/3 and 1; a single stage reads it at 0, because the divisor is at least 1.
  const ramp = palette.seq.slice(2).toReversed();
  const base = baseOption(context);
  const names = cats.map((category) => withoutRichSyntax(catLabel(category, xSem)));
  const labels = names.map((name, stage) => [name, labelText(values[stage], ySem)]);
  // At a width of 600 the labels begin at 348 + 12 = 360 and have 240 pixels.
  const labelsLeft = context.width * (1 - LABELS_PART) + 12;
  const labelsWidth = context.width - labelsLeft;
  // All in one line, or all in two.
  const separator = labels.every((parts) => textWidth(parts.join(' · ')) < labelsWidth) ? ' · ' : '\n';
  return {
    option: {
      ...base,
      series: [
        {
          ...{
            type: 'funnel',
            sort: 'none',
            left: 0,
            right: `${LABELS_PART * 100}%`,
            top: 8,
            bottom: 8,
            minSize: '12%',
            gap: 2,
          },
          label: {
            ...{ show: chart.labels !== 'none', position: 'right', color: theme.text, fontSize: FONT_SIZE },
            ...{ width: labelsWidth, overflow: 'truncate', lineHeight: LABEL_LINE_HEIGHT },
            // An empty name or value is dropped together with its separator.
            formatter: ({ dataIndex }: { dataIndex: number }) => labels[dataIndex]!.filter(Boolean).join(separator),
          },
          // Beside the slopes, they would run into them.
          labelLayout: ({ labelLinePoints }: { labelLinePoints?: readonly (readonly number[])[] }) => {
            const [start] = labelLinePoints ?? [];
            // The line runs level from the shape to 4 pixels before the column. The end is given
            // twice because the line consists of three points. Without a starting point only the
            // label is moved.
            const end = [labelsLeft - 4, start?.[1]];
            return {
              x: labelsLeft,
              align: 'left',
              hideOverlap: true,
              ...(start && { labelLinePoints: [start, end, end] }),
            };
          },
          labelLine: { show: true, length: 8, lineStyle: { color: theme.axis } },
          itemStyle: { borderColor: theme.surface, borderWidth: 1 },
          data: values.map((value, stage) => ({
            name: String(cats[stage]),
            value,
            itemStyle: { color: rampAt(ramp, stage / Math.max(1, values.length - 1)) },
          })),
        },
      ],
      tooltip: {
        ...base.tooltip,
        trigger: 'item',
        formatter({ dataIndex }: HoveredMark) {
          const value = values[dataIndex];
          const note = dataIndex === 0 ? '' : shareNote(value, first, 'от первого этапа');
          return tooltipHtml(context, catText(cats[dataIndex]!, xSem), [{ value: exact(value, ySem), note }]);
        },
      },
    },
    height: Math.min(MAX_CHART_HEIGHT, Math.max(200, values.length * 44 + 20)),
  };
}
