import { normalText } from '../seeing/clean-text.ts';

const STEM_CHARS = 5;
/** A word this long may also be the beginning of a stem. */
const WORD_CHARS = 4;

const wordsOf = (text: string) => normalText(text).match(/[a-zа-я\d]{2,}/g) ?? [];

/** What the words of a goal begin with, whatever their endings. */
export const stemsOf = (goal: string) => wordsOf(goal).map((word) => word.slice(0, STEM_CHARS));

/** How many of the stems a text has. */
export function wordScore(text: string, stems: readonly string[]): number {
  if (stems.length === 0) return 0;
  const words = wordsOf(text);
  return stems.filter((stem) =>
    words.some((word) => word.startsWith(stem) || (word.length >= WORD_CHARS && stem.startsWith(word))),
  ).length;
}
