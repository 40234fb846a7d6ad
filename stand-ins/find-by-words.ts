const SHORTEST_STEM = 3;
/** The rest of a Russian word is mostly ending. */
const STEM_SHARE = 0.65;

/** Without prepositions and the like. */
const wordsOf = (text: string) => plainLetters(text).match(/\p{L}{3,}|\p{N}+/gu) ?? [];

/** Best first, whatever the endings of the words; with no words everything. */
export function findByWords<Item>(items: readonly Item[], query: string, textOf: (item: Item) => string): Item[] {
  const stems = wordsOf(query).map((word) =>
    word.slice(0, Math.max(SHORTEST_STEM, Math.ceil(word.length * STEM_SHARE))),
  );
  if (stems.length === 0) return [...items];
  return items
    .map((item) => {
      const words = wordsOf(textOf(item));
      return { item, found: stems.filter((stem) => words.some((word) => word.startsWith(stem))).length };
    })
    .filter(({ found }) => found > 0)
    .toSorted((a, b) => b.found - a.found)
    .map(({ item }) => item);
}

/** For comparing what people write: without regard to case, and "ё" as "е". */
export const plainLetters = (text: string) => text.normalize('NFC').toLowerCase().replaceAll('ё', 'е');
