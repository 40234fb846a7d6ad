const WORD = '\\p{Script=Cyrillic}{2,}(?:-\\p{Script=Cyrillic}+)*';
/** Words with all that stands between them, unless they are marked as text already. */
const WORDS = new RegExp(
  `(\\\\(?:text|mbox|operatorname|tag)[a-z]*\\*?\\s*\\{[^{}]*\\})|(?:(?<=\\d)\\s+)?${WORD}(?:[.,]?\\s+(?:(?:\\p{Script=Cyrillic}|\\d+)\\s+)*${WORD})*(?:\\s+(?=[\\p{L}\\d]))?`,
  'gu',
);

/** A formula whose words keep their blanks and their look: between signs, each letter would be a quantity of its own. */
export const withWordsAsText = (tex: string) =>
  tex.replace(WORDS, (words, marked?: string) => (marked ? words : `\\text{${words}}`));
