import { searchKey } from './search-key.ts';

/** Dashes and large numbers are written in many ways. */
const plain = (text: string) =>
  searchKey(text)
    .replace(/\s*[-‐‑‒–—−]\s*/g, '-')
    .replace(/(?<=\d)\s(?=\d{3}(?!\d))/g, '')
    .replace(/\s+/g, ' ')
    .trim();

const wordsOf = (text: string) => text.match(/[\p{L}\d]+/gu) ?? [];

/** How well a name says what is wanted: 4 the same, 3 among other words, 2 within a word, 1 by all its words, 0 not at all. */
function nameFit(name: string, wanted: string): number {
  const [given, asked] = [plain(name), plain(wanted)];
  if (given === asked) return 4;
  if (asked === '') return 0;
  let best = 0;
  for (let at = given.indexOf(asked); at >= 0; at = given.indexOf(asked, at + 1)) {
    const end = at + asked.length;
    const edges = [given.slice(Math.max(0, at - 1), at + 1), given.slice(end - 1, end + 1)];
    // 1 isn't 10.
    if (edges.some((edge) => /^\d\d$/.test(edge))) continue;
    best = Math.max(best, edges.some((edge) => /^[\p{L}\d]{2}$/u.test(edge)) ? 2 : 3);
  }
  if (best > 0) return best;
  const [words, wantedWords] = [new Set(wordsOf(given)), wordsOf(asked)];
  return wantedWords.length > 0 && wantedWords.every((word) => words.has(word)) ? 1 : 0;
}

/** The option that people would take for what is wanted: the one whose name says it best, with the fewest other words. */
export function bestNamed<Option>(
  options: readonly Option[],
  nameOf: (option: Option) => string,
  wanted: string,
): Option | null {
  const fits = options
    .map((option) => ({ option, fit: nameFit(nameOf(option), wanted), length: nameOf(option).length }))
    .filter(({ fit }) => fit > 0)
    .toSorted((one, other) => other.fit - one.fit || one.length - other.length);
  return fits[0]?.option ?? null;
}
