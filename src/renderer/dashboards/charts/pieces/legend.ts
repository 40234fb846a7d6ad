import { mix } from '../chart-colors.ts';
import type { DrawingContext } from '../chart-context.ts';
import { PLOT_TOP } from './base-option.ts';
import { shortened } from './labels.ts';

/** What an item takes besides its text: icon, gap and the room to the next one. */
const LEGEND_ITEM_CHROME = 29;
const LEGEND_CHAR_WIDTH = 6.6;
export const LEGEND_ROW_HEIGHT = 24;
/** Between items, and between rows. */
const LEGEND_GAP = 14;
/** A longer legend is turned over like pages. */
const LEGEND_SCROLL_ROWS = 6;

/** Estimated: the legend's height is needed before it is drawn. */
function legendRows({ width }: Pick<DrawingContext, 'width'>, names: readonly string[]): number {
  let rows = 1;
  let filled = 0;
  for (const name of names) {
    const needed = LEGEND_ITEM_CHROME + LEGEND_CHAR_WIDTH * name.length;
    if (filled > 0 && filled + needed > width) {
      rows += 1;
      filled = 0;
    }
    filled += needed;
  }
  return rows;
}

/** Hidden ones can be told from the others, and still be read. */
export const hiddenLook = ({ theme }: Pick<DrawingContext, 'theme'>) => ({
  inactiveColor: mix(theme.axis, theme.muted, 0.5),
  inactiveBorderColor: theme.surface,
  inactiveBorderWidth: 0,
});

/** One series needs none. */
export function legend(context: Pick<DrawingContext, 'width' | 'theme'>, names: readonly string[]) {
  if (names.length < 2) return undefined;
  const { width, theme } = context;
  return {
    top: 0,
    left: 0,
    type: legendRows(context, names) > LEGEND_SCROLL_ROWS ? ('scroll' as const) : ('plain' as const),
    width: width - 8,
    icon: 'roundRect',
    itemWidth: 10,
    itemHeight: 10,
    itemGap: LEGEND_GAP,
    textStyle: { color: theme.text, fontSize: 12, lineHeight: LEGEND_ROW_HEIGHT - LEGEND_GAP },
    pageTextStyle: { color: theme.muted },
    pageIconColor: theme.muted,
    pageIconInactiveColor: theme.axis,
    ...hiddenLook(context),
    formatter: (name: string) => shortened(name, Math.floor((width - LEGEND_ITEM_CHROME) / LEGEND_CHAR_WIDTH)),
    data: [...names],
  };
}

/** Where the plot begins below the legend. */
export function legendTop(context: Pick<DrawingContext, 'width'>, names: readonly string[], extra: number): number {
  if (names.length < 2) return PLOT_TOP;
  const rows = legendRows(context, names);
  return (rows > LEGEND_SCROLL_ROWS ? 1 : rows) * LEGEND_ROW_HEIGHT + extra;
}
