import { pathSegment } from '../../../contract/box-requests.ts';
import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/chat-session.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal, success } from '../../../shared/result.ts';
import { resolveDeepest } from '../../engine/paths/resolve-deepest.ts';
import { EngineNotReady, type OpencodeSupervisor } from '../../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../../shell/log/logger.ts';
import { coalesced } from '../coalesced.ts';
import { refusalOf } from '../engine-requests.ts';
import { carriesAssistantRules } from '../folder-rules/carries-assistant-rules.ts';
import { isSandbox, removeSandbox } from '../sandbox.ts';
import type { TemporaryChats } from './temporary-chats.ts';

export interface ChatDeletionDeps {
  readonly engine: Pick<OpencodeSupervisor, 'client'>;
  readonly chatsRoot: string;
  readonly temporary: TemporaryChats;
  /** Chats that were deleted while the engine was down; it still holds them. */
  readonly engineDeletions: {
    remember(sessionID: string): void;
    forget(sessionID: string): void;
    list(): readonly string[];
  };
  /** Deletes the chat wherever the account keeps it besides the engine. */
  deleteThread(sessionID: string): Promise<unknown>;
  /** The same for a temporary chat, of which only this run of the program knows. */
  onTemporaryDiscarded(sessionID: string): void;
  readonly logger: Logger;
}

export interface ChatDeletion {
  deleteSession(session: SessionRef): Promise<ChatResult<null>>;
  /** Ends in the engine what was deleted while it was down. Never fails. */
  finishDeletions(): Promise<void>;
}

/** By id, each with the folder that the engine names for it, if any. */
type EngineSessions = ReadonlyMap<string, string | null>;

export function createChatDeletion(deps: ChatDeletionDeps): ChatDeletion {
  const { engine, chatsRoot, temporary, engineDeletions, deleteThread, logger } = deps;

  const listSessions = async (): Promise<readonly JsonObject[]> => {
    const { status, body } = await engine.client().request({ method: 'GET', path: '/session' });
    if (status >= 200 && status <= 299 && Array.isArray(body)) return body.filter(isJsonObject);
    throw new Error(`Engine refused to list sessions (${status})`);
  };

  /** Null while the engine isn't ready. */
  const engineSessions = async (): Promise<EngineSessions | null> => {
    try {
      const sessions = await listSessions();
      return new Map(
        sessions.flatMap(({ id, directory }) => {
          return typeof id === 'string' ? [[id, typeof directory === 'string' ? directory : null]] : [];
        }),
      );
    } catch (error) {
      if (error instanceof EngineNotReady) return null;
      throw error;
    }
  };

  const endInEngine = async (sessionID: string, directory: string | null): Promise<ChatResult<null>> => {
    const client = engine.client();
    const path = `/session/${pathSegment(sessionID)}`;
    // A folder with rules of its own is never named to the engine: it would load them.
    const isSafe = directory !== null && !(await carriesAssistantRules(directory, chatsRoot));
    const query = isSafe ? { query: { directory } } : {};
    // A turn that doesn't stop keeps no chat from being deleted.
    if (isSafe) await client.request({ method: 'POST', path: `${path}/abort`, ...query, body: {} }).catch(() => {});
    const { status } = await client.request({ method: 'DELETE', path, ...query });
    return status >= 200 && status <= 299 ? success(null) : refusal(`Engine refused to delete the session (${status})`);
  };

  const removeFreeSandbox = async (directory: string | null) => {
    if (!directory || !isSandbox(chatsRoot, directory) || (await isInUse(directory))) return;
    await removeSandbox(chatsRoot, directory).catch((error: unknown) => {
      logger.warn('chat: the chat files could not be removed', { directory, error: messageOf(error) });
    });
  };

  /** Whether a chat works in the folder. What an agent has begun within a chat goes with it, and holds none. */
  const isInUse = async (directory: string) => {
    const folder = resolveDeepest(directory);
    try {
      const chats = (await listSessions()).filter(({ parentID }) => typeof parentID !== 'string');
      return chats.some((chat) => typeof chat.directory === 'string' && resolveDeepest(chat.directory) === folder);
    } catch (error) {
      const reason = { directory, error: messageOf(error) };
      logger.warn('chat: could not tell whether the sandbox is still in use', reason);
      return true;
    }
  };

  const finishDeletions = coalesced(async () => {
    const waiting = engineDeletions.list();
    if (waiting.length === 0) return;
    try {
      const sessions = await engineSessions();
      if (!sessions) return;
      for (const sessionID of waiting) await finish(sessionID, sessions.get(sessionID));
    } catch (error) {
      const reason = { error: messageOf(error) };
      logger.warn('chat: chats deleted while the engine was down wait, the engine did not list sessions', reason);
    }
  });

  const finish = async (sessionID: string, held: string | null | undefined) => {
    try {
      const ended = held === undefined ? success(null) : await endInEngine(sessionID, held);
      if (ended.ok) {
        await removeFreeSandbox(held ?? null);
        return engineDeletions.forget(sessionID);
      }
      const { reason } = ended;
      logger.warn('chat: a chat deleted while the engine was down is still held by it', { sessionID, reason });
    } catch (error) {
      const reason = { sessionID, error: messageOf(error) };
      logger.warn('chat: a chat deleted while the engine was down could not be dropped', reason);
    }
  };

  const forgetTemporary = (sessionID: string) => {
    deps.onTemporaryDiscarded(sessionID);
    temporary.forget(sessionID);
  };

  return {
    finishDeletions,
    async deleteSession({ sessionID, directory }) {
      try {
        const sessions = await engineSessions();
        const held = sessions?.get(sessionID);
        if (!sessions) engineDeletions.remember(sessionID);
        else if (held !== undefined) {
          const ended = await endInEngine(sessionID, held);
          if (!ended.ok) return ended;
        }
        // What is left may take a while, and the application may be closed: the deletion is noted before.
        await Promise.all([
          temporary.has(sessionID) ? forgetTemporary(sessionID) : deleteThread(sessionID),
          // The engine may have become ready while it was asked.
          sessions ? removeFreeSandbox(held ?? directory) : finishDeletions(),
        ]);
        return success(null);
      } catch (error) {
        return refusalOf(error);
      }
    },
  };
}
