import { BLENDER_RUN_PYTHON } from '../../contract/tool-names.ts';
import type { BrowserReadsSnapshot } from '../../shared/browser-thread.ts';
import type { PendingRequests } from '../../shared/chat-result.ts';
import { coalesced } from '../../shared/coalesced.ts';
import type { RelayedEvent } from '../../shared/engine-event.ts';
import { firstText } from '../../shared/first-text.ts';
import type { PermissionReply } from '../../shared/permission-reply.ts';
import type { Result } from '../../shared/result.ts';
import { engineEventHub, STREAM_RESUMED_EVENT } from '../engine/engine-event-hub.ts';
import { turnActivity } from '../engine/turn-activity.ts';
import { bridge, refusalOf } from '../page-bridge.ts';
import { type AgentRequest, type AskedRequests, isQuestion, type Kinship } from './asked-requests.ts';
import { browserUseOf } from './browser-use.ts';
import { type ConnectorKnowledge, NO_CONNECTORS } from './connector-verdict.ts';
import { AgentSiteGrants, FileGrants } from './permission-grants.ts';
import { readStoredMode } from './permission-mode.ts';
import {
  isConnectorCall,
  type PermissionRequest,
  parsePermissionRequest,
  repliedPermissionID,
} from './permission-request.ts';
import { answeredQuestionID, answersFor, parseQuestionRequest, type QuestionRequest } from './question-request.ts';
import { type RoutingChat, replyTo, routePermissionRequest } from './request-routing.ts';
import { readScriptText } from './script-text.ts';

/** After a failure, the first wait before what is pending is read again; each further one is twice as long. */
const RETRY_MS = 500;
const RETRY_MAX_MS = 30_000;
const READS_RETRY_MS = 1000;

export interface RequestFeedDeps {
  readonly asked: AskedRequests;
  readonly kinship: Kinship;
  /** Null for a chat that isn't known here. */
  chatOf(rootID: string): RoutingChat | null;
  /** Has the chats of this device read, unless they are known. */
  learnChats(): Promise<unknown>;
  /** What is known of the connectors, once it is new enough to judge a call of that tool by it. Never fails. */
  learnConnectors(tool: string | undefined): Promise<ConnectorKnowledge>;
}

/** Takes in what the agent asks: by rule it answers what it can, and the rest waits for the person. */
export interface RequestFeed {
  readonly files: FileGrants;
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

export function createRequestFeed({ asked, kinship, ...deps }: RequestFeedDeps): RequestFeed {
  const files = new FileGrants();
  const agentSites = new AgentSiteGrants();
  /** Null until an account is seated that knows. */
  let reads: BrowserReadsSnapshot | null = null;
  /** Raised when the engine goes, and all that it has asked with it. */
  let epoch = 0;
  let isFollowing = false;
  let failures = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;

  function take(request: AgentRequest): void {
    if (!asked.take(request)) return;
    if (!isQuestion(request)) void judge(request);
    else if (request.questions.length > 0) asked.move(request.id, 'waiting');
    // Nobody can answer what nobody can read.
    else void answerUnasked(request, () => replyQuestion(request, []));
  }

  async function judge(request: PermissionRequest): Promise<void> {
    await deps.learnChats();
    // Whoever has signed in anew while the agent worked may be seated only now.
    await learnReads();
    const { connectorCall } = request;
    const connectors =
      connectorCall || isConnectorCall(request) ? await deps.learnConnectors(connectorCall?.name) : NO_CONNECTORS;
    // It may have been told twice, or have ended.
    if (asked.stateOf(request.id) !== 'parked') return;
    const routing = routePermissionRequest(request, {
      ...{ kinship, agentSites, connectors, grants: files },
      chatOf: deps.chatOf,
      modeOf: readStoredMode,
      browserUse: (threadID) => browserUseOf(reads, kinship, threadID),
    });
    if (routing.action === 'reply') await answerUnasked(request, () => reply(routing.reply));
    if (routing.action !== 'prompt') return;
    const chat = deps.chatOf(kinship.rootOf(request.sessionID));
    if (await isScriptAgreedTo(request, chat)) {
      return answerUnasked(request, () => reply(replyTo(request, chat, 'once')));
    }
    if (asked.stateOf(request.id) !== 'parked') return;
    asked.move(request.id, 'waiting', routing.request);
    bridge()
      .chat.permissionShown(request.id)
      .catch(() => {});
  }

  async function answerUnasked({ id }: AgentRequest, send: () => Promise<Result<null>>): Promise<void> {
    // Judging takes a while: it may have been answered by now, or have ended.
    if (!asked.move(id, 'answering')) return;
    const sent = await send().catch(refusalOf);
    if (!sent.ok && asked.move(id, 'parked')) catchUpLater();
  }

  async function reply(given: PermissionReply): Promise<Result<null>> {
    const sent = await bridge().chat.replyPermission(given).catch(refusalOf);
    if (!sent.ok) return sent;
    asked.move(given.permissionID, 'answered');
    failures = 0;
    return sent;
  }

  async function replyQuestion(request: QuestionRequest, answers: readonly (readonly string[])[]) {
    const chat = deps.chatOf(kinship.rootOf(request.sessionID));
    const sent = await bridge()
      .chat.replyQuestion(answersFor(request, answers, chat))
      .catch(refusalOf);
    if (sent.ok) asked.move(request.id, 'answered');
    return sent;
  }

  function takeEvent(event: RelayedEvent): void {
    const { type, properties } = event;
    const request = parsePermissionRequest(event) ?? parseQuestionRequest(event);
    if (request) take(request);
    const answered = type === 'permission.replied' ? repliedPermissionID(properties) : answeredQuestionID(event);
    if (answered !== null) asked.move(answered, 'answered');
    if (type !== 'session.idle' && type !== 'session.deleted') return;
    const over = firstText(event.sessionID, properties.sessionID);
    if (over === null) return;
    // Of that very session, not of its subtasks.
    asked.end(({ sessionID }) => sessionID === over);
    endGrants(over);
  }

  function endGrants(sessionID: string): void {
    files.forget(sessionID);
    agentSites.forget(sessionID);
  }

  const readPending = coalesced(async (): Promise<boolean> => {
    const started = epoch;
    // What is asked in the meantime isn't listed.
    const before = new Set(asked.unanswered().map(({ request }) => request.id));
    const pending: PendingRequests = await bridge().chat.pendingPermissions().catch(refusalOf);
    if (!pending.ok) return false;
    if (started !== epoch) return true;
    const { value: events, unread = [] } = pending;
    const listed = new Set(events.map(({ properties }) => properties.id));
    const isUnread = (folder: string | null) => (folder === null ? unread.length > 0 : unread.includes(folder));
    const ended = new Set([...before].filter((id) => asked.stateOf(id) === null));
    asked.end(({ id, folder }) => before.has(id) && !listed.has(id) && !isUnread(folder));
    if (unread.length > 0) catchUpLater();
    else if (events.length === 0) failures = 0;
    for (const event of events) if (!ended.has(String(event.properties.id))) takeEvent(event);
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

  async function learnReads(): Promise<void> {
    // It fails until somebody is seated.
    if (!reads)
      await bridge()
        .browser.reads()
        .then(takeReads, () => {});
  }

  function engineGone(): void {
    epoch += 1;
    asked.clear();
    files.clear();
    agentSites.clear();
    failures = 0;
    stopRetry();
  }

  return {
    ...{ files, agentSites, reply, replyQuestion, catchUp },
    chatsChanged() {
      for (const { request, state } of asked.unanswered()) if (state === 'parked') take(request);
    },
    follow() {
      const { chat, browser } = bridge();
      const readsRetry = setInterval(() => {
        if (reads) clearInterval(readsRetry);
        else void learnReads();
      }, READS_RETRY_MS);
      const ends = [
        asked.follow(),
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
          clearInterval(readsRetry);
        },
      ];
      isFollowing = true;
      void learnReads();
      void catchUp();
      return () => {
        for (const end of ends) end();
      };
    },
  };
}

/** Blender was busy when the person agreed to this script: it hasn't run yet, and they aren't asked once more. */
async function isScriptAgreedTo(request: PermissionRequest, chat: RoutingChat | null): Promise<boolean> {
  const { kind, sessionID, folder, messageID, callID } = request;
  const directory = folder ?? chat?.directory;
  if (kind !== BLENDER_RUN_PYTHON || !directory || !messageID || !callID) return false;
  const script = await readScriptText({ sessionID, directory }, { messageID, callID });
  return (
    script !== null &&
    bridge()
      .chat.isScriptKept(script)
      .catch(() => false)
  );
}
