import type { BrowserReadsSnapshot } from '../../shared/browser-thread.ts';
import type { PendingRequests } from '../../shared/chat-result.ts';
import { coalesced } from '../../shared/coalesced.ts';
import type { RelayedEvent } from '../../shared/engine-event.ts';
import type { PermissionReply } from '../../shared/permission-reply.ts';
import type { Result } from '../../shared/result.ts';
import type { LiveStore } from '../live/live-store.ts';
import { bridge, refusalOf } from '../page-bridge.ts';
import { engineEventHub, STREAM_RESUMED_EVENT } from '../turn/following/engine-event-hub.ts';
import { turnActivity } from '../turn/following/turn-activity.ts';
import { browserUseOf } from './browser-use.ts';
import type { ConnectorKnowledge } from './connector-verdict.ts';
import { AgentSiteGrants, OutsideGrants } from './permission-grants.ts';
import { PermissionIntake, type RoutingPorts } from './permission-intake.ts';
import { readStoredMode } from './permission-mode.ts';
import {
  isConnectorCall,
  type PermissionRequest,
  parsePermissionRequest,
  repliedPermissionID,
} from './permission-request.ts';
import { answeredQuestionID, answersFor, parseQuestionRequest, type QuestionRequest } from './question-request.ts';
import { queuePermission } from './request-queue.ts';
import { type RoutingChat, routePermissionRequest, unreadScript } from './request-routing.ts';
import { readScriptText } from './script-text.ts';

/** After a failure, the first wait before what is pending is read again; each further one is twice as long. */
const RETRY_MS = 500;
const RETRY_MAX_MS = 30_000;

export interface RequestFeedDeps {
  readonly live: Pick<LiveStore, 'state' | 'dispatch' | 'updatePermissions' | 'updateQuestions'>;
  /** Null for a chat that isn't known here. */
  chatOf(rootID: string): RoutingChat | null;
  /** Has the chats of this device read, unless they are known. */
  learnChats(): Promise<unknown>;
  connectors(): ConnectorKnowledge;
  /** Has what is known of the connectors read again, unless that was done just now. Never fails. */
  learnConnectors(): Promise<void>;
}

/** Takes in what the agent asks: by rule it answers what it can, and the rest waits for the person. */
export interface RequestFeed {
  readonly outside: OutsideGrants;
  readonly agentSites: AgentSiteGrants;
  /** Sends an answer of the person's. */
  reply(reply: PermissionReply): Promise<Result<null>>;
  replyQuestion(request: QuestionRequest, answers: readonly (readonly string[])[]): Promise<Result<null>>;
  /** Reads what the agent still waits for: what is missing here joins, and the rest leaves. False when it couldn't be read. */
  catchUp(): Promise<boolean>;
  /** Chats may be known by now whose requests could not be judged before. */
  chatsChanged(): void;
  /** Listens until the returned function is called. */
  follow(): () => void;
}

export function createRequestFeed({ live, ...deps }: RequestFeedDeps): RequestFeed {
  const { kinship } = live.state;
  const intake = new PermissionIntake();
  const outside = new OutsideGrants();
  const agentSites = new AgentSiteGrants();
  const answeredQuestions = new Set<string>();
  let reads: BrowserReadsSnapshot | null = null;
  /** Raised when the engine goes, and all that it has asked with it. */
  let epoch = 0;
  let isFollowing = false;
  let failures = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;

  const ports: RoutingPorts = {
    queue: (request) => live.updatePermissions((queue) => queuePermission(queue, request)),
    shown: (permissionID) =>
      void bridge()
        .chat.permissionShown(permissionID)
        .catch(() => {}),
    reply: async (given) => (await reply(given)).ok,
    async scriptOf(given, script) {
      const approvedScript = await readScriptText(given, script);
      return approvedScript === null ? unreadScript(given) : { ...given, approvedScript };
    },
  };
  const route = (request: PermissionRequest) =>
    routePermissionRequest(request, {
      ...{ kinship, agentSites, grants: outside },
      chatOf: deps.chatOf,
      modeOf: readStoredMode,
      browserUse: (threadID) => browserUseOf(reads, kinship, threadID),
      connectors: deps.connectors(),
    });

  async function take(request: PermissionRequest): Promise<void> {
    const asked = epoch;
    await deps.learnChats();
    if (isConnectorCall(request)) await deps.learnConnectors();
    if (asked !== epoch || live.state.live.permissions.some(({ id }) => id === request.id)) return;
    if (!(await intake.take(request, route, ports))) catchUpLater();
  }

  async function reply(given: PermissionReply): Promise<Result<null>> {
    const sent = await bridge().chat.replyPermission(given).catch(refusalOf);
    if (!sent.ok) return sent;
    intake.replied(given.permissionID);
    failures = 0;
    return sent;
  }

  async function replyQuestion(request: QuestionRequest, answers: readonly (readonly string[])[]) {
    const chat = deps.chatOf(kinship.rootOf(request.sessionID));
    const sent = await bridge()
      .chat.replyQuestion(answersFor(request, answers, chat))
      .catch(refusalOf);
    if (sent.ok) answeredQuestions.add(request.id);
    return sent;
  }

  /** Nobody can answer what nobody can read. */
  async function answerUnreadable(request: QuestionRequest): Promise<void> {
    if (request.questions.length > 0 || answeredQuestions.has(request.id)) return;
    if (!(await replyQuestion(request, [])).ok) catchUpLater();
  }

  function takeEvent(event: RelayedEvent): void {
    const permission = parsePermissionRequest(event);
    if (permission) void take(permission);
    const question = parseQuestionRequest(event);
    if (question) void answerUnreadable(question);
    const answered = answeredQuestionID(event);
    if (answered !== null) answeredQuestions.add(answered);
    const replied = event.type === 'permission.replied' ? repliedPermissionID(event.properties) : null;
    if (replied !== null) intake.replied(replied);
    if (event.type === 'session.idle' && event.sessionID !== null) endGrants(event.sessionID);
  }

  function endGrants(sessionID: string): void {
    outside.forget(sessionID);
    agentSites.forget(sessionID);
  }

  const readPending = coalesced(async (): Promise<boolean> => {
    const [asked, mark, before] = [epoch, intake.mark(), live.state.live];
    const pending: PendingRequests = await bridge().chat.pendingPermissions().catch(refusalOf);
    if (!pending.ok) return false;
    if (asked !== epoch) return true;
    const { value: events, unread = [] } = pending;
    const waiting = new Set(events.map(({ properties }) => properties.id));
    const isGone = ({ id }: { readonly id: string }, folder: string | null) =>
      !waiting.has(id) && !(folder === null ? unread.length > 0 : unread.includes(folder));
    // What was asked in the meantime isn't listed.
    const left = before.permissions.filter((request) => isGone(request, request.folder));
    if (left.length > 0) live.updatePermissions((queue) => queue.filter((request) => !left.includes(request)));
    const leftQuestions = before.questions.filter((request) => isGone(request, request.directory));
    if (leftQuestions.length > 0) {
      live.updateQuestions((queue) => queue.filter((request) => !leftQuestions.includes(request)));
    }
    intake.forgetAbsent((request) => !isGone(request, request.folder), mark);
    if (unread.length > 0) catchUpLater();
    else if (events.length === 0) failures = 0;
    for (const event of events) {
      // It may have been answered while the list was read.
      if (answeredQuestions.has(parseQuestionRequest(event)?.id ?? '')) continue;
      takeEvent(event);
      // Of what the engine's stream tells, the store hears by itself.
      live.dispatch({ type: 'event', event, at: Date.now() });
    }
    return true;
  });

  async function catchUp(): Promise<boolean> {
    const isRead = await readPending();
    if (!isRead) catchUpLater();
    return isRead;
  }

  function catchUpLater(): void {
    // Several answers that are lost at once are one failure. Nobody can answer after the sign-out.
    if (retry !== undefined || !isFollowing) return;
    const wait = Math.min(RETRY_MS * 2 ** failures, RETRY_MAX_MS);
    failures += 1;
    retry = setTimeout(() => {
      retry = undefined;
      void catchUp();
    }, wait);
  }

  function stopRetry(): void {
    clearTimeout(retry);
    retry = undefined;
  }

  const takeReads = (snapshot: BrowserReadsSnapshot) => {
    if (!reads || snapshot.revision >= reads.revision) reads = snapshot;
  };

  function engineGone(): void {
    epoch += 1;
    intake.reset();
    outside.clear();
    agentSites.clear();
    answeredQuestions.clear();
    failures = 0;
    stopRetry();
  }

  return {
    ...{ outside, agentSites, reply, replyQuestion, catchUp },
    chatsChanged() {
      for (const request of intake.parked()) void take(request);
    },
    follow() {
      const { chat, browser } = bridge();
      const ends = [
        engineEventHub().subscribe((event) => {
          takeEvent(event);
          if (event === STREAM_RESUMED_EVENT) void catchUp();
        }),
        chat.onEngineStateChanged(({ status }) => {
          if (status === 'ready') void catchUp();
          else engineGone();
        }),
        // Also told of a turn whose end was missed.
        turnActivity().onEnd(endGrants),
        browser.onReadsChanged(takeReads),
        () => {
          isFollowing = false;
          stopRetry();
        },
      ];
      isFollowing = true;
      browser.reads().then(takeReads, () => {});
      void catchUp();
      return () => {
        for (const end of ends) end();
      };
    },
  };
}
