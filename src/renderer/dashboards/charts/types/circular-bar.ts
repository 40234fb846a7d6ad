/*
 * Draws the first series as bars around a circle, with the names, and the values too when there
 * are few, written outside it. The order of steps matters: the label texts come first, their
 * widest line limits the radius, and the radius decides which labels have room. The angle axis
 * then writes only those, while the tooltip can still name the bars whose labels were left out.
 */
import type { Cell } from '../../../../dashboard-spec/slices/slice-results.ts';
import { colorFor } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, extent, magnitudeOf } from '../chart-model.ts';
import { axisScale, axisTick } from '../pieces/axes.ts';
import { baseOption } from '../pieces/base-option.ts';
import { type HoveredMark, tooltipHtml } from '../pieces/chart-tooltip.ts';
import {
  ALL_LABELS_UP_TO,
  catLabel,
  catText,
  exact,
  LABEL_LINE_HEIGHT,
  labelText,
  quietText,
  shortened,
  textWidth,
  withoutRichSyntax,
  withoutUnit,
} from '../pieces/labels.ts';

const CIRCULAR_HEIGHT = 380;
const LONGEST_LABEL = 16;
/** In pixels, however long the names. */
const LEAST_RADIUS = 76;

/** Bars around a circle. */
export function buildCircularBar(model: ChartModel, context: ChartContext): ChartDrawing {
  const { chart, cats, series, xSem, ySem } = model;
  const { theme } = context;
  const values = series[0]?.values ?? [];
  const range = extent(values);
  const isFew = values.length <= ALL_LABELS_UP_TO;
  // When the values stand beside the names, the numbers of the radial scale are switched off;
  // otherwise the scale shows.
  const isLabelled = isFew && chart.labels !== 'none';
  const base = baseOption(context);
  const nameOf = (category: Cell) => shortened(withoutRichSyntax(catLabel(category, xSem)), LONGEST_LABEL);
  // Each label is a list of one or two lines, so its width, its height and its joined text all
  // come from the same source.
  const labels = cats.map((category, place) =>
    isLabelled ? [nameOf(category), labelText(values[place], withoutUnit(ySem))] : [nameOf(category)],
  );
  const labelsWidth = Math.max(...labels.flat().map(textWidth)) + 12;
  // At a width of 400 with labels of 100, there are 200 - 100 = 100 pixels left for the radius.
  // The height caps it at 380 * 0.35 = 133, and the least radius holds even where the names then
  // have too little room.
  const radius = Math.max(LEAST_RADIUS, Math.min(CIRCULAR_HEIGHT * 0.35, context.width / 2 - labelsWidth));
  const placed = labelsWithRoom(labels, radius);
  const { div } = axisScale(magnitudeOf(values), ySem);
  return {
    option: {
      ...base,
      polar: { radius: [radius * 0.23, radius], center: ['50%', '52%'] },
      angleAxis: {
        type: 'category',
        data: cats.map(nameOf),
        startAngle: 90,
        axisLine: { lineStyle: { color: theme.axis } },
        axisTick: { show: false },
        axisLabel: {
          ...quietText(context),
          ...{ interval: 0, hideOverlap: true, lineHeight: LABEL_LINE_HEIGHT },
          // With an interval of 0 the axis asks for each place, and one without room answers with
          // an empty text.
          formatter: (_: string, place: number) => (placed.has(place) ? labels[place]!.join('\n') : ''),
        },
      },
      radiusAxis: {
        ...{ type: 'value', min: 0, axisLine: { show: false }, axisTick: { show: false } },
        axisLabel: { show: !isLabelled, color: theme.muted, fontSize: 10, formatter: axisTick(ySem, div) },
        splitLine: { lineStyle: { color: theme.grid } },
      },
      series: [
        {
          ...{ type: 'bar', coordinateSystem: 'polar', name: series[0]?.name, barCategoryGap: '24%' },
          data: values.map((value, place) => {
            const category = cats[place] ?? null;
            return {
              name: String(category),
              value,
              itemStyle: { color: colorFor(context, chart, category, value, range) },
            };
          }),
        },
      ],
      tooltip: {
        ...base.tooltip,
        trigger: 'item',
        formatter: ({ dataIndex, color }: HoveredMark) =>
          tooltipHtml(context, catText(cats[dataIndex]!, xSem), [{ color, value: exact(values[dataIndex], ySem) }]),
      },
    },
    height: CIRCULAR_HEIGHT,
  };
}

/** The charting library's own. */
const LABEL_MARGIN = 8;

/** Around the circle: above and below it, long names would run into each other. */
function labelsWithRoom(labels: readonly (readonly string[])[], radius: number): ReadonlySet<number> {
  const boxes = labels.map((lines, place) => {
    // The half step puts a label at the middle of its bar's sector, clockwise from the top: the
    // first of four stands at 45 degrees.
    const angle = ((place + 0.5) / labels.length) * 2 * Math.PI;
    // Near an axis of the circle, a label is centred on it.
    const spanOf = (part: number, size: number) => {
      // The part runs from -1 at the left or top to 1 at the right or bottom. A label starts at
      // the circle on the positive side and ends there on the negative one: with a radius of 100,
      // a part of 0.5 starts at 54, and a part of -0.5 with a size of 40 runs from -94 to -54.
      const start = part * (radius + LABEL_MARGIN) - (Math.abs(part) < 0.3 ? size / 2 : part > 0 ? 0 : size);
      return { start, end: start + size };
    };
    return {
      across: spanOf(Math.sin(angle), Math.max(...lines.map(textWidth))),
      down: spanOf(-Math.cos(angle), lines.length * LABEL_LINE_HEIGHT),
    };
  });
  const placed = new Set<number>();
  for (const [place, { across, down }] of boxes.entries()) {
    // Labels are tried in the order of the categories, and one that was placed is not taken back,
    // so the earlier of two that collide stays.
    const isFree = [...placed].every((other) => {
      const box = boxes[other]!;
      // Being apart in one direction is enough, and boxes that only touch count as apart.
      const isBeside = across.start >= box.across.end || across.end <= box.across.start;
      return isBeside || down.start >= box.down.end || down.end <= box.down.start;
    });
    if (isFree) placed.add(place);
  }
  return placed;
}
