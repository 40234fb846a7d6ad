import type { DrawingContext } from '../chart-context.ts';
import type { categoryAxis } from './axes.ts';
import { inTwoLines, LABEL_LINE_HEIGHT, textWidth } from './labels.ts';

/** Left of the plot, roughly. */
export const VALUES_WIDTH = 60;

const GAP = 8;
/** A shorter level name says too little. */
const LEAST_LEVEL_WIDTH = 70;
const SLANTED_WIDTH = 80;
/** Below the plot, beyond the room of level names. */
const SLANT_ROOM = 44;
const LEAST_SLANTED_GAP = 17;

/** Columns are named below the plot: level where the names have room, else slanted, which needs more height. */
export function withColumnNames<Axis extends ReturnType<typeof categoryAxis>>(
  { width }: Pick<DrawingContext, 'width'>,
  axis: Axis,
  besidePlot: number,
) {
  const { data, axisLabel } = axis;
  const room = Math.max(1, (width - besidePlot) / data.length);
  const level = (name: string) => inTwoLines(axisLabel.formatter(name), Math.floor((room - GAP) / textWidth(' ')));
  const lines = data.map((name) => level(name).split('\n'));
  const isSlanted = room - GAP < Math.min(Math.max(...lines.flat().map(textWidth)), LEAST_LEVEL_WIDTH);
  const isDouble = lines.some(({ length }) => length > 1);
  return {
    height: isSlanted ? SLANT_ROOM : isDouble ? LABEL_LINE_HEIGHT : 0,
    axis: {
      ...axis,
      axisLabel: {
        ...axisLabel,
        // Where slanted ones stand too close, some are left out.
        interval: isSlanted ? Math.ceil(LEAST_SLANTED_GAP / room) - 1 : 0,
        hideOverlap: false,
        rotate: isSlanted ? 40 : 0,
        width: isSlanted ? SLANTED_WIDTH : Math.floor(room - GAP / 2),
        lineHeight: LABEL_LINE_HEIGHT,
        formatter: isSlanted ? axisLabel.formatter : level,
      },
    },
  };
}
