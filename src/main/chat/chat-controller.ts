import { isAbsolute } from 'node:path';
import { pathSegment } from '../../contract/box-requests.ts';
import { orvantaMetadata } from '../../contract/chat-metadata.ts';
import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import type { ThreadMessagesView } from '../../contract/threads.ts';
import { BROWSER_SCREENSHOT, HUB_SERVER_ID, PRESENTATION_SLIDE_IMAGE } from '../../contract/tool-names.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import type { CatalogModel } from '../../shared/catalog-model.ts';
import type { ChatResult } from '../../shared/chat-result.ts';
import type { CreatedSession, EngineMessage, SessionRef, ThreadFork } from '../../shared/chat-session.ts';
import type { PublicEngineState } from '../../shared/engine-state.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { PromptRequest } from '../../shared/prompt-request.ts';
import { refusal, success } from '../../shared/result.ts';
import { readCatalogModels } from '../engine/configuration/catalog.ts';
import { ENGINE_PROVIDER_ID } from '../engine/configuration/engine-models.ts';
import { resolveDeepestAsync } from '../engine/paths/resolve-deepest.ts';
import type { GrantedFolders } from '../engine/permissions/granted-folders.ts';
import type { ProvisionedSkill } from '../engine/skills/provisioned-skills.ts';
import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import { isBusyIn, statusRequest } from '../engine/supervisor/session-status.ts';
import { createEngineRequests, ENGINE_NOT_RUNNING, refusalOf } from './engine-requests.ts';
import { newSandbox, removeSandbox } from './sandbox.ts';
import { type ChatDeletion, type ChatDeletionDeps, createChatDeletion } from './sessions/chat-deletion.ts';
import { systemPrompt } from './turns/system-prompt.ts';
import { checkTurn } from './turns/turn-checks.ts';
import { createWaitingForPerson, type WaitingForPerson } from './turns/waiting-for-person.ts';

const FOLDER_NOT_ABSOLUTE = 'Укажите папку полным путём — например, начиная с вашего домашнего каталога.';

export interface ChatControllerDeps extends ChatDeletionDeps {
  readonly engine: OpencodeSupervisor;
  /** Learns every working folder that the person gives to a chat. */
  readonly grantedFolders: GrantedFolders;
  readCatalog(): Promise<BoxReply>;
  /** The chats that the server holds, of all devices. */
  readonly boxThreads: { messages(threadId: string): Promise<ChatResult<ThreadMessagesView>> };
  /** Notes which chat and message of the server a new chat goes on from. */
  recordFork(sessionID: string, threadId: string, messageId: string): void;
  /** The engine may ask for permissions there from now on. */
  onTurnFolder(directory: string): void;
  /** A message is about to be sent: a good moment to look at the server. */
  onBoxSeen(): void;
}

/** The only door to the engine's conversations of one account. Its operations never fail: they refuse with a reason. */
export interface ChatController extends WaitingForPerson, ChatDeletion {
  engineState(): PublicEngineState;
  /** Starts the engine unless it runs, and tells what came of it. */
  ensureEngine(): Promise<PublicEngineState>;
  models(): Promise<ChatResult<readonly CatalogModel[]>>;
  /** What the person can pick in a message. */
  skills(): Promise<ChatResult<readonly ProvisionedSkill[]>>;
  createSession(workingDirectory: string | null, temporary?: boolean): Promise<ChatResult<CreatedSession>>;
  /** Goes on here from a chat that only the server holds. */
  forkThread(fork: ThreadFork): Promise<ChatResult<CreatedSession>>;
  remoteMessages(threadId: string): Promise<ChatResult<ThreadMessagesView>>;
  loadMessages(session: SessionRef): Promise<ChatResult<readonly EngineMessage[]>>;
  prompt(request: PromptRequest): Promise<ChatResult<null>>;
  sessionStatus(session: SessionRef): Promise<ChatResult<'idle' | 'busy'>>;
  abort(session: SessionRef): Promise<ChatResult<null>>;
}

export function createChatController(deps: ChatControllerDeps): ChatController {
  const { engine, chatsRoot, temporary, boxThreads, logger } = deps;
  const requests = createEngineRequests(deps);

  const engineState = () => {
    const { status, reason } = engine.currentState();
    return { status, reason };
  };

  const ensureEngine = async () => {
    await engine.ensureRunning().catch((error: unknown) => {
      logger.warn(`Engine could not be brought up for chat: ${messageOf(error)}`);
    });
    return engineState();
  };

  const createSession: ChatController['createSession'] = async (workingDirectory, isTemporary = false) => {
    if (workingDirectory !== null && !isAbsolute(workingDirectory)) return refusal(FOLDER_NOT_ABSOLUTE);
    await ensureEngine();
    try {
      const sandbox = newSandbox(chatsRoot);
      const created = await createIn(sandbox, workingDirectory, isTemporary);
      if (!created.ok) await removeSandbox(chatsRoot, sandbox);
      return created;
    } catch (error) {
      return refusalOf(error);
    }
  };

  const createIn = async (
    sandbox: string,
    workingDirectory: string | null,
    isTemporary: boolean,
  ): Promise<ChatResult<CreatedSession>> => {
    const reply = await requests.ask('to create a session', {
      method: 'POST',
      path: '/session',
      query: { directory: sandbox },
      body: { metadata: orvantaMetadata(workingDirectory, isTemporary) },
    });
    if (!reply.ok) return reply;
    const { id, directory, title }: JsonObject = isJsonObject(reply.value) ? reply.value : {};
    if (typeof id !== 'string' || id === '') return refusal('Engine created a session without an id');
    if (isTemporary) temporary.add(id);
    const resolvedWorkingDirectory = workingDirectory && (await resolveDeepestAsync(workingDirectory));
    deps.grantedFolders.add(resolvedWorkingDirectory);
    return success({
      id,
      // The engine's own spelling: its later listings use it too.
      directory: typeof directory === 'string' && directory !== '' ? directory : sandbox,
      workingDirectory,
      resolvedWorkingDirectory,
      title: typeof title === 'string' ? title : null,
    });
  };

  return {
    ...createWaitingForPerson(requests),
    ...createChatDeletion(deps),
    engineState,
    ensureEngine,
    models: () => readCatalogModels(deps.readCatalog),
    skills: async () => success(engine.provisionedSkills()),
    createSession,
    async forkThread({ workingDirectory, parentThreadId, forkedFromMessageId }) {
      const created = await createSession(workingDirectory);
      if (created.ok) deps.recordFork(created.value.id, parentThreadId, forkedFromMessageId);
      return created;
    },
    remoteMessages: (threadId) => boxThreads.messages(threadId),

    async loadMessages(session) {
      const reply = await requests.ask('to load messages', {
        method: 'GET',
        path: `${sessionPath(session)}/message`,
        query: { directory: session.directory },
      });
      if (!reply.ok) return reply;
      return success(Array.isArray(reply.value) ? (reply.value as EngineMessage[]) : []);
    },

    async prompt(request) {
      // A message is never refused only because the last one ended badly.
      const { status } = await ensureEngine();
      const { directory, modelID, parts, workingDirectory } = request;
      deps.onTurnFolder(directory);
      deps.onBoxSeen();
      if (status !== 'ready') return refusal(ENGINE_NOT_RUNNING);
      const checked = await checkTurn(engine, request, logger).catch(refusalOf);
      if (!checked.ok) return checked;
      const seesImages = engine.seesImages(modelID);
      const reply = await requests.ask('the prompt', {
        method: 'POST',
        path: `${sessionPath(request)}/prompt_async`,
        query: { directory },
        body: {
          model: { providerID: ENGINE_PROVIDER_ID, modelID },
          system: systemPrompt(workingDirectory),
          parts,
          tools: {
            [BROWSER_SCREENSHOT]: seesImages,
            [`${HUB_SERVER_ID}_${PRESENTATION_SLIDE_IMAGE}`]: seesImages,
          },
        },
      });
      return reply.ok ? success(null) : reply;
    },

    async sessionStatus({ sessionID, directory }) {
      const reply = await requests.ask('to report session status', statusRequest(directory));
      return reply.ok ? success(isBusyIn(reply.value, sessionID) ? 'busy' : 'idle') : reply;
    },

    async abort(session) {
      const reply = await requests.send({
        method: 'POST',
        path: `${sessionPath(session)}/abort`,
        query: { directory: session.directory },
        body: {},
      });
      return reply.ok ? success(null) : reply;
    },
  };
}

const sessionPath = ({ sessionID }: SessionRef) => `/session/${pathSegment(sessionID)}`;
