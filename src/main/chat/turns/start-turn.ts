import type { SessionRef } from '../../../shared/chat-session.ts';
import type { Refusal } from '../../../shared/result.ts';
import type { ChatNote } from './chat-note.ts';

/** A turn that nobody started in the window. */
export interface HeadlessTurn extends SessionRef {
  readonly modelID: string;
  readonly text: string;
  /** Looked up when it isn't given. */
  readonly workingDirectory?: string | null;
  /** What the chat shows in place of the text. */
  readonly note?: ChatNote;
  /** The chat shows nothing of the text. */
  readonly hidden?: boolean;
}

/** Why no turn was started; what can be tried again is told apart from what can't. */
export type HeadlessRefusal =
  | 'no-session-token'
  | 'engine-not-ready'
  | 'chat-busy'
  | 'unavailable'
  | 'no-chat'
  | 'refused'
  | 'engine-busy'
  | 'needs-consent';

/** The chat can take the same turn a little later. */
export const PASSING_REFUSALS: ReadonlySet<HeadlessRefusal> = new Set([
  'chat-busy',
  'engine-busy',
  'engine-not-ready',
  'unavailable',
]);

export type HeadlessResult = { readonly ok: true } | (Refusal & { readonly kind: HeadlessRefusal });

export type StartTurn = (turn: HeadlessTurn) => Promise<HeadlessResult>;
