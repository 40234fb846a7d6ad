import { statfs } from 'node:fs/promises';
import { pathSegment } from '../../contract/box-requests.ts';
import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import type { ChatResult } from '../../shared/chat-result.ts';
import type { EngineMessage, SessionRef } from '../../shared/engine-session.ts';
import { messageOf } from '../../shared/message-of.ts';
import { type Refusal, refusal, type Success, success } from '../../shared/result.ts';
import { DISK_FULL } from '../data-folder/file-trouble.ts';
import { isSandbox } from '../data-folder/real-place.ts';
import { type EngineReply, type EngineRequest, EngineTimeout } from '../engine/connection/engine-client.ts';
import { EngineNotReady, type OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../log/logger.ts';
import { carriesAssistantRules } from './folders/sandbox.ts';

export const ENGINE_NOT_RUNNING = 'Ассистент сейчас не запущен. Попробуйте ещё раз чуть позже.';
const OWN_RULES_CHANGED =
  'Ассистент попытался изменить собственные правила работы. Ход остановлен, файлы чата не тронуты.';
const FOREIGN_CODE =
  'В рабочей папке этого чата лежит свой код для ассистента. Ход остановлен — выберите другую папку.';

/** HTTP's own status for it. */
const NO_SPACE_LEFT = 507;
/** With less, an engine can hardly keep a message. */
const NEEDED_BYTES = 256 * 1024;

/** The engine gave no answer, or was never asked. */
interface NoAnswer extends Refusal {
  readonly cause: 'not-ready' | 'folder-rules' | 'timeout' | 'fault';
}

/** What an account's chats ask of their engine goes through here. Never fails: every trouble is a refusal that a person may read. */
export interface EngineRequests {
  /** For those who must know why no answer came; a reply of any status is a success. */
  send(request: EngineRequest): Promise<Success<EngineReply> | NoAnswer>;
  /** The body of a successful answer; `what` completes "Engine refused …". */
  ask(what: string, request: EngineRequest): Promise<ChatResult<unknown>>;
}

interface EngineRequestsDeps {
  readonly engine: Pick<OpencodeSupervisor, 'client'>;
  readonly chatsRoot: string;
  readonly logger: Logger;
}

export function createEngineRequests({ engine, chatsRoot, logger }: EngineRequestsDeps): EngineRequests {
  const noAnswer = (cause: NoAnswer['cause'], reason = ENGINE_NOT_RUNNING): NoAnswer => ({ ok: false, reason, cause });

  const send: EngineRequests['send'] = async (request) => {
    const directory = request.query?.directory;
    // The engine loads the rules and plugins of every folder that is named to it.
    if (directory && (await carriesAssistantRules(chatsRoot, directory))) {
      logger.error('chat: the folder carries its own code and was not touched', { directory });
      return noAnswer('folder-rules', (await isSandbox(chatsRoot, directory)) ? OWN_RULES_CHANGED : FOREIGN_CODE);
    }
    try {
      const reply = await engine.client().request(request);
      // The engine fails without a word of what it lacks.
      return success(
        reply.status >= 500 && (await isDiskFull(chatsRoot)) ? { ...reply, status: NO_SPACE_LEFT } : reply,
      );
    } catch (error) {
      if (error instanceof EngineNotReady) return noAnswer('not-ready');
      logger.warn(`chat: the engine did not answer ${request.method} ${request.path}: ${messageOf(error)}`);
      return noAnswer(error instanceof EngineTimeout ? 'timeout' : 'fault');
    }
  };

  return requestsThrough(send);
}

const isDiskFull = (folder: string): Promise<boolean> =>
  statfs(folder).then(
    ({ bavail, bsize }) => bavail * bsize < NEEDED_BYTES,
    () => false,
  );

export function requestsThrough(send: EngineRequests['send']): EngineRequests {
  return {
    send,
    async ask(what, request) {
      const answered = await send(request);
      return answered.ok ? bodyOf(what, answered.value) : refusal(answered.reason);
    },
  };
}

/** Reads a reply as `ask` does. */
export function bodyOf(what: string, { status, body }: EngineReply): ChatResult<unknown> {
  if (status >= 200 && status <= 299) return success(body);
  return refusal(status === NO_SPACE_LEFT ? DISK_FULL : `Engine refused ${what} (${status})`);
}

export const sessionPath = (sessionID: string): string => `/session/${pathSegment(sessionID)}`;

/** Every session of the engine, those that the agent began within a chat included. */
export async function listEngineSessions(requests: EngineRequests): Promise<ChatResult<readonly JsonObject[]>> {
  const listed = await requests.ask('to list sessions', { method: 'GET', path: '/session' });
  if (!listed.ok) return listed;
  // Who takes an answer that isn't a list for an empty one removes what is in use.
  if (!Array.isArray(listed.value)) return refusal('Engine answered without a list of sessions');
  return success(listed.value.filter(isJsonObject));
}

export type LoadMessages = (session: SessionRef) => Promise<ChatResult<readonly EngineMessage[]>>;

/** Loads all messages of a chat. */
export const createMessageLoader =
  (requests: EngineRequests): LoadMessages =>
  async ({ sessionID, directory }) => {
    const path = `${sessionPath(sessionID)}/message`;
    const loaded = await requests.ask('to load messages', { method: 'GET', path, query: { directory } });
    if (!loaded.ok) return loaded;
    // Taken for an empty one, the chat would be shown without its history and gone on with.
    if (!Array.isArray(loaded.value)) return refusal('Engine answered without a list of messages');
    return success(loaded.value as EngineMessage[]);
  };

/** What a person reads of a fault that ended an operation. */
export function refusalOf(error: unknown): Refusal {
  return refusal(error instanceof EngineNotReady ? ENGINE_NOT_RUNNING : messageOf(error));
}
