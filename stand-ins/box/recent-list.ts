const MOST_BYTES = 64 * 1024 * 1024;

/** The latest of many requests, oldest first: so many, of very large ones fewer, and always the last. */
export interface RecentList<Item> {
  all(): readonly Item[];
  add(item: Item, bytes: number): void;
}

export function createRecentList<Item>(most: number): RecentList<Item> {
  const held: { item: Item; bytes: number }[] = [];
  let heldBytes = 0;
  return {
    all: () => held.map(({ item }) => item),
    add(item, bytes) {
      held.push({ item, bytes });
      heldBytes += bytes;
      while (held.length > most || (heldBytes > MOST_BYTES && held.length > 1)) heldBytes -= held.shift()?.bytes ?? 0;
    },
  };
}
