/*
 * Asks the engine to sum up a chat, waits until the summary is written or has failed, and removes
 * what a failed one left. A compaction marks its session as running, sends the request inside the
 * turn tracker's callback, falls back to polling the messages if the request times out, and ends
 * as idle or failed. Success is read from the loaded messages, not from the engine's answer alone.
 * The states are kept in memory per session, and each change is told through the callback in the
 * dependencies.
 */
import { pathSegment } from '../../../contract/box-requests.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import { COMPACTION_LIMIT_MARK } from '../../../shared/compaction-run.ts';
import type { CompactionRequest, CompactionState, EngineMessage, SessionRef } from '../../../shared/engine-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { ENGINE_PROVIDER_ID } from '../../engine/configuration/engine-models.ts';
import type { Logger } from '../../log/logger.ts';
import { type Clock, realClock } from '../../time/clock.ts';
import { bodyOf, type EngineRequests, type LoadMessages, refusalOf, sessionPath } from '../engine-requests.ts';
import type { TurnsUnderWay } from '../turns/turns-under-way.ts';

/**
 * Four minutes for the request itself; running past it isn't yet a failure but starts the polling.
 */
const COMPACTION_WAIT_MS = 240_000;
/**
 * Fifteen more minutes, counted from the moment the timeout is noticed and not from the start of
 * the request.
 */
const COMPACTION_SETTLE_MS = 900_000;
const COMPACTION_POLL_MS = 1000;

const WITHOUT_SUMMARY = refusal('The compaction ended without a summary');

/** Has the engine put a summary in place of what a conversation has come to. */
export interface Compaction {
  /** Done when the summary stands in the conversation, or when there will be none: one that failed leaves nothing. */
  compact(request: CompactionRequest): Promise<ChatResult<null>>;
  compaction(sessionID: string): CompactionState;
  clearCompactionFailure(sessionID: string): void;
  /** Leaves a mark in its place, so that the next turn doesn't take it up again. */
  settleCompactionTask(stopped: StoppedCompaction): Promise<ChatResult<null>>;
}

/** The engine's note that it was about to sum the conversation up when the turn was stopped. */
export interface StoppedCompaction extends SessionRef {
  readonly part: { readonly id: string; readonly messageID: string };
}

interface CompactionDeps {
  readonly requests: EngineRequests;
  readonly turns: Pick<TurnsUnderWay, 'duringCompaction'>;
  readonly loadMessages: LoadMessages;
  onChanged(sessionID: string): void;
  readonly logger: Logger;
  readonly clock?: Clock;
}

export function createCompaction(deps: CompactionDeps): Compaction {
  const { requests, turns, onChanged } = deps;
  // Holds only running and failed sessions; a missing entry means idle.
  const states = new Map<string, CompactionState>();

  // The map changes before the callback runs, so a listener that reads the state at once gets the
  // new one.
  const setCompaction = (sessionID: string, compaction: CompactionState) => {
    if (compaction === 'idle') states.delete(sessionID);
    else states.set(sessionID, compaction);
    onChanged(sessionID);
  };

  return {
    compaction: (sessionID) => states.get(sessionID) ?? 'idle',
    clearCompactionFailure(sessionID) {
      // A running state has to stay, because it is what keeps a second compaction of the same chat
      // out.
      if (states.get(sessionID) === 'failed') setCompaction(sessionID, 'idle');
    },

    async compact(request) {
      const { sessionID } = request;
      // No await stands between this check and the next line, so two calls can't both get past it.
      // The refused call leaves the state as it is.
      if (states.get(sessionID) === 'running') return refusal('A compaction of this chat is already running');
      setCompaction(sessionID, 'running');
      // Removing a failed summary happens inside the callback too, so the state stays running
      // until that is over.
      const compacted = turns.duringCompaction(sessionID, () => compactOrLeaveNothing(deps, request));
      // A rejection becomes a refusal here; otherwise the session would stay running and refuse
      // every later compaction.
      const outcome = await compacted.catch(refusalOf);
      setCompaction(sessionID, outcome.ok ? 'idle' : 'failed');
      return outcome;
    },

    async settleCompactionTask({ sessionID, directory, part: { id, messageID } }) {
      // Overwrites the part under its own id with an empty text part. As its type is then no
      // longer compaction, lastCompaction doesn't take it for a request any more.
      const settled = await requests.ask('to settle the compaction', {
        method: 'PATCH',
        path: `${sessionPath(sessionID)}/message/${pathSegment(messageID)}/part/${pathSegment(id)}`,
        query: { directory },
        body: {
          id,
          sessionID,
          messageID,
          type: 'text',
          text: '',
          synthetic: true,
          ignored: true,
          metadata: { [COMPACTION_LIMIT_MARK]: true },
        },
      });
      return settled.ok ? success(null) : settled;
    },
  };
}

async function compactOrLeaveNothing(deps: CompactionDeps, request: CompactionRequest): Promise<ChatResult<null>> {
  const outcome = await runCompaction(deps, request);
  // The caller gets the reason why the compaction failed; trouble while removing it is only
  // logged.
  if (!outcome.ok) await removeFailedCompaction(deps, request);
  return outcome;
}

async function runCompaction(deps: CompactionDeps, request: CompactionRequest): Promise<ChatResult<null>> {
  const { requests, loadMessages } = deps;
  const { sessionID, directory, modelID } = request;
  const answered = await requests.send({
    method: 'POST',
    path: `${sessionPath(sessionID)}/summarize`,
    query: { directory },
    body: { providerID: ENGINE_PROVIDER_ID, modelID, auto: false },
    timeoutMs: COMPACTION_WAIT_MS,
  });
  // Only a timeout leaves open whether the engine is still writing. Other causes end the attempt
  // with their own reason.
  if (!answered.ok) return answered.cause === 'timeout' ? compactionSettled(deps, request) : refusal(answered.reason);
  // A reply of any status counts as answered, so a 500 is turned into a refusal only here.
  const compacted = bodyOf('the compaction', answered.value);
  if (!compacted.ok) return compacted;
  const messages = await loadMessages(request);
  if (!messages.ok) return messages;
  // A good status doesn't prove that there is a summary. One that is still unfinished at this
  // point counts as missing too.
  return compactionProgress(messages.value) === 'written' ? success(null) : WITHOUT_SUMMARY;
}

/** The engine writes on after the request has timed out. */
async function compactionSettled(
  { loadMessages, clock = realClock }: CompactionDeps,
  session: SessionRef,
): Promise<ChatResult<null>> {
  const end = clock.now() + COMPACTION_SETTLE_MS;
  // With quick loads the checks fall at 0, 1000 and so on up to 899000 ms, about 900 in all. The
  // time is checked before a load, so one that has begun may end after the limit.
  while (clock.now() < end) {
    const messages = await loadMessages(session);
    if (!messages.ok) return messages;
    const progress = compactionProgress(messages.value);
    // Both written and none are final, so a summary with an error ends the wait at once.
    if (progress !== 'writing') return progress === 'written' ? success(null) : WITHOUT_SUMMARY;
    await new Promise<void>((resolve) => clock.setTimeout(resolve, COMPACTION_POLL_MS));
  }
  return refusal('The compaction did not finish in time');
}

async function removeFailedCompaction(
  { requests, loadMessages, logger }: CompactionDeps,
  { sessionID, directory }: SessionRef,
): Promise<void> {
  const stayed = (reason: string) =>
    logger.warn('chat: a failed compaction stayed in the conversation', { sessionID, reason });
  // Loaded afresh, since the attempt may have ended before it read any messages.
  const messages = await loadMessages({ sessionID, directory });
  if (!messages.ok) return stayed(messages.reason);
  const last = lastCompaction(messages.value);
  // Without an error on the summary nothing is removed, so a compaction that merely ran out of
  // time stays.
  if (!last?.summary?.info.error) return;
  // The summary goes before the request that it answers.
  for (const { info } of [last.summary, last.request]) {
    if (typeof info.id !== 'string') continue;
    const removed = await requests.ask('to remove a failed compaction', {
      method: 'DELETE',
      path: `${sessionPath(sessionID)}/message/${pathSegment(info.id)}`,
      query: { directory },
    });
    // Stopping here keeps the request in place when its summary couldn't be removed.
    if (!removed.ok) return stayed(removed.reason);
  }
}

/** How far the latest summary of the conversation has come; none also when it failed. */
function compactionProgress(messages: readonly EngineMessage[]): 'none' | 'writing' | 'written' {
  const last = lastCompaction(messages);
  if (!last || last.summary?.info.error) return 'none';
  // A request whose summary message doesn't exist yet also counts as writing.
  return last.summary?.info.finish ? 'written' : 'writing';
}

function lastCompaction(messages: readonly EngineMessage[]) {
  // Without a match the index is -1, which reads as undefined below and gives null.
  const place = messages.findLastIndex(
    ({ info, parts }) => info.role === 'user' && parts.some(({ type }) => type === 'compaction'),
  );
  const request = messages[place];
  if (!request) return null;
  // The search starts at the latest request, so an older summary isn't taken for its answer. With
  // request A, summary A and request B, place is 2 and no summary is found.
  const summary = messages.slice(place).find(({ info }) => info.role === 'assistant' && info.summary === true);
  return { request, summary };
}
