/**
 * Delivers items in the order in which they were given, though some are ready only later: what comes after one of those
 * waits for it. A failure costs its own item only.
 */
export function inEngineOrder<Item extends object>(
  deliver: (item: Item) => void,
  onFailure: (error: unknown) => void,
): (item: Item | Promise<Item>) => void {
  let last: Promise<void> | null = null;
  return (item) => {
    if (!last && !(item instanceof Promise)) return deliver(item);
    // Taken up at once: a failure must not stay without a handler until its turn comes.
    const outcome = Promise.resolve(item).then(
      (ready) => () => deliver(ready),
      (error: unknown) => () => onFailure(error),
    );
    const delivered: Promise<void> = (last ?? Promise.resolve())
      .then(async () => (await outcome)())
      .catch(onFailure)
      .finally(() => {
        if (last === delivered) last = null;
      });
    last = delivered;
  };
}
