export interface RecentMap<Key, Value> {
  /** Reading an entry counts as using it. */
  get(key: Key): Value | undefined;
  set(key: Key, value: Value): void;
  delete(key: Key): void;
}

/** Forgets what wasn't used for longest, so that a program that stays open for weeks doesn't grow. */
export function createRecentMap<Key, Value>(limit = 200): RecentMap<Key, Value> {
  const entries = new Map<Key, Value>();
  const map: RecentMap<Key, Value> = {
    get(key) {
      const value = entries.get(key);
      if (value !== undefined) map.set(key, value);
      return value;
    },
    set(key, value) {
      entries.delete(key);
      entries.set(key, value);
      for (const oldest of entries.keys()) {
        if (entries.size <= limit) return;
        entries.delete(oldest);
      }
    },
    delete: (key) => void entries.delete(key),
  };
  return map;
}
