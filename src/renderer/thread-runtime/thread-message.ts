interface TextPart {
  readonly type: 'text';
  readonly text: string;
}

interface ReasoningPart {
  readonly type: 'reasoning';
  readonly text: string;
  readonly durationMs?: number;
}

export type MessagePart = TextPart | ReasoningPart;

/** What a person reads of a failure, and the raw detail for a report. */
export interface MessageFailure {
  readonly text: string;
  readonly detail: string;
}

export type MessageStatus =
  | { readonly type: 'running' }
  | { readonly type: 'complete'; readonly reason: 'stop' }
  | { readonly type: 'incomplete'; readonly reason: 'cancelled' }
  | { readonly type: 'incomplete'; readonly reason: 'error'; readonly error?: string | MessageFailure };

interface MessageMetadata {
  readonly custom: {
    /** Milliseconds since the epoch, as are all times here. */
    readonly sentAt?: number;
    readonly finishedAt?: number;
    readonly usedTokens?: number;
  };
}

export interface ThreadMessage {
  readonly id: string;
  readonly role: 'user' | 'assistant';
  readonly createdAt: number;
  readonly content: readonly MessagePart[];
  /** Assistant messages only; absent means complete. */
  readonly status?: MessageStatus;
  readonly metadata?: MessageMetadata;
}
