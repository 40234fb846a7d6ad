/*
 * Tidies a title that a person typed and has the engine store it for the chat's session.
 */
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/chat-session.ts';
import { cutText } from '../../../shared/cut-text.ts';
import { success } from '../../../shared/result.ts';
import { type EngineRequests, sessionPath } from '../engine-requests.ts';

const TITLE_MAX_LENGTH = 80;

export type SetTitle = (chat: SessionRef & { readonly title: string }) => Promise<ChatResult<null>>;

/** Gives chats the titles that people write; a blank one changes nothing. */
export const createChatTitles =
  (requests: EngineRequests): SetTitle =>
  async ({ sessionID, directory, title }) => {
    // Trimmed before the cut, so that blanks in front don't use up the length.
    const words = cutText(title.trim(), TITLE_MAX_LENGTH);
    // Counts as success without a request, so the old title stays.
    if (words === '') return success(null);
    const named = await requests.ask('to set the title', {
      method: 'PATCH',
      path: sessionPath(sessionID),
      query: { directory },
      body: { title: words },
    });
    return named.ok ? success(null) : named;
  };
