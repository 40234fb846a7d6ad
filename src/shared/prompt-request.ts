import type { SessionRef } from './chat-session.ts';

export type PromptPart =
  | { readonly type: 'text'; readonly text: string }
  | { readonly type: 'file'; readonly mime: string; readonly filename: string; readonly url: string };

/** One message of the person on its way to the engine. */
export interface PromptRequest extends SessionRef {
  readonly modelID: string;
  readonly parts: readonly PromptPart[];
  readonly workingDirectory: string | null;
  /** A turn runs in another chat, so the engine must not be restarted for this one. */
  readonly busyElsewhere: boolean;
}
