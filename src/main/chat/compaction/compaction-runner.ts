/*
 * Builds the function that carries out one compaction from the request to the clean-up. It counts
 * a turn, asks the engine for a summary, and reads the loaded messages to learn whether one was
 * written, polling them if the request timed out. Any refusal leads to an attempt to remove the
 * failed messages before the result is returned. It keeps no state of its own about running
 * compactions, so keeping two of them apart is up to the caller.
 */
import { pathSegment } from '../../../contract/box-requests.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { CompactionRequest, EngineMessage, SessionRef } from '../../../shared/chat-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { ENGINE_PROVIDER_ID } from '../../engine/configuration/engine-models.ts';
import type { Logger } from '../../log/logger.ts';
import { type Clock, realClock } from '../../time/clock.ts';
import { type ChatState, countTurn } from '../chat-state.ts';
import { bodyOf, type EngineRequests, sessionPath } from '../engine-requests.ts';
import { compactionProgress, failedCompactionIds } from './last-compaction.ts';

const COMPACTION_WAIT_MS = 240_000;
/**
 * Starts after the request's own four minutes, so a compaction may take about nineteen minutes in
 * all.
 */
const COMPACTION_SETTLE_MS = 900_000;
const COMPACTION_POLL_MS = 1000;

const WITHOUT_SUMMARY = refusal('The compaction ended without a summary');

export interface CompactionRunnerDeps {
  readonly requests: EngineRequests;
  readonly state: Pick<ChatState, 'turnsSent'>;
  loadMessages(session: SessionRef): Promise<ChatResult<readonly EngineMessage[]>>;
  readonly logger: Logger;
  /**
   * Both the deadline and the pauses between polls go by this clock; the real one is used if none
   * is given.
   */
  readonly clock?: Clock;
}

/** Has a summary written, sees to its end and leaves nothing of one that failed. */
export function createCompactionRunner(
  deps: CompactionRunnerDeps,
): (request: CompactionRequest) => Promise<ChatResult<null>> {
  const { requests, state, loadMessages, logger, clock = realClock } = deps;

  const runCompaction = async (request: CompactionRequest): Promise<ChatResult<null>> => {
    const { sessionID, directory, modelID } = request;
    // Counted before the request is sent, and not taken back here if the compaction fails.
    countTurn(state, sessionID);
    const answered = await requests.send({
      method: 'POST',
      path: `${sessionPath(sessionID)}/summarize`,
      query: { directory },
      body: { providerID: ENGINE_PROVIDER_ID, modelID, auto: false },
      timeoutMs: COMPACTION_WAIT_MS,
    });
    // After a timeout the summary may still be on its way, so the messages decide; other causes
    // are final.
    if (!answered.ok) return answered.cause === 'timeout' ? compactionSettled(request) : refusal(answered.reason);
    const compacted = bodyOf('the compaction', answered.value);
    if (!compacted.ok) return compacted;
    const messages = await loadMessages(request);
    if (!messages.ok) return messages;
    // Even after a good answer, a summary that is missing, failed or unfinished gives a refusal.
    return compactionProgress(messages.value) === 'written' ? success(null) : WITHOUT_SUMMARY;
  };

  /** The engine writes on after the request has timed out. */
  const compactionSettled = async (session: SessionRef): Promise<ChatResult<null>> => {
    const end = clock.now() + COMPACTION_SETTLE_MS;
    while (clock.now() < end) {
      const messages = await loadMessages(session);
      // One failed load ends the waiting; it isn't tried again at the next poll.
      if (!messages.ok) return messages;
      const progress = compactionProgress(messages.value);
      if (progress !== 'writing') return progress === 'written' ? success(null) : WITHOUT_SUMMARY;
      // The pause begins after a load has finished, so slow loads don't overlap.
      await new Promise<void>((resolve) => clock.setTimeout(resolve, COMPACTION_POLL_MS));
    }
    return refusal('The compaction did not finish in time');
  };

  const removeFailedCompaction = async ({ sessionID, directory }: SessionRef) => {
    const stayed = (reason: string) =>
      logger.warn('chat: a failed compaction stayed in the conversation', { sessionID, reason });
    const messages = await loadMessages({ sessionID, directory });
    if (!messages.ok) return stayed(messages.reason);
    // The list is empty unless the latest summary carries an error, and then nothing is deleted.
    for (const id of failedCompactionIds(messages.value)) {
      const removed = await requests.ask('to remove a failed compaction', {
        method: 'DELETE',
        path: `${sessionPath(sessionID)}/message/${pathSegment(id)}`,
        query: { directory },
      });
      // The ids come in the order in which they have to go, so the later one isn't tried once an
      // earlier one has failed.
      if (!removed.ok) return stayed(removed.reason);
    }
  };

  return async (request) => {
    const outcome = await runCompaction(request);
    // Awaited, so the caller hears of the failure only after the clean-up; the result stays that
    // of the attempt.
    if (!outcome.ok) await removeFailedCompaction(request);
    return outcome;
  };
}
