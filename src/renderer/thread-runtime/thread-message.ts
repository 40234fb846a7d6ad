import type { Attachment } from './attachment.ts';

export interface TextPart {
  readonly type: 'text';
  readonly text: string;
  /** The same without the long pictures in it, for whoever reads it again with each word; absent where there are none. */
  readonly lifted?: { readonly markdown: string; readonly pictures: readonly string[] };
}

export interface ReasoningPart {
  readonly type: 'reasoning';
  readonly text: string;
  readonly durationMs?: number;
}

/** What is known of a tool call besides its outcome. */
export interface ToolCallArtifact {
  readonly title?: string;
  readonly metadata?: Readonly<Record<string, unknown>>;
  readonly durationMs?: number;
  /** It was stopped, which is no failure. */
  readonly interrupted?: true;
  /** The step of the answer that made the call; calls of one step were made together. */
  readonly step?: string;
  /** Pictures that the call gave back, as data addresses. */
  readonly images?: readonly string[];
}

export interface ToolCallPart {
  readonly type: 'tool-call';
  /** Unlike those of the message's other calls. */
  readonly toolCallId: string;
  readonly toolName: string;
  readonly args: Readonly<Record<string, unknown>>;
  /** Absent while the call has no outcome. */
  readonly result?: string;
  readonly isError?: true;
  readonly artifact?: ToolCallArtifact;
  /** Only on copies made for display. */
  readonly status?: { readonly type: 'running' };
}

export type MessagePart = TextPart | ReasoningPart | ToolCallPart;

/** The words of a message of the person's. */
export function userText(content: readonly MessagePart[]): string {
  return content
    .map((part) => (part.type === 'text' ? part.text : ''))
    .join('')
    .trim();
}

/** What a person reads of a failure, and the raw detail for a report. */
export interface MessageFailure {
  readonly text: string;
  readonly detail: string;
  /** A budget is used up: the answer counts as stopped, not as failed. */
  readonly limit?: true;
}

export type MessageStatus =
  | { readonly type: 'running' }
  | { readonly type: 'complete'; readonly reason: 'stop' }
  | { readonly type: 'incomplete'; readonly reason: 'cancelled' }
  | { readonly type: 'incomplete'; readonly reason: 'error'; readonly error?: string | MessageFailure };

/** Milliseconds since the epoch, as are all times here. */
export interface MessageCustom {
  readonly sentAt?: number;
  readonly finishedAt?: number;
  /** Of the person's messages: when they began to wait for the answer, if the engine has kept that. */
  readonly askedAt?: number;
  /** How much the conversation took of the model's window after this answer. */
  readonly usedTokens?: number;
  /** Skills that the person asked to be used, besides those that the text names. */
  readonly skills?: readonly string[];
  /** The kind of a note that the application wrote in the person's place. */
  readonly note?: string;
}

/** A message as it is handed to a thread, which adds what only a thread knows. */
export interface MessageRecord {
  /** Unlike those of the chat's other messages. */
  readonly id?: string;
  /** What the engine calls a message of the person's, once it was read from the history. */
  readonly engineId?: string;
  /** The id that it has had since it was typed, if the engine has kept that. */
  readonly typedId?: string;
  readonly role: 'user' | 'assistant';
  readonly content: readonly MessagePart[];
  /** Of the person's messages only. */
  readonly attachments?: readonly Attachment[];
  /** Of answers only; absent means complete. */
  readonly status?: MessageStatus;
  /** Its words stand in the message field again, and nowhere else; or it only told why. */
  readonly isTakenBack?: true;
  readonly metadata?: { readonly custom: MessageCustom };
}

export interface ThreadMessage extends MessageRecord {
  readonly id: string;
  readonly createdAt: number;
  /** Present where the person can choose between several. */
  readonly variants?: { readonly index: number; readonly count: number };
  /** Nobody but this thread knows the message: it was refused or stopped on its way. */
  readonly undelivered?: true;
}
