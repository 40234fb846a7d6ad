import type { EngineMessage, SessionRef } from '../../../shared/chat-session.ts';
import type { OutgoingSend } from '../following/outgoing-send.ts';

/** An answer that was under way when its chat was opened. */
export interface TurnToResume {
  readonly session: SessionRef;
  /** What the history has of it so far. */
  readonly entries: readonly EngineMessage[];
  /** The message itself is still on its way, sent from this window. */
  readonly outgoing?: OutgoingSend;
}
