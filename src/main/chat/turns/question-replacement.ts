import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { EarlierVariant } from '../../../shared/earlier-variant.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal, success } from '../../../shared/result.ts';
import { fileTrouble } from '../../data-folder/file-trouble.ts';
import type { EngineRequest } from '../../engine/connection/engine-client.ts';
import { isBusyIn, statusRequest } from '../../engine/supervisor/busy-sessions.ts';
import type { OpencodeSupervisor } from '../../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../../log/logger.ts';
import {
  bodyOf,
  createMessageLoader,
  type EngineRequests,
  listEngineSessions,
  requestsThrough,
  sessionPath,
} from '../engine-requests.ts';
import type { KnownChats } from '../sessions/known-chats.ts';
import { askQuestion } from './ask-question.ts';
import type { CutOffAnswers } from './cut-off-answers.ts';
import type { EarlierVariants } from './earlier-variants.ts';
import { stopRequest } from './turns-under-way.ts';

const TURN_IS_RUNNING = 409;
const UNKNOWN_TO_ENGINE = 404;
const TRY_LATER = 'Попробуйте ещё раз чуть позже.';
const PART_IS_HIDDEN = `Ассистент не может показать часть этой переписки. ${TRY_LATER}`;

interface QuestionReplacementDeps {
  readonly engine: Pick<OpencodeSupervisor, 'currentState'>;
  readonly requests: EngineRequests;
  readonly knownChats: Pick<KnownChats, 'isTemporary'>;
  readonly earlierVariants: Pick<EarlierVariants, 'keep'>;
  readonly cutOffAnswers: Pick<CutOffAnswers, 'explained'>;
  /** What was known of the chat's history counts no more. */
  onReplaced(sessionID: string): void;
  readonly logger: Logger;
}

interface Replacement extends SessionRef, Omit<EarlierVariant, 'messages'> {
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
  const { engine, requests, knownChats, earlierVariants, onReplaced, logger } = deps;
  const loadMessages = deps.cutOffAnswers.explained(createMessageLoader(requests));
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

  /** The engine is about to drop it. Null while the chat is being answered: there is more to come. */
  const keepReplaced = async (replacement: Replacement): Promise<ChatResult<null> | null> => {
    const { sessionID, directory, messageID, after, isAskedAnew } = replacement;
    if (knownChats.isTemporary(sessionID)) return success(null);
    const status = await requests.ask('to report session status', statusRequest(directory));
    if (!status.ok) return status;
    if (isBusyIn(status.value, sessionID)) return null;
    const history = await loadMessages(replacement);
    if (!history.ok) return history;
    const first = history.value.findIndex(({ info }) => info.id === messageID);
    // The engine will say so.
    if (first === -1) return success(null);
    const messages = history.value.slice(first);
    try {
      await earlierVariants.keep(sessionID, { after, isAskedAnew, messages }, history.value);
      return success(null);
    } catch (error) {
      logger.warn('chat: what was to be replaced could not be kept', { sessionID, reason: messageOf(error) });
      return refusal(`Прежний вариант не удалось сохранить. ${fileTrouble(error) ?? TRY_LATER}`);
    }
  };

  /** Null while the chat is being answered. */
  const replace = async (replacement: Replacement): Promise<ChatResult<unknown> | null> => {
    await showAllAgain();
    const kept = await keepReplaced(replacement);
    if (!kept?.ok) return kept;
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
