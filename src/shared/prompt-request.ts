import type { SessionRef } from './chat-session.ts';

export type PromptPart =
  | {
      readonly type: 'text';
      readonly text: string;
      /** Written by the application; the chat doesn't show it as the person's words. */
      readonly synthetic?: true;
      readonly metadata?: Readonly<Record<string, unknown>>;
    }
  | { readonly type: 'file'; readonly mime: string; readonly filename?: string; readonly url: string };

/** What the model is told of the workplace that the chat belongs to. */
export interface TurnPreset {
  readonly title: string;
  readonly sites: readonly string[];
  /** Names of its connectors that work for the person, and of those that don't. */
  readonly connected: readonly string[];
  readonly notConnected: readonly string[];
}

/** One message of the person on its way to the engine. */
export interface PromptRequest extends SessionRef {
  readonly modelID: string;
  readonly parts: readonly PromptPart[];
  /** Attached files that the server holds whole. */
  readonly fileIds?: readonly string[];
  readonly workingDirectory: string | null;
  /** A turn runs in another chat, so the engine must not be restarted for this one. */
  readonly busyElsewhere: boolean;
  /** How long the message has already waited for its files. */
  readonly filesWaitedMs?: number;
  readonly preset?: TurnPreset;
}
