import { type ReactNode, useEffect, useState } from 'react';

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

/** A piece of text whose words fade in from `freshFrom` on; both offsets count from the start of the phrase. */
export function splitWords(text: string, offset: number, freshFrom: number): ReactNode {
  if (offset + text.length <= freshFrom) return text;
  const nodes: ReactNode[] = [];
  for (const { 0: piece, index } of text.matchAll(/\s+|\S+/g)) {
    const at = offset + index;
    if (at >= freshFrom && piece.trim())
      nodes.push(
        <span key={at} data-answer-word="">
          {piece}
        </span>,
      );
    else if (typeof nodes.at(-1) === 'string') nodes.push(`${nodes.pop()}${piece}`);
    else nodes.push(piece);
  }
  return nodes;
}

/** Stays true for a while after `on` has ended. */
export function useLingering(on: boolean, ms: number): boolean {
  const [lingers, setLingers] = useState(on);
  if (on && !lingers) setLingers(true);
  useEffect(() => {
    if (on || !lingers) return;
    const timer = setTimeout(() => setLingers(false), ms);
    return () => clearTimeout(timer);
  }, [on, lingers, ms]);
  return on || lingers;
}
