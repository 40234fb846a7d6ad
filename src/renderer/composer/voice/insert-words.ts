import { editField, type FieldEdit } from '../../kit/edit-field.ts';
import { isAtComposer } from '../../kit/focus-composer.ts';
import { dictationTarget, type FieldSelection, placeRecognised } from './place-recognised.ts';

interface WordsToInsert {
  readonly words: string;
  /** The field as it was when the person began to speak. */
  readonly pressed: FieldSelection | null;
  readonly skills: readonly string[];
}

/** Puts spoken words into a field. Gives its new text. */
export function insertWords(area: HTMLTextAreaElement, { words, pressed, skills }: WordsToInsert): string {
  const { value, selectionStart, selectionEnd } = area;
  const target = dictationTarget(pressed, value);
  const edit = placeRecognised(target, words, skills);
  if (edit === null) return value;
  if (document.activeElement !== area && isAtComposer()) area.focus();
  if (document.activeElement === area) typeIn(area, edit);
  // Whoever went elsewhere is left there.
  else area.value = edit.text;
  if (target === pressed) area.setSelectionRange(edit.caret, edit.caret);
  // Whoever has written on goes on where they write.
  else area.setSelectionRange(selectionStart, selectionEnd);
  return edit.text;
}

function typeIn(area: HTMLTextAreaElement, edit: FieldEdit): void {
  const behind = edit.text.slice(edit.caret);
  const same = area.value.endsWith(behind) ? behind : behind.slice(1);
  const end = area.value.length - same.length;
  area.setSelectionRange(end, end);
  editField(area, edit);
}
