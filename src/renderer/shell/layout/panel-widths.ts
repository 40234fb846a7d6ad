/** In pixels, as all widths here. */
export interface WidthBounds {
  readonly min: number;
  readonly max: number;
}

export const SIDEBAR_WIDTH = { min: 200, max: 400, initial: 256 };
/** `chatRoom` is always left to the rest of the window, `share` is that of the room beside the sidebar. */
const SIDE_PANEL_WIDTH = { min: 380, preferred: 480, chatRoom: 360, share: 0.5 };

export function clampWidth(width: number, { min, max }: WidthBounds): number {
  return Math.round(Math.min(Math.max(width, min), max));
}

export function sidebarWidth(remembered: number | null): number {
  return clampWidth(remembered ?? SIDEBAR_WIDTH.initial, SIDEBAR_WIDTH);
}

export function sidePanelBounds(windowWidth: number): WidthBounds {
  const { min, chatRoom } = SIDE_PANEL_WIDTH;
  return { min, max: Math.max(min, windowWidth - chatRoom) };
}

/** `sidebar` is its width, 0 while it is hidden. */
export function defaultSidePanelWidth(windowWidth: number, sidebar: number): number {
  const { preferred, share } = SIDE_PANEL_WIDTH;
  return clampWidth(Math.max(preferred, share * (windowWidth - sidebar)), sidePanelBounds(windowWidth));
}
