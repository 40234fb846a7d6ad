import type { Cell } from '../../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../../dashboard-spec/spec-fields.ts';
import type { DrawingContext } from '../chart-context.ts';
import { categoryAxis } from './axes.ts';
import { inTwoLines, LABEL_LINE_HEIGHT, LETTER_WIDTH, textWidth } from './labels.ts';

/** Left of the plot, roughly. */
const VALUES_WIDTH = 60;

const GAP = 8;
/** A shorter level name says too little. */
const LEAST_LEVEL_WIDTH = 70;
const SLANTED_WIDTH = 80;
/** Below the plot, beyond the room of level names. */
const SLANT_ROOM = 44;
const LEAST_SLANTED_GAP = 17;

/** Names columns below the plot: level where the names have room, else slanted, which needs more height. */
export function columnAxis(
  context: Pick<DrawingContext, 'theme' | 'width'>,
  categories: readonly Cell[],
  semantic: Semantic,
  besidePlot = VALUES_WIDTH,
) {
  const axis = categoryAxis(context, categories, semantic);
  const { data, axisLabel } = axis;
  const room = Math.max(1, context.width - besidePlot) / data.length;
  const level = (name: string) => inTwoLines(axisLabel.formatter(name), Math.floor((room - GAP) / LETTER_WIDTH));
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
