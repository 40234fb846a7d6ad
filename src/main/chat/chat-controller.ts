import { realpath } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { pathSegment } from '../../contract/box-requests.ts';
import { orvantaMetadata } from '../../contract/chat-metadata.ts';
import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import type { ThreadMessagesView } from '../../contract/threads.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import type { CatalogModel } from '../../shared/catalog-model.ts';
import type { ChatResult } from '../../shared/chat-result.ts';
import type { CreatedSession, EngineMessage, SessionRef, ThreadFork } from '../../shared/chat-session.ts';
import type { PublicEngineState } from '../../shared/engine-state.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { PromptRequest } from '../../shared/prompt-request.ts';
import { refusal, success } from '../../shared/result.ts';
import { readCatalogModels } from '../engine/configuration/catalog.ts';
import type { EngineReply, EngineRequest } from '../engine/connection/engine-client.ts';
import { EngineNotReady, type OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import { type ChatDeletion, type ChatDeletionDeps, createChatDeletion } from './chat-deletion.ts';
import { newSandbox, removeSandbox } from './sandbox.ts';
import { systemPrompt } from './system-prompt.ts';

const ENGINE_PROVIDER_ID = 'orvanta';
const ENGINE_NOT_RUNNING = 'Ассистент сейчас не запущен. Попробуйте ещё раз чуть позже.';
const FOLDER_NOT_ABSOLUTE = 'Укажите папку полным путём — например, начиная с вашего домашнего каталога.';

export interface ChatControllerDeps extends ChatDeletionDeps {
  readonly engine: OpencodeSupervisor;
  readCatalog(): Promise<BoxReply>;
  /** The chats that the server holds, of all devices. */
  readonly boxThreads: { messages(threadId: string): Promise<ChatResult<ThreadMessagesView>> };
  /** Notes which chat and message of the server a new chat goes on from. */
  recordFork(sessionID: string, threadId: string, messageId: string): void;
  /** A message is about to be sent: a good moment to look at the server. */
  onBoxSeen(): void;
}

/** The only door to the engine's conversations of one account. */
export class ChatController {
  readonly #deps: ChatControllerDeps;
  readonly deleteSession: ChatDeletion['deleteSession'];
  readonly finishDeletions: ChatDeletion['finishDeletions'];

  constructor(deps: ChatControllerDeps) {
    this.#deps = deps;
    const { deleteSession, finishDeletions } = createChatDeletion(deps);
    this.deleteSession = deleteSession;
    this.finishDeletions = finishDeletions;
  }

  engineState(): PublicEngineState {
    const { status, reason } = this.#deps.engine.currentState();
    return { status, reason };
  }

  async ensureEngine(): Promise<PublicEngineState> {
    await this.#deps.engine.ensureRunning().catch((error: unknown) => {
      this.#deps.logger.warn(`Engine could not be brought up for chat: ${messageOf(error)}`);
    });
    return this.engineState();
  }

  models(): Promise<ChatResult<readonly CatalogModel[]>> {
    return readCatalogModels(() => this.#deps.readCatalog());
  }

  async createSession(workingDirectory: string | null, temporary = false): Promise<ChatResult<CreatedSession>> {
    if (workingDirectory !== null && !isAbsolute(workingDirectory)) return refusal(FOLDER_NOT_ABSOLUTE);
    await this.ensureEngine();
    const { chatsRoot } = this.#deps;
    const sandbox = newSandbox(chatsRoot);
    const created = await this.#createIn(sandbox, workingDirectory, temporary);
    if (!created.ok) await removeSandbox(chatsRoot, sandbox);
    return created;
  }

  /** Goes on here from a chat that only the server holds. */
  async forkThread(fork: ThreadFork): Promise<ChatResult<CreatedSession>> {
    const created = await this.createSession(fork.workingDirectory);
    if (created.ok) this.#deps.recordFork(created.value.id, fork.parentThreadId, fork.forkedFromMessageId);
    return created;
  }

  remoteMessages(threadId: string): Promise<ChatResult<ThreadMessagesView>> {
    return this.#deps.boxThreads.messages(threadId);
  }

  async loadMessages(session: SessionRef): Promise<ChatResult<readonly EngineMessage[]>> {
    const reply = await this.#request('to load messages', {
      method: 'GET',
      path: `${sessionPath(session)}/message`,
      query: { directory: session.directory },
    });
    if (!reply.ok) return reply;
    return success(Array.isArray(reply.value) ? (reply.value as EngineMessage[]) : []);
  }

  /** Brings up an engine that isn't running: a message is never refused only because the last one ended badly. */
  async prompt(request: PromptRequest): Promise<ChatResult<null>> {
    await this.ensureEngine();
    this.#deps.onBoxSeen();
    const { directory, modelID, parts, workingDirectory } = request;
    const reply = await this.#request('the prompt', {
      method: 'POST',
      path: `${sessionPath(request)}/prompt_async`,
      query: { directory },
      body: { model: { providerID: ENGINE_PROVIDER_ID, modelID }, system: systemPrompt(workingDirectory), parts },
    });
    return reply.ok ? success(null) : reply;
  }

  async sessionStatus(session: SessionRef): Promise<ChatResult<'idle' | 'busy'>> {
    const reply = await this.#request('to report session status', {
      method: 'GET',
      path: '/session/status',
      query: { directory: session.directory },
    });
    if (!reply.ok) return reply;
    const status = isJsonObject(reply.value) ? reply.value[session.sessionID] : undefined;
    return success(isJsonObject(status) && status.type !== 'idle' ? 'busy' : 'idle');
  }

  async abort(session: SessionRef): Promise<ChatResult<null>> {
    const reply = await this.#send({
      method: 'POST',
      path: `${sessionPath(session)}/abort`,
      query: { directory: session.directory },
      body: {},
    });
    return reply.ok ? success(null) : reply;
  }

  async #createIn(
    sandbox: string,
    workingDirectory: string | null,
    temporary: boolean,
  ): Promise<ChatResult<CreatedSession>> {
    const reply = await this.#request('to create a session', {
      method: 'POST',
      path: '/session',
      query: { directory: sandbox },
      body: { metadata: orvantaMetadata(workingDirectory, temporary) },
    });
    if (!reply.ok) return reply;
    const { id, directory, title }: JsonObject = isJsonObject(reply.value) ? reply.value : {};
    if (typeof id !== 'string' || id === '') return refusal('Engine created a session without an id');
    if (temporary) this.#deps.temporary.add(id);
    return success({
      id,
      // The engine's own spelling: its later listings use it too.
      directory: typeof directory === 'string' && directory !== '' ? directory : sandbox,
      workingDirectory,
      resolvedWorkingDirectory: workingDirectory && (await realpath(workingDirectory).catch(() => workingDirectory)),
      title: typeof title === 'string' ? title : null,
    });
  }

  /** The body of a successful answer; `what` completes "Engine refused …". */
  async #request(what: string, request: EngineRequest): Promise<ChatResult<unknown>> {
    const reply = await this.#send(request);
    if (!reply.ok) return reply;
    const { status, body } = reply.value;
    return status >= 200 && status <= 299 ? success(body) : refusal(`Engine refused ${what} (${status})`);
  }

  async #send(request: EngineRequest): Promise<ChatResult<EngineReply>> {
    try {
      return success(await this.#deps.engine.client().request(request));
    } catch (error) {
      if (error instanceof EngineNotReady) return refusal(ENGINE_NOT_RUNNING);
      this.#deps.logger.warn(`chat: the engine did not answer ${request.method} ${request.path}: ${error}`);
      return refusal(ENGINE_NOT_RUNNING);
    }
  }
}

const sessionPath = ({ sessionID }: SessionRef) => `/session/${pathSegment(sessionID)}`;
