import type { Entry, ModelName, UserMessage } from '../conversations/conversation.ts';
import type { SessionStatus } from '../server/event-feed.ts';

/** The work on one conversation, from its first question until nothing waits any more. */
export interface Turn {
  readonly sessionID: string;
  /** Raised when the person stops it: everything that waits or runs for the turn ends at once. */
  readonly signal: AbortSignal;
  report(status: SessionStatus): void;
}

export interface Question extends Entry<UserMessage> {
  readonly model: ModelName;
  /** The default agent without a name. */
  readonly agent?: string | undefined;
  /** What the application tells the model with this question. */
  readonly system?: string | undefined;
  /** Tools that are switched on or off, in place of what the question before said. */
  readonly tools?: Readonly<Record<string, boolean>> | undefined;
}
