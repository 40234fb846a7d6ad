/** A new text for a field, and where its caret goes. */
export interface FieldEdit {
  readonly text: string;
  readonly caret: number;
}

/**
 * Makes an edit as typing would: it can be undone, and the caret stays in view.
 * What stands behind the caret or the selection must be the same after the edit.
 */
export function editField(area: HTMLTextAreaElement, { text }: FieldEdit): void {
  const { value, selectionEnd } = area;
  const end = text.length - (value.length - selectionEnd);
  let start = 0;
  while (start < Math.min(end, selectionEnd) && text[start] === value[start]) start += 1;
  area.setSelectionRange(start, selectionEnd);
  typeOver(text.slice(start, end));
  revealCaret(area);
}

const PLACEHOLDER = /\[[^[\]\r\n]+\]/;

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

const CARET_LANDING_FRAMES = 10;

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

/** Puts a text in place of what is selected in the field that has the focus; false when the field refuses. */
function typeOver(text: string): boolean {
  // The only way for a page to change a text without losing the field's undo history.
  return text === '' ? document.execCommand('delete') : document.execCommand('insertText', false, text);
}

/** A field scrolls to its caret for a person who types, and when it gets the focus, but not for the page. */
function revealCaret(area: HTMLTextAreaElement): void {
  area.blur();
  area.focus();
}
