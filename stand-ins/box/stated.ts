/** The members that a change names; an absent one and one without a value mean the same. */
export function stated<Changes extends object>(changes: Changes) {
  const entries = Object.entries(changes).filter(([, value]) => value !== undefined);
  return Object.fromEntries(entries) as { [Key in keyof Changes]?: Exclude<Changes[Key], undefined> };
}
