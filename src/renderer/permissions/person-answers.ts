/*
 * Carries the person's decisions on permission requests and questions to the engine, and settles
 * what becomes of the request afterwards. A decision goes through `answer`, which moves the
 * request to 'answering' and starts the work only if that move succeeds. The work ends in an
 * `Outcome`: `lost` names the requests whose answers didn't arrive, and `trouble` is a failure to
 * tell about without a lost answer. `settle` turns this into states, messages and text given back.
 * `follow` runs beside it, for questions that end while nobody is answering them.
 */
import { messageOf } from '../../shared/message-of.ts';
import { FILE_CHANGED } from '../../shared/permission-labels.ts';
import type { PermissionReply, ToldFile } from '../../shared/permission-reply.ts';
import type { Result } from '../../shared/result.ts';
import { type ToolDecisionList, toolKey } from '../connectors/tool-decisions.ts';
import { bridge, refusalOf } from '../page-bridge.ts';
import { LIBRARY_FILE_OTHER } from '../wording/agent-refusals.ts';
import { type AgentRequest, type AskedRequests, asksPermission, type Kinship } from './asked-requests.ts';
import { isAboutPath, isConnectorCall, type PermissionRequest } from './permission-request.ts';
import type { QuestionRequest } from './question-request.ts';
import { endProgress } from './questions/kept-progress.ts';
import type { RequestFeed } from './request-feed.ts';
import { type ReplyTexts, type RoutingChat, replyTo } from './request-routing.ts';
import {
  type AgentSiteAnswer,
  answerAgentSite,
  answerOutbound,
  type OutboundAnswer,
  type Outcome,
  release,
} from './site-answers.ts';

export interface PersonAnswersDeps {
  readonly asked: AskedRequests;
  readonly kinship: Kinship;
  readonly feed: Pick<RequestFeed, 'reply' | 'replyQuestion' | 'catchUp' | 'files' | 'agentSites'>;
  /**
   * After null, `stop` falls back on the request's own folder.
   */
  chatOf(rootID: string): RoutingChat | null;
  readonly toolDecisions: Pick<ToolDecisionList, 'decide' | 'state'>;
  /** Puts what the person has written back where they write in that chat. */
  giveBack(rootID: string, text: string): void;
  tellFailure(title: string, reason: string): void;
}

export const REPLY_FAILED = 'Ответ не дошёл до ассистента';
const CHANGED_TEXT = 'Пока вопрос ждал, файл изменился. Посмотрите ещё раз, что вы разрешаете.';

type Response = PermissionReply['response'];

/** Brings what the person has decided to the agent. An answer that doesn't arrive can be given again. */
export interface PersonAnswers {
  permission(request: PermissionRequest, response: Response, approvedScript?: string, refusal?: string): void;
  /** The connector's tool may be used unasked from now on. */
  connectorAlways(request: PermissionRequest): void;
  /** The whole turn ends. */
  stop(request: PermissionRequest): void;
  outbound(request: PermissionRequest, answer: OutboundAnswer): void;
  agentSite(request: PermissionRequest, answer: AgentSiteAnswer): void;
  libraryFile(request: PermissionRequest, answer: 'read' | 'other'): void;
  question(request: QuestionRequest, answers: readonly (readonly string[])[]): void;
  /** Gives back what was written for questions that end unanswered, until the returned function is called. */
  follow(): () => void;
}

export function createPersonAnswers({ asked, kinship, feed, ...deps }: PersonAnswersDeps): PersonAnswers {
  // Chats are known by their root session, while a request may come from a subtask's session.
  const rootOf = ({ sessionID }: AgentRequest) => kinship.rootOf(sessionID);
  const chatOf = (request: PermissionRequest) => deps.chatOf(rootOf(request));
  const begin = ({ id }: AgentRequest) => asked.move(id, 'answering');
  // A request that `asked` no longer knows counts as ended too, hence the null.
  const hasEnded = ({ id }: AgentRequest) => ['answered', null].includes(asked.stateOf(id));

  const tellFailure = (reason: string) => deps.tellFailure(REPLY_FAILED, reason);

  function answer(request: AgentRequest, work: () => Promise<Outcome>): void {
    // `work` is a function, so that nothing is sent when `begin` refuses the move.
    if (begin(request)) void settle(request, work());
  }

  async function settle(request: AgentRequest, work: Promise<Outcome>): Promise<void> {
    const { id } = request;
    // A rejection becomes a lost answer of this request, so an error thrown on the way is settled
    // like a refused reply.
    const { lost, trouble } = await work.catch(
      (error: unknown): Outcome => ({ lost: [{ id, reason: messageOf(error) }] }),
    );
    if (trouble !== undefined) tellFailure(trouble);
    if (lost.some(({ reason }) => reason === FILE_CHANGED)) {
      tellFailure(CHANGED_TEXT);
      // Read anew, it is judged and asked about by what is there now.
      asked.move(id, 'parked');
      return void (await feed.catchUp());
    }
    // The engine may have given a request up, and then nothing is left to answer.
    if (lost.length > 0) await feed.catchUp();
    // The filter does the moving: each lost answer's request is put back to 'waiting', and those
    // that can't go back drop out. Only the first of the rest is told about, so two failures with
    // one cause give one message. The catch-up has to come first, or requests that have ended
    // meanwhile would be reported as well.
    const [left] = lost.filter((answer) => asked.move(answer.id, 'waiting'));
    if (left) tellFailure(left.reason);
    // Needed when the request itself isn't among the lost ones: if `connectorAlways` can't keep
    // its decision, `lost` is empty and the filter above moves nothing.
    asked.move(id, 'waiting');
    // `follow` passes over a request that ends while it is 'answering', so its text is given back
    // here.
    if (hasEnded(request)) giveBack(request);
  }

  /** Of an answer that has arrived nothing is left to give. */
  function giveBack(request: AgentRequest): void {
    // Reading the text also removes it from the store, so it is given back once even if `settle`
    // and `follow` both come here.
    const text = endProgress(request.id);
    if (text !== '') deps.giveBack(rootOf(request), text);
  }

  const reply = async (request: PermissionRequest, response: Response, texts: ReplyTexts = {}) =>
    outcomeOf(request, await feed.reply(replyTo(request, chatOf(request), response, texts)));

  // What the site answers and `release` get, so that they can claim and answer further requests by
  // the same means as here.
  const sitePorts = {
    ...{ begin, reply },
    // `bridge()` is called when a site is allowed, not when this object is built.
    allowSite: (allowed: { readonly sessionID: string; readonly site: string }) => bridge().browser.allowSite(allowed),
  };
  // Reads the state anew at each call. The request being answered has left 'waiting' by then and
  // isn't listed.
  const waiting = () =>
    asked.state.shown.filter(asksPermission).flatMap(({ request, state }) => (state === 'waiting' ? [request] : []));
  const context = { kinship, waiting };

  async function keepAlways(connectorId: string, tool: string): Promise<boolean> {
    const kept = await deps.toolDecisions.decide(connectorId, { tool, decision: 'allow' });
    // Of a decision whose answer was lost the list tells whether it holds.
    return kept.ok || deps.toolDecisions.state.decisions?.get(toolKey(connectorId, tool)) === 'allow';
  }

  return {
    permission(request: PermissionRequest, response: Response, approvedScript?: string, message?: string) {
      answer(request, async () => {
        // The call asks once more for its file, maybe before this answer is known to have arrived.
        const takeBack = response === 'once' ? feed.files.grant(request) : () => {};
        // Only 'once' tells which file was meant; a refusal has no file to check.
        const file = response === 'once' ? toldFile(request) : null;
        const outcome = await reply(request, response, { approvedScript, message, file });
        // The grant was made ahead of the reply, and must not stay when the reply is lost.
        if (outcome.lost.length > 0) takeBack();
        return outcome;
      });
    },
    connectorAlways(request: PermissionRequest) {
      answer(request, async () => {
        const { connectorId = null, tool = '' } = request.connectorAsk ?? {};
        // The decision is kept before anything is sent. If that fails, the request stays
        // unanswered and can be decided again.
        if (connectorId === null || !(await keepAlways(connectorId, tool))) {
          return { lost: [], trouble: 'Не удалось сохранить разрешение' };
        }
        // 'once' is enough here, since the lasting permission lives in the tool decisions.
        const first = await reply(request, 'once');
        const isCovered = (other: PermissionRequest) =>
          isConnectorCall(other) && other.connectorAsk?.connectorId === connectorId && other.connectorAsk.tool === tool;
        // Other waiting calls of the same tool on the same connector are let go too, but only
        // after the first reply has arrived.
        return first.lost.length > 0 ? first : release(first, waiting().filter(isCovered), sitePorts);
      });
    },
    stop(request: PermissionRequest) {
      answer(request, async () => {
        const directory = chatOf(request)?.directory ?? request.folder ?? '';
        const stopped = await bridge()
          .chat.abort({ sessionID: rootOf(request), directory })
          .catch(refusalOf);
        // The turn would go on after a refusal alone, and an engine that has stopped mostly waits for none.
        return stopped.ok && !hasEnded(request) ? reply(request, 'reject') : outcomeOf(request, stopped);
      });
    },
    outbound(request: PermissionRequest, answered: OutboundAnswer) {
      answer(request, () => answerOutbound(request, answered, context, sitePorts));
    },
    agentSite(request: PermissionRequest, answered: AgentSiteAnswer) {
      const ports = { ...sitePorts, allowAgentSite: bridge().browser.allowAgentSite };
      const withGrants = { ...context, grants: feed.agentSites };
      answer(request, () => answerAgentSite(request, answered, withGrants, ports));
    },
    libraryFile(request: PermissionRequest, answered: 'read' | 'other') {
      // 'other' is a refusal whose message tells the agent why.
      answer(request, () =>
        answered === 'read' ? reply(request, 'once') : reply(request, 'reject', { message: LIBRARY_FILE_OTHER }),
      );
    },
    question(request: QuestionRequest, answers: readonly (readonly string[])[]) {
      answer(request, async () => {
        const sent = await feed.replyQuestion(request, answers);
        // Dropped before `settle` looks, so that answers which have arrived don't land in the
        // message field as well. After a failure they stay for another try.
        if (sent.ok) endProgress(request.id);
        return outcomeOf(request, sent);
      });
    },
    follow() {
      let before = asked.state.shown;
      return asked.subscribe(() => {
        // An ended request may be gone from `shown`, so it is looked for in the list from before
        // the change.
        const ended = before.filter(({ request, state }) => state === 'waiting' && hasEnded(request));
        before = asked.state.shown;
        for (const { request } of ended) giveBack(request);
      });
    },
  };
}

/**
 * Null unless the request is about a path and both its given and its resolved path are known.
 */
function toldFile(request: PermissionRequest): ToldFile | null {
  const { path, folder, resolvedPath, deed } = request;
  if (!isAboutPath(request) || path === null || resolvedPath === null) return null;
  return { path, folder, resolvedPath, isNew: deed === 'create' };
}

function outcomeOf({ id }: { readonly id: string }, sent: Result<unknown>): Outcome {
  return { lost: sent.ok ? [] : [{ id, reason: sent.reason }] };
}
