interface Descendant {
  readonly id?: unknown;
  readonly parentID?: unknown;
}

/** What the agent began within a chat, and within that, whatever order the engine lists it in. */
export function descendantsOf(rows: readonly Descendant[], rootID: string): readonly string[] {
  const family = new Set([rootID]);
  let known: number;
  do {
    known = family.size;
    for (const { id, parentID } of rows) {
      if (typeof id === 'string' && typeof parentID === 'string' && family.has(parentID)) family.add(id);
    }
  } while (family.size > known);
  family.delete(rootID);
  return [...family];
}
