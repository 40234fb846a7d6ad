import { searchKey } from '../../../shared/search-key.ts';

/** Finds titles that hold every word of the query, in any order; none for a query without words. */
export function titleMatcher(query: string): (title: string) => boolean {
  const words = searchKey(query).split(/\s+/).filter(Boolean);
  if (words.length === 0) return () => false;
  return (title) => {
    const key = searchKey(title);
    return words.every((word) => key.includes(word));
  };
}

export function firstMatches<Item>(items: Iterable<Item>, matches: (item: Item) => boolean, limit: number): Item[] {
  const found: Item[] = [];
  for (const item of items) {
    if (found.length >= limit) break;
    if (matches(item)) found.push(item);
  }
  return found;
}

/** What of a text the server takes, which refuses half characters. */
export function serverQuery(text: string, max: number): string {
  return text
    .slice(0, max)
    .replace(/[\uD800-\uDBFF]$/, '')
    .trim();
}

/** Those that are known already, then the others that the server has found. */
export function mergeTitleMatches<Row extends { readonly id: string }>(
  loaded: readonly Row[],
  served: readonly Row[],
): readonly Row[] {
  const known = new Set(loaded.map(({ id }) => id));
  return [...loaded, ...served.filter(({ id }) => !known.has(id))];
}
