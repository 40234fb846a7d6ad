import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { refusal } from '../../../shared/result.ts';
import type { EngineRequest } from '../../engine/connection/engine-client.ts';
import type { OpencodeSupervisor } from '../../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../../log/logger.ts';
import { bodyOf, type EngineRequests, listEngineSessions, requestsThrough, sessionPath } from '../engine-requests.ts';
import { askQuestion } from './ask-question.ts';
import { stopRequest } from './turns-under-way.ts';

const TURN_IS_RUNNING = 409;
const UNKNOWN_TO_ENGINE = 404;
const PART_IS_HIDDEN = 'Ассистент не может показать часть этой переписки. Попробуйте ещё раз чуть позже.';

interface QuestionReplacementDeps {
  readonly engine: Pick<OpencodeSupervisor, 'currentState'>;
  readonly requests: EngineRequests;
  /** What was known of the chat's history counts no more. */
  onReplaced(sessionID: string): void;
  readonly logger: Logger;
}

interface Replacement extends SessionRef {
  /** The engine's message that goes, with all that followed it. */
  readonly messageID: string;
  readonly question: EngineRequest;
  /** Raised when the person stops it. */
  readonly stop?: AbortSignal;
}

export interface QuestionReplacement {
  /** Asks a question in the place of an earlier one, which stays where it is if the new one doesn't reach the engine. */
  replaceQuestion(replacement: Replacement): Promise<ChatResult<unknown>>;
  /** For everybody else: they find each chat whole. */
  readonly requests: EngineRequests;
}

/**
 * The engine hides what is to be replaced, and drops it for good with the next message, whatever that is. So nobody else
 * reaches the chats in between, and what a lost question or a kill has left hidden is shown again before anything else.
 */
export function createQuestionReplacement(deps: QuestionReplacementDeps): QuestionReplacement {
  const { engine, requests, onReplaced, logger } = deps;
  const inLane = createLanes();
  const alone = <Outcome>(task: () => Promise<Outcome>) => inLane('', task);
  /** The start of the engine since which no chat hides anything, as far as is known. */
  let wholeSince: number | null = null;
  /** Chats that the engine couldn't show whole again: nothing is read there or asked until it can. */
  let partlyHidden: readonly string[] = [];

  const showAgain = async ({ sessionID, directory }: SessionRef): Promise<boolean> => {
    const request = { method: 'POST', path: `${sessionPath(sessionID)}/unrevert`, body: {} } as const;
    const named = await requests.send({ ...request, query: { directory } });
    const answered = named.ok || named.cause !== 'folder-rules' ? named : await requests.send(request);
    const shown = answered.ok ? bodyOf('to show what was taken back', answered.value) : answered;
    if (shown.ok) return true;
    logger.warn('chat: messages that were taken back stay hidden', { sessionID, reason: shown.reason });
    // An engine that can't do it won't learn it.
    return answered.ok && answered.value.status === UNKNOWN_TO_ENGINE;
  };

  const showAllAgain = async () => {
    const { generation } = engine.currentState();
    if (wholeSince === generation) return;
    const sessions = await listEngineSessions(requests);
    if (!sessions.ok) return;
    const hiding = sessions.value.filter(hidesMessages).map(refOf);
    const shown = await Promise.all(hiding.map(showAgain));
    partlyHidden = hiding.flatMap(({ sessionID }, index) => (shown[index] ? [] : [sessionID]));
    if (partlyHidden.length === 0) wholeSince = generation;
  };

  /** Null while the chat is being answered. */
  const replace = async (replacement: Replacement): Promise<ChatResult<unknown> | null> => {
    await showAllAgain();
    const { sessionID, directory, messageID } = replacement;
    const path = `${sessionPath(sessionID)}/revert`;
    const taken = await requests.send({ method: 'POST', path, query: { directory }, body: { messageID } });
    if (taken.ok && taken.value.status === TURN_IS_RUNNING) return null;
    const hidden = taken.ok ? bodyOf('the revert', taken.value) : refusal(taken.reason);
    const asked = hidden.ok ? await askQuestion(requests, replacement, replacement.question, replacement.stop) : hidden;
    if (asked.ok) onReplaced(sessionID);
    else if (!(await showAgain(replacement))) wholeSince = null;
    return asked;
  };

  return {
    async replaceQuestion(replacement) {
      const replaced = await alone(() => replace(replacement));
      if (replaced) return replaced;
      const { sessionID, directory } = replacement;
      await requests.send({ ...stopRequest(sessionID), query: { directory } });
      return (await alone(() => replace(replacement))) ?? refusal(`Engine refused the revert (${TURN_IS_RUNNING})`);
    },
    requests: requestsThrough(async (request) => {
      await alone(showAllAgain);
      const { path } = request;
      const isHidden = partlyHidden.some(
        (id) => path.startsWith(`${sessionPath(id)}/`) && path !== stopRequest(id).path,
      );
      return isHidden ? { ok: false, reason: PART_IS_HIDDEN, cause: 'fault' } : requests.send(request);
    }),
  };
}

const hidesMessages = ({ revert }: JsonObject) => isJsonObject(revert);

const refOf = ({ id, directory }: JsonObject): SessionRef => ({
  sessionID: String(id),
  directory: typeof directory === 'string' ? directory : '',
});
