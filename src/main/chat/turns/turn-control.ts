/*
 * Asks the engine whether a chat is busy and stops its turn, once or again and again until it
 * rests. `abort` also marks the shared chat state, so that a message on its way and a headless
 * turn learn of the stop. `abortUntilIdle` repeats abort, pause and status check, and gives up its
 * claim once a different turn has been sent in the chat.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { isBusyIn, statusRequest } from '../../engine/supervisor/busy-sessions.ts';
import type { ChatState } from '../chat-state.ts';
import { type EngineRequests, sessionPath } from '../engine-requests.ts';

/**
 * With 500 ms after each attempt, the pauses add up to 10 seconds before the stop is given up, and
 * the requests take their time on top.
 */
const STOP_ATTEMPTS = 20;
const STOP_CHECK_MS = 500;

/** Whether a chat's turn goes on, and how it is stopped. */
export interface TurnControl {
  sessionStatus(session: SessionRef): Promise<ChatResult<'idle' | 'busy'>>;
  abort(session: SessionRef): Promise<ChatResult<null>>;
  /** Stops until the engine rests, or until what there was to stop is gone. */
  abortUntilIdle(session: SessionRef, isStillOurs?: () => boolean): Promise<ChatResult<null>>;
}

export const stopRequest = (sessionID: string) =>
  ({ method: 'POST', path: `${sessionPath(sessionID)}/abort`, body: {} }) as const;

export function createTurnControl(requests: EngineRequests, state: ChatState): TurnControl {
  const sessionStatus: TurnControl['sessionStatus'] = async ({ sessionID, directory }) => {
    const reply = await requests.ask('to report session status', statusRequest(directory));
    return reply.ok ? success(isBusyIn(reply.value, sessionID) ? 'busy' : 'idle') : reply;
  };

  const abort: TurnControl['abort'] = async ({ sessionID, directory }) => {
    // Done before the engine is asked, so the message on its way is stopped even if the request
    // fails.
    state.outgoing.get(sessionID)?.stop.abort();
    if (state.headless.has(sessionID)) state.headlessStopped.add(sessionID);
    const stop = stopRequest(sessionID);
    const answered = await requests.send({ ...stop, query: { directory } });
    if (answered.ok) return success(null);
    // Rules have appeared in the chat's folder: the agent at work there is stopped all the same.
    if (answered.cause === 'folder-rules') await requests.send(stop);
    // A refusal even when the second stop was sent, since its outcome isn't looked at; `stopped`
    // ends at once on it.
    return refusal(answered.reason);
  };

  const stopped = async (session: SessionRef, isGone: () => boolean): Promise<ChatResult<null>> => {
    for (let attempt = 0; attempt < STOP_ATTEMPTS; attempt += 1) {
      // Asked before each abort, so that a turn sent during the last pause isn't stopped in place
      // of the old one.
      if (isGone()) return success(null);
      const sent = await abort(session);
      if (!sent.ok) return sent;
      await pause(STOP_CHECK_MS);
      const status = await sessionStatus(session);
      // A status that couldn't be read counts as not idle and leads to the next attempt.
      if (status.ok && status.value === 'idle') return success(null);
    }
    return refusal('The turn did not stop');
  };

  return {
    sessionStatus,
    abort,
    async abortUntilIdle(session, isStillOurs = () => true) {
      const { turnsSent, stopping } = state;
      const { sessionID } = session;
      // Remembered from the start: any other value later means that the turn to be stopped is no
      // longer the latest sent.
      const sent = turnsSent.get(sessionID);
      // A count, since waits for one chat can overlap: two make it 2, the first to end leaves 1,
      // and the last removes the entry.
      stopping.set(sessionID, (stopping.get(sessionID) ?? 0) + 1);
      try {
        return await stopped(session, () => turnsSent.get(sessionID) !== sent || !isStillOurs());
      } finally {
        const left = stopping.get(sessionID)! - 1;
        if (left === 0) stopping.delete(sessionID);
        else stopping.set(sessionID, left);
      }
    },
  };
}
