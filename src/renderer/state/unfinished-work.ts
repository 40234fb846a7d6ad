const underWay = new Set<Promise<unknown>>();

/** The page isn't loaded anew before this has ended: its outcome would be told to nobody. */
export function finishFirst<Outcome>(work: Promise<Outcome>): Promise<Outcome> {
  underWay.add(work);
  const end = () => underWay.delete(work);
  work.then(end, end);
  return work;
}

/** Settles when all of it has ended and whoever waited for it has gone on, or after this time. */
export async function workFinished(limitMs: number): Promise<void> {
  const limit = AbortSignal.timeout(limitMs);
  const isOver = new Promise((resolve) => limit.addEventListener('abort', resolve));
  while (underWay.size > 0 && !limit.aborted) {
    await Promise.race([Promise.allSettled(underWay), isOver]);
    await new Promise((resolve) => setTimeout(resolve));
  }
}
