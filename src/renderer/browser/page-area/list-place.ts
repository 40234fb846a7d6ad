import type { ViewBox } from '../../../platform/messages/web-view.ts';

type Area = Pick<ViewBox, 'width' | 'height'>;

const GAP_PX = 2;
const HIGHEST_PX = 320;
/** Where the field leaves less room, the list lies over it. */
const LOWEST_PX = 120;
const NARROWEST_PX = 200;

/** What the person sees of a field; null: nothing. */
export function seenPart({ x, y, width, height }: ViewBox, area: Area): ViewBox | null {
  const [left, top] = [Math.max(x, 0), Math.max(y, 0)];
  const [right, bottom] = [Math.min(x + width, area.width), Math.min(y + height, area.height)];
  return right > left && bottom > top ? { x: left, y: top, width: right - left, height: bottom - top } : null;
}

/** The upper and the lower edge of a list lie at these distances from those of the area; the other one follows its length. */
export type ListPlace = { readonly left: number; readonly maxWidth: number; readonly maxHeight: number } & (
  | { readonly top: number; readonly bottom?: never }
  | { readonly bottom: number; readonly top?: never }
);

/** Beside its field, and never beyond the area: what a page says there could pass for the program's own words. */
export function listPlace(field: ViewBox, area: Area): ListPlace {
  const [above, below] = [field.y, area.height - field.y - field.height];
  const isBelow = below >= Math.min(HIGHEST_PX, above);
  const room = Math.max(LOWEST_PX, (isBelow ? below : above) - GAP_PX);
  const maxHeight = Math.min(HIGHEST_PX, room, area.height);
  const left = Math.max(0, Math.min(field.x, area.width - NARROWEST_PX));
  const edge = Math.min(area.height - (isBelow ? below : above) + GAP_PX, area.height - maxHeight);
  return { left, maxWidth: area.width - left, maxHeight, ...(isBelow ? { top: edge } : { bottom: edge }) };
}
