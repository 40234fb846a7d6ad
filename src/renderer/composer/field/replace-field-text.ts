import { revealCaret, typeOver } from './edit-field.ts';

const PLACEHOLDER = /\[[^[\]\r\n]+\]/;
const CARET_LANDING_FRAMES = 10;

/** Puts another text in place of the whole, as one step to undo, and selects its first [placeholder]. */
export function replaceFieldText(
  area: HTMLTextAreaElement | null,
  text: string,
  setText: (text: string) => void,
): void {
  if (area === null) {
    setText(text);
    return;
  }
  area.focus();
  area.select();
  if (area.disabled || !typeOver(text)) setText(text);
  const placeholder = PLACEHOLDER.exec(text);
  const start = placeholder?.index ?? text.length;
  selectWhenShown(area, text, start, start + (placeholder?.[0].length ?? 0));
}

/** A text that was set from outside stands in the field a moment later. */
function selectWhenShown(
  area: HTMLTextAreaElement,
  text: string,
  start: number,
  end: number,
  frames = CARET_LANDING_FRAMES,
): void {
  if (area.value === text) {
    area.setSelectionRange(start, start);
    revealCaret(area);
    area.setSelectionRange(start, end);
  } else if (frames > 0) {
    requestAnimationFrame(() => selectWhenShown(area, text, start, end, frames - 1));
  }
}
