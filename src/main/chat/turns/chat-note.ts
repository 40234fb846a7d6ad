import type { SessionRef } from '../../../shared/engine-session.ts';
import { NOTE_KIND_MARK, NOTE_LABEL_MARK } from '../../../shared/message-marks.ts';
import type { PromptPart } from '../../../shared/prompt-request.ts';
import { type EngineRequests, sessionPath } from '../engine-requests.ts';

const NOTE_TIMEOUT_MS = 15_000;

/** What the application says in a chat; the kind tells the window how to show it. */
export interface ChatNote {
  readonly kind: string;
  /** Shown in place of the text. */
  readonly label?: string;
}

export function notePromptPart(text: string, { kind, label }: ChatNote): PromptPart {
  const metadata = { [NOTE_KIND_MARK]: kind, ...(label !== undefined && { [NOTE_LABEL_MARK]: label }) };
  return { type: 'text', text, synthetic: true, metadata };
}

/** Puts a text into a chat that the model isn't asked to answer. Tells whether the engine took it. */
export async function postChatNote(
  requests: EngineRequests,
  { sessionID, directory, text, kind }: SessionRef & { readonly text: string; readonly kind: string },
): Promise<boolean> {
  const posted = await requests.ask('the note', {
    method: 'POST',
    path: `${sessionPath(sessionID)}/message`,
    query: { directory },
    body: { noReply: true, parts: [notePromptPart(text, { kind })] },
    timeoutMs: NOTE_TIMEOUT_MS,
  });
  return posted.ok;
}
