import type { FieldEdit } from '../skills/skill-tokens.ts';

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

/** Puts a text in place of what is selected in the field that has the focus; false when the field refuses. */
export function typeOver(text: string): boolean {
  // The only way for a page to change a text without losing the field's undo history.
  return text === '' ? document.execCommand('delete') : document.execCommand('insertText', false, text);
}

/** A field scrolls to its caret for a person who types, and when it gets the focus, but not for the page. */
export function revealCaret(area: HTMLTextAreaElement): void {
  area.blur();
  area.focus();
}
