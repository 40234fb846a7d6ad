/*
 * Chooses the next step of a scripted work from the number of results in the turn, so it keeps no
 * state of its own: with 2 results it plays moves[2], and past the last move it says the closing
 * text.
 */
import { type Piece, say } from './piece.ts';
import type { Turn } from './read-turn.ts';

/** One call of a longer work. */
export interface Move {
  readonly says?: string;
  readonly takesMs?: number;
  readonly tool: string;
  readonly args: object;
}

export interface Work {
  readonly moves: readonly Move[];
  readonly end: string;
}

/** One call after another, however each of them ends. */
export function* workThrough({ offeredTools, results }: Turn, { moves, end }: Work): Iterable<Piece> {
  const move = moves[results.length];
  if (!move) return yield* say(end);
  if (!offeredTools.has(move.tool)) return yield* say(noSuchTool([move.tool]));
  if (move.says) yield* say(move.says);
  // 0 or a missing value adds no silence before the call.
  if (move.takesMs) yield { silentMs: move.takesMs };
  yield { call: { tool: move.tool, args: JSON.stringify(move.args) } };
}

export const noSuchTool = (names: readonly string[]) =>
  `В этом чате нет ${names.length > 1 ? 'инструментов' : 'инструмента'} ${names.map((name) => `\`${name}\``).join(', ')}.`;
