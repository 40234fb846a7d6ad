/** The same entries without this one, or with it where they hadn't it. */
export function toggled<Entry>(entries: Iterable<Entry>, entry: Entry): ReadonlySet<Entry> {
  const next = new Set(entries);
  if (!next.delete(entry)) next.add(entry);
  return next;
}
