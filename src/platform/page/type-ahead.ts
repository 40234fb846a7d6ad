const TYPING_PAUSE_MS = 700;

/** Finds what a list is searched for by typing: the place of the next name that begins so, or undefined. */
export function createTypeAhead(names: readonly string[]) {
  const searched = names.map((name) => name.toLocaleLowerCase());
  let typed = '';
  let typedAt = 0;
  return ({ key, timeStamp }: KeyboardEvent, current: number): number | undefined => {
    typed = (timeStamp - typedAt < TYPING_PAUSE_MS ? typed : '') + key.toLocaleLowerCase();
    typedAt = timeStamp;
    // The first letter looks for another name, further ones may keep the one that was found.
    const start = Math.max(0, typed.length === 1 ? current + 1 : current);
    const order = searched.map((_, offset) => (start + offset) % searched.length);
    return order.find((index) => searched[index]!.startsWith(typed));
  };
}
