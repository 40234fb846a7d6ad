import { createRecentMap } from '../../state/recent-map.ts';

interface Signal {
  readonly signal: string;
  readonly at: number;
}

/** They outlive the view: a turn that is drawn anew has been silent for as long as before. */
const lastSignals = createRecentMap<string, Signal>();

/** When a turn gave its last sign of life; a signal is a text that changes with each. */
export function lastSignalAt(turn: string, signal: string): number {
  const known = lastSignals.get(turn);
  if (known?.signal === signal) return known.at;
  const at = Date.now();
  lastSignals.set(turn, { signal, at });
  return at;
}
