import type { ChatResult } from '../../shared/chat-result.ts';
import { messageOf } from '../../shared/message-of.ts';
import { type Refusal, refusal, success } from '../../shared/result.ts';
import type { EngineReply, EngineRequest } from '../engine/connection/engine-client.ts';
import { EngineNotReady, type OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../shell/log/logger.ts';
import { carriesAssistantRules } from './carries-assistant-rules.ts';
import { isSandbox } from './is-sandbox.ts';

export const ENGINE_NOT_RUNNING = 'Ассистент сейчас не запущен. Попробуйте ещё раз чуть позже.';
const OWN_RULES_CHANGED =
  'Ассистент попытался изменить собственные правила работы. Ход остановлен, файлы чата не тронуты.';
const FOREIGN_CODE =
  'В рабочей папке этого чата лежит свой код для ассистента. Ход остановлен — выберите другую папку.';

/** The one road from an account's chats to its engine. Never fails: every trouble is a refusal that a person may read. */
export interface EngineRequests {
  send(request: EngineRequest): Promise<ChatResult<EngineReply>>;
  /** The body of a successful answer; `what` completes "Engine refused …". */
  ask(what: string, request: EngineRequest): Promise<ChatResult<unknown>>;
}

interface EngineRequestsDeps {
  readonly engine: Pick<OpencodeSupervisor, 'client'>;
  readonly chatsRoot: string;
  readonly logger: Logger;
}

export function createEngineRequests({ engine, chatsRoot, logger }: EngineRequestsDeps): EngineRequests {
  async function send(request: EngineRequest): Promise<ChatResult<EngineReply>> {
    const directory = request.query?.directory;
    // The engine loads the rules and plugins of every folder that is named to it.
    if (directory && (await carriesAssistantRules(directory, chatsRoot))) {
      logger.error('chat: the folder carries its own code and was not touched', { directory });
      return refusal(isSandbox(chatsRoot, directory) ? OWN_RULES_CHANGED : FOREIGN_CODE);
    }
    try {
      return success(await engine.client().request(request));
    } catch (error) {
      if (!(error instanceof EngineNotReady)) {
        logger.warn(`chat: the engine did not answer ${request.method} ${request.path}: ${messageOf(error)}`);
      }
      return refusal(ENGINE_NOT_RUNNING);
    }
  }

  return {
    send,
    async ask(what, request) {
      const reply = await send(request);
      if (!reply.ok) return reply;
      const { status, body } = reply.value;
      return status >= 200 && status <= 299 ? success(body) : refusal(`Engine refused ${what} (${status})`);
    },
  };
}

/** What a person reads of a fault that ended an operation. */
export function refusalOf(error: unknown): Refusal {
  return refusal(error instanceof EngineNotReady ? ENGINE_NOT_RUNNING : messageOf(error));
}
