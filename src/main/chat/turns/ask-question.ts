import { setTimeout as pause } from 'node:timers/promises';
import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { EngineMessage, SessionRef } from '../../../shared/engine-session.ts';
import { isNote, typedIdIn } from '../../../shared/message-marks.ts';
import { refusal, success } from '../../../shared/result.ts';
import type { EngineRequest } from '../../engine/connection/engine-client.ts';
import { bodyOf, createMessageLoader, type EngineRequests } from '../engine-requests.ts';

/** An engine that has died is back sooner. */
const PATIENCE_MS = 15_000;
const RETRY_MS = 250;

/**
 * Hands the engine a question. One that the engine didn't answer may be there all the same: it died over it, and its next
 * start tells. Nobody waits for that once the signal is raised.
 */
export async function askQuestion(
  requests: EngineRequests,
  session: SessionRef,
  question: EngineRequest,
  stop?: AbortSignal,
): Promise<ChatResult<unknown>> {
  const sentAt = Date.now();
  const sent = await requests.send(question);
  if (sent.ok) return bodyOf('the prompt', sent.value);
  const wasAsked = sent.cause === 'fault' || sent.cause === 'timeout';
  return wasAsked && (await hasArrived(requests, session, { sentAt, typedId: typedIdOf(question) }, stop))
    ? success(null)
    : refusal(sent.reason);
}

interface AskedQuestion {
  readonly sentAt: number;
  /** Null for one that the application asks. */
  readonly typedId: string | null;
}

function typedIdOf({ body }: EngineRequest): string | null {
  const { parts } = asJsonObject(body);
  return Array.isArray(parts) ? typedIdIn(parts.filter(isJsonObject)) : null;
}

/** A task may have said something in the chat meanwhile. */
function isAsked({ info, parts }: EngineMessage, { sentAt, typedId }: AskedQuestion): boolean {
  if (info.role !== 'user' || !(Number(asJsonObject(info.time).created) >= sentAt)) return false;
  return (typedIdIn(parts) ?? (isNote(parts) ? null : typedId)) === typedId;
}

async function hasArrived(
  requests: EngineRequests,
  session: SessionRef,
  asked: AskedQuestion,
  stop?: AbortSignal,
): Promise<boolean> {
  const loadMessages = createMessageLoader(requests);
  for (const deadline = performance.now() + PATIENCE_MS; performance.now() < deadline; await pause(RETRY_MS)) {
    const history = await loadMessages(session);
    if (history.ok) return history.value.some((message) => isAsked(message, asked));
    if (stop?.aborted) break;
  }
  return false;
}
