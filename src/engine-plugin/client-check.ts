import { setTimeout as pause } from 'node:timers/promises';
import { asJsonObject } from '../contract/json-object.ts';
import { firstText } from '../shared/first-text.ts';
import { type EngineClient, readConversation, SESSION_CHECK_MS } from './engine-conversations.ts';
import type { EngineEvent } from './engine-interface.ts';

/** Said on the engine's output, which the application reads. */
export const CLIENT_MISFIT = "Orvanta's tools can't ask this engine about its chats: none of them will work";

/** Well formed, and of no engine. */
const NOBODYS_CONVERSATION = 'ses_000000000000orvanta';
/** The engine may be busy, or not ready for questions yet. */
const ATTEMPTS = 3;
const RETRY_MS = 2000;

interface ClientCheck {
  noteEvent(event: EngineEvent): void;
}

/**
 * Finds out whether the engine's client understands our questions before a tool needs it: at once by a conversation that the
 * engine can't have, then by the first one that it begins.
 */
export function checkClient(client: EngineClient, complain: () => void, retryMs = RETRY_MS): ClientCheck {
  let hasComplained = false;
  let hasBegun = false;
  const check = async (sessionID: string, expected: 'absent' | 'found') => {
    for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
      if (attempt > 0) await pause(retryMs, undefined, { ref: false });
      const answer = await readConversation(client, sessionID, AbortSignal.timeout(SESSION_CHECK_MS)).catch(() => null);
      if (answer && (answer.ok ? 'found' : answer.reason) === expected) return;
    }
    if (!hasComplained) complain();
    hasComplained = true;
  };
  void check(NOBODYS_CONVERSATION, 'absent');
  return {
    noteEvent({ type, properties }) {
      const sessionID = firstText(properties.sessionID, asJsonObject(properties.info).id);
      if (hasBegun || type !== 'session.created' || sessionID === null) return;
      hasBegun = true;
      void check(sessionID, 'found');
    },
  };
}
