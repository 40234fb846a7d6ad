import { readWidth } from '../../sidebar/view/read-width.ts';

const WIDTH_KEY = 'orvanta.side-panel.width';

export function rememberedSidePanelWidth(): number | null {
  return readWidth(Number(localStorage.getItem(WIDTH_KEY)));
}

/** Null forgets it. */
export function rememberSidePanelWidth(width: number | null): void {
  try {
    if (width === null) localStorage.removeItem(WIDTH_KEY);
    else localStorage.setItem(WIDTH_KEY, String(width));
  } catch (error) {
    console.warn('Side panel width was not saved:', error);
  }
}
