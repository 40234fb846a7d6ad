import { mix } from '../chart-colors.ts';
import type { DrawingContext } from '../chart-context.ts';
import { PLOT_TOP } from './base-option.ts';
import { FONT_SIZE, shortened, textWidth } from './labels.ts';

const LEGEND_FONT_SIZE = 12;
/** An item's icon, with the gap between it and the name. */
const LEGEND_ICON_ROOM = 15;
const LEGEND_CHAR_WIDTH = 6.6;
export const LEGEND_ROW_HEIGHT = 24;
/** Between items, and between rows. */
const LEGEND_GAP = 14;
/** A longer legend is turned over like pages. */
const LEGEND_SCROLL_ROWS = 6;

/** Right of the last item. */
const LEGEND_MARGIN = 8;

const shortName = ({ width }: Pick<DrawingContext, 'width'>, name: string) =>
  shortened(name, Math.floor((width - LEGEND_MARGIN - LEGEND_ICON_ROOM) / LEGEND_CHAR_WIDTH));

/** As the charting library will break them: the legend's height is needed before it is drawn. */
function legendRows(context: Pick<DrawingContext, 'width'>, names: readonly string[]): number {
  let rows = 1;
  let filled = 0;
  for (const name of names) {
    const needed = LEGEND_ICON_ROOM + textWidth(shortName(context, name)) * (LEGEND_FONT_SIZE / FONT_SIZE);
    if (filled > 0 && filled + needed > context.width - LEGEND_MARGIN) {
      rows += 1;
      filled = 0;
    }
    filled += needed + LEGEND_GAP;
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
    width: width - LEGEND_MARGIN,
    icon: 'roundRect',
    itemWidth: 10,
    itemHeight: 10,
    itemGap: LEGEND_GAP,
    // Else icons are as much larger as their marks' borders are wide, and rows higher.
    itemStyle: { borderWidth: 0 },
    textStyle: { color: theme.text, fontSize: LEGEND_FONT_SIZE, lineHeight: LEGEND_ROW_HEIGHT - LEGEND_GAP },
    pageTextStyle: { color: theme.muted },
    pageIconColor: theme.muted,
    pageIconInactiveColor: theme.axis,
    ...hiddenLook(context),
    formatter: (name: string) => shortName(context, name),
    data: [...names],
  };
}

/** Where the plot begins below the legend. */
export function legendTop(context: Pick<DrawingContext, 'width'>, names: readonly string[], extra: number): number {
  if (names.length < 2) return PLOT_TOP;
  const rows = legendRows(context, names);
  return (rows > LEGEND_SCROLL_ROWS ? 1 : rows) * LEGEND_ROW_HEIGHT + extra;
}
