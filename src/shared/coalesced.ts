/**
 * At most one run is under way and at most one waits: whoever asks gets a run that began after asking, and shares it with
 * everybody who asks before it begins.
 */
export function coalesced<Result>(run: () => Promise<Result>): () => Promise<Result> {
  let current: Promise<Result> | null = null;
  let next: Promise<Result> | null = null;
  const begin = () => {
    next = null;
    current = run().finally(() => {
      current = null;
    });
    return current;
  };
  return () => {
    // For a moment the one run is over and the next hasn't begun.
    if (!next && !current) return begin();
    next ??= Promise.resolve(current).then(begin, begin);
    return next;
  };
}
