import type { FieldEdit } from '../../kit/edit-field.ts';
import { selectionAroundSkills } from '../../skills/skill-mentions.ts';

/** A text with what is selected in it. */
export interface FieldSelection {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

const OPENING_PUNCTUATION = /[([{«]$/;
const CLOSING_PUNCTUATION = /^[,.;:!?)\]}»…]/;

/** Where the words go: where they were asked for, or behind a text that has changed since. */
export function dictationTarget(pressed: FieldSelection | null, current: string): FieldSelection {
  return pressed?.text === current ? pressed : { text: current, start: current.length, end: current.length };
}

/** Puts the words in place of the selection. Null when there are none. */
export function placeRecognised(
  { text, start, end }: FieldSelection,
  recognised: string,
  knownSkills: readonly string[],
): FieldEdit | null {
  const words = recognised.trim();
  if (words === '') return null;
  const [from = 0, to = 0] = [start, end].map((at) => Math.min(Math.max(at, 0), text.length)).sort((a, b) => a - b);
  const selection = selectionAroundSkills(text, from, to, knownSkills);
  const before = text.slice(0, selection.start);
  const after = text.slice(selection.end);
  const leftSpace = before === '' || /\s$/.test(before) || OPENING_PUNCTUATION.test(before) ? '' : ' ';
  const rightSpace = after === '' || /^\s/.test(after) || CLOSING_PUNCTUATION.test(after) ? '' : ' ';
  const upToCaret = before + leftSpace + words;
  return { text: upToCaret + rightSpace + after, caret: upToCaret.length };
}

/** For a field in which nobody chooses a place. */
export function appendRecognised(existing: string, recognised: string): string {
  const words = recognised.trim();
  if (words === '') return existing;
  return existing.trim() === '' ? words : `${existing.trimEnd()} ${words}`;
}
