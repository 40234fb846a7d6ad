import { messageOf } from '../../shared/message-of.ts';
import type { PermissionReply } from '../../shared/permission-reply.ts';
import type { Result } from '../../shared/result.ts';
import type { ToolDecisionList } from '../connectors/tool-decisions.ts';
import type { LiveStore } from '../live/live-store.ts';
import { bridge, refusalOf } from '../page-bridge.ts';
import { createObservable, type Observable } from '../state/observable.ts';
import type { PermissionRequest } from './permission-request.ts';
import type { QuestionRequest } from './question-request.ts';
import { endProgress } from './questions/kept-progress.ts';
import { LIBRARY_FILE_OTHER } from './refusals.ts';
import type { RequestFeed } from './request-feed.ts';
import { type ReplyTexts, type RoutingChat, replyTo } from './request-routing.ts';
import {
  type AgentSiteAnswer,
  answerAgentSite,
  answerOutbound,
  type OutboundAnswer,
  type Outcome,
} from './site-answers.ts';

export interface PersonAnswersDeps {
  readonly live: Pick<LiveStore, 'state' | 'subscribe' | 'updatePermissions' | 'updateQuestions'>;
  readonly feed: Pick<RequestFeed, 'reply' | 'replyQuestion' | 'catchUp' | 'outside' | 'agentSites'>;
  chatOf(rootID: string): RoutingChat | null;
  readonly toolDecisions: Pick<ToolDecisionList, 'decide'>;
  /** Puts what the person has written back where they write in that chat. */
  giveBack(rootID: string, text: string): void;
  tellFailure(title: string, reason: string): void;
}

export const REPLY_FAILED = 'Ответ не дошёл до ассистента';

type Response = PermissionReply['response'];

interface Answering {
  /** The requests whose answers are on their way. */
  readonly answering: readonly string[];
}

/** Brings what the person has decided to the agent. An answer that doesn't arrive can be given again. */
export interface PersonAnswers extends Observable<Answering> {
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

export function createPersonAnswers({ live, feed, ...deps }: PersonAnswersDeps): PersonAnswers {
  const state = createObservable<Answering>({ answering: [] });
  /** Questions whose answers have arrived, until they end. */
  const given = new Set<string>();
  let asked: readonly QuestionRequest[] = [];
  const rootOf = ({ sessionID }: PermissionRequest | QuestionRequest) => live.state.kinship.rootOf(sessionID);
  const chatOf = (request: PermissionRequest) => deps.chatOf(rootOf(request));

  const tellFailure = (reason: string) => deps.tellFailure(REPLY_FAILED, reason);
  const isWaiting = (id: string) =>
    [...live.state.live.permissions, ...live.state.live.questions].some((request) => request.id === id);

  async function settle(id: string, work: Promise<Outcome>): Promise<void> {
    const { answered, lost, trouble } = await work.catch(
      (error: unknown): Outcome => ({ answered: [], lost: { id, reason: messageOf(error) } }),
    );
    const isLeft = (request: { readonly id: string }) => !answered.includes(request.id);
    if (answered.length > 0) {
      live.updatePermissions((queue) => queue.filter(isLeft));
      live.updateQuestions((queue) => queue.filter(isLeft));
    }
    if (trouble !== undefined) tellFailure(trouble);
    if (!lost) return;
    // The engine may have given the request up, and then nothing is left to answer.
    await feed.catchUp();
    if (isWaiting(lost.id)) tellFailure(lost.reason);
  }

  /** One answer at a time for each request. */
  function answer(id: string, work: () => Promise<Outcome>): void {
    if (state.state.answering.includes(id)) return;
    state.set({ answering: [...state.state.answering, id] });
    void settle(id, work()).finally(() => {
      state.set({ answering: state.state.answering.filter((other) => other !== id) });
    });
  }

  function noteEndedQuestions(): void {
    const { questions } = live.state.live;
    const gone = asked.filter((request) => !questions.includes(request));
    const ended = gone.filter(({ id }) => !state.state.answering.includes(id));
    asked = [...questions, ...gone.filter((request) => !ended.includes(request))];
    for (const request of ended) {
      const text = endProgress(request.id);
      if (!given.delete(request.id) && text !== '') deps.giveBack(rootOf(request), text);
    }
  }

  const reply = async (request: PermissionRequest, response: Response, texts: ReplyTexts = {}) =>
    outcomeOf(request, await feed.reply(replyTo(request, chatOf(request), response, texts)));

  const sitePorts = {
    reply,
    allowSite: (allowed: { readonly sessionID: string; readonly site: string }) => bridge().browser.allowSite(allowed),
  };
  const context = () => ({ kinship: live.state.kinship, queue: live.state.live.permissions });

  return Object.assign(state, {
    permission(request: PermissionRequest, response: Response, approvedScript?: string, message?: string) {
      answer(request.id, async () => {
        // The same call asks once more for its file, maybe before this answer is known to have arrived.
        const takeBack = response === 'once' ? feed.outside.grant(request) : () => {};
        const outcome = await reply(request, response, { approvedScript, message });
        if (outcome.lost) takeBack();
        return outcome;
      });
    },
    connectorAlways(request: PermissionRequest) {
      answer(request.id, async () => {
        const { connectorId = null, tool = '' } = request.connectorAsk ?? {};
        const always = { tool, decision: 'allow' } as const;
        const kept = connectorId === null ? null : await deps.toolDecisions.decide(connectorId, always);
        return kept?.ok ? reply(request, 'once') : { answered: [], trouble: 'Не удалось сохранить разрешение' };
      });
    },
    stop(request: PermissionRequest) {
      answer(request.id, async () => {
        const directory = chatOf(request)?.directory ?? request.folder ?? '';
        const stopped = await bridge()
          .chat.abort({ sessionID: rootOf(request), directory })
          .catch(refusalOf);
        // The turn would go on after a refusal alone, and an engine that has stopped mostly waits for none.
        return stopped.ok && isWaiting(request.id) ? reply(request, 'reject') : outcomeOf(request, stopped);
      });
    },
    outbound(request: PermissionRequest, answered: OutboundAnswer) {
      answer(request.id, () => answerOutbound(request, answered, context(), sitePorts));
    },
    agentSite(request: PermissionRequest, answered: AgentSiteAnswer) {
      const ports = { ...sitePorts, allowAgentSite: bridge().browser.allowAgentSite };
      const withGrants = { ...context(), grants: feed.agentSites };
      answer(request.id, () => answerAgentSite(request, answered, withGrants, ports));
    },
    libraryFile(request: PermissionRequest, answered: 'read' | 'other') {
      answer(request.id, () =>
        answered === 'read' ? reply(request, 'once') : reply(request, 'reject', { message: LIBRARY_FILE_OTHER }),
      );
    },
    question(request: QuestionRequest, answers: readonly (readonly string[])[]) {
      answer(request.id, async () => {
        const sent = await feed.replyQuestion(request, answers);
        if (sent.ok) given.add(request.id);
        return outcomeOf(request, sent);
      });
    },
    follow() {
      const ends = [live.subscribe(noteEndedQuestions), state.subscribe(noteEndedQuestions)];
      return () => {
        for (const end of ends) end();
      };
    },
  });
}

function outcomeOf({ id }: { readonly id: string }, sent: Result<unknown>): Outcome {
  return sent.ok ? { answered: [id] } : { answered: [], lost: { id, reason: sent.reason } };
}
