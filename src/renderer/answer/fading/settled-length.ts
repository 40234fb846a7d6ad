interface Sample {
  readonly at: number;
  readonly length: number;
}

export const WORD_FADE_MS = 150;

/** How long a growing text was a moment ago: what has come since is fresh. `history` is kept between the calls. */
export function settledLength(history: Sample[], length: number, now: number): number {
  const last = history.at(-1);
  if (!last || length < last.length) history.splice(0, history.length, { at: now, length: 0 });
  if (history.at(-1)?.length !== length) history.push({ at: now, length });
  const cutoff = now - WORD_FADE_MS;
  while (history[1] && history[1].at <= cutoff) history.shift();
  const [oldest] = history;
  return oldest && oldest.at <= cutoff ? oldest.length : 0;
}
