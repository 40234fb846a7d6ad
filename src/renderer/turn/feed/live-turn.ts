import type { TurnTrouble } from '../following/turn-trouble.ts';

/** What is known of a running answer besides the answer itself. */
export interface LiveTurn {
  /** The engine can't reach the model. */
  readonly trouble: TurnTrouble | null;
  /** The person is being asked, about a call or for an answer. */
  readonly decisionPending: boolean;
  readonly decisionCall: string | null;
}

export const NOTHING_LIVE: LiveTurn = { trouble: null, decisionPending: false, decisionCall: null };
