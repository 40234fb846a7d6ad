/*
 * Stores the side panel's chosen width as text under one key, and reads it back as a number or
 * null.
 */
import { readWidth } from '../../sidebar/view/read-width.ts';
import { readStored, writeStored } from '../../state/stored-text.ts';

const WIDTH_KEY = 'orvanta.side-panel.width';

export function rememberedSidePanelWidth(): number | null {
  return readWidth(Number(readStored(WIDTH_KEY)));
}

/** Null forgets it. */
export function rememberSidePanelWidth(width: number | null): void {
  writeStored(WIDTH_KEY, width === null ? null : String(width));
}
