/*
 * Deletes a chat from the engine, removes its folder when no other chat uses it, and then drops it
 * from the account or from the temporary chats. Each deletion starts with the engine's list of
 * sessions, which also tells whose folder is whose. While the engine isn't ready, the id goes into
 * `engineDeletions` and the rest of the deletion carries on; `finishDeletions` later works through
 * those ids. An id leaves that store only when the engine has accepted the deletion or no longer
 * lists the chat.
 */
import { pathSegment } from '../../contract/box-requests.ts';
import { isJsonObject } from '../../contract/json-object.ts';
import type { ChatResult } from '../../shared/chat-result.ts';
import type { SessionRef } from '../../shared/chat-session.ts';
import { messageOf } from '../../shared/message-of.ts';
import { refusal, success } from '../../shared/result.ts';
import { EngineNotReady, type OpencodeSupervisor } from '../engine/opencode-supervisor.ts';
import { resolveDeepest } from '../engine/resolve-deepest.ts';
import type { Logger } from '../shell/log/logger.ts';
import { carriesAssistantRules } from './carries-assistant-rules.ts';
import { coalesced } from './coalesced.ts';
import { isSandbox } from './is-sandbox.ts';
import { removeSandbox } from './sandbox.ts';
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
  readonly logger: Logger;
}

export interface ChatDeletion {
  /**
   * Resolves with a refusal instead of rejecting, also when a request or the removal from the
   * account throws.
   */
  deleteSession(session: SessionRef): Promise<ChatResult<null>>;
  /** Ends in the engine what was deleted while it was down. Never fails. */
  finishDeletions(): Promise<void>;
}

/** By id, with the folder that the engine names for it. */
type EngineSessions = ReadonlyMap<string, string | null>;

export function createChatDeletion(deps: ChatDeletionDeps): ChatDeletion {
  const { engine, chatsRoot, temporary, engineDeletions, deleteThread, logger } = deps;

  /** Null while the engine isn't ready. */
  const engineSessions = async (): Promise<EngineSessions | null> => {
    try {
      const { status, body } = await engine.client().request({ method: 'GET', path: '/session' });
      // An odd answer must not pass for an empty list: `finish` would then take each waiting chat
      // for gone and forget it while the engine still holds it.
      if (status < 200 || status > 299 || !Array.isArray(body)) {
        throw new Error(`Engine refused to list sessions (${status})`);
      }
      // Entries without a text id are left out, and a missing folder becomes null. From `[{ id:
      // 'a', directory: '/x' }, { id: 'b' }, { directory: '/y' }]` come 'a' with '/x' and 'b' with
      // null.
      return new Map(
        body.filter(isJsonObject).flatMap(({ id, directory }) => {
          return typeof id === 'string' ? [[id, typeof directory === 'string' ? directory : null]] : [];
        }),
      );
    } catch (error) {
      // Only this error means "later". Others go on to the caller, where `deleteSession` turns
      // them into a refusal and `finishDeletions` logs them.
      if (error instanceof EngineNotReady) return null;
      throw error;
    }
  };

  const dropFromEngine = async (sessionID: string, sessions: EngineSessions): Promise<ChatResult<null>> => {
    const directory = sessions.get(sessionID) ?? null;
    const path = `/session/${pathSegment(sessionID)}`;
    // A folder with rules of its own is never named to the engine: it would load them.
    const isSafe = directory !== null && !(await carriesAssistantRules(directory, chatsRoot));
    // Without a folder that may be named, the running turn isn't aborted first and the deletion
    // goes out with the id alone.
    const query = isSafe ? { query: { directory } } : {};
    if (isSafe) await engine.client().request({ method: 'POST', path: `${path}/abort`, ...query, body: {} });
    const { status } = await engine.client().request({ method: 'DELETE', path, ...query });
    // Returns before the folder is touched, so a chat that the engine keeps also keeps its files.
    if (status < 200 || status > 299) return refusal(`Engine refused to delete the session (${status})`);
    if (directory !== null) await removeFreeSandbox(directory, sessionID, sessions);
    return success(null);
  };

  // `sessions` was read before the deletion and still contains the chat itself, hence `owner`,
  // which is left out of the comparison.
  const removeFreeSandbox = async (directory: string, owner: string, sessions: EngineSessions) => {
    if (!isSandbox(chatsRoot, directory)) return;
    const folder = resolveDeepest(directory);
    const others = [...sessions].filter(([id, other]) => id !== owner && other !== null);
    // Resolved paths are compared, since two spellings can lead to one folder. The null values are
    // filtered out above; `?? ''` only satisfies the type checker.
    if (others.some(([, other]) => resolveDeepest(other ?? '') === folder)) return;
    // Files left behind cost a warning, not the deletion, which the engine has already carried out
    // or never needed.
    await removeSandbox(directory).catch((error: unknown) => {
      logger.warn('chat: the chat files could not be removed', { directory, error: messageOf(error) });
    });
  };

  // Coalesced, so two runs never work on the same ids at once. A call during a run gets a later
  // run, which reads the list again and sees ids added meanwhile.
  const finishDeletions = coalesced(async () => {
    const waiting = engineDeletions.list();
    if (waiting.length === 0) return;
    try {
      const sessions = await engineSessions();
      // Null sessions give an empty loop, and the ids stay for the next time.
      for (const sessionID of sessions ? waiting : []) await finish(sessionID, sessions!);
    } catch (error) {
      const reason = { error: messageOf(error) };
      logger.warn('chat: chats deleted while the engine was down wait, the engine did not list sessions', reason);
    }
  });

  // Catches its own errors, so one chat that can't be dropped doesn't hold up those after it.
  const finish = async (sessionID: string, sessions: EngineSessions) => {
    try {
      const dropped = sessions.has(sessionID) ? await dropFromEngine(sessionID, sessions) : success(null);
      if (dropped.ok) return engineDeletions.forget(sessionID);
      const { reason } = dropped;
      logger.warn('chat: a chat deleted while the engine was down is still held by it', { sessionID, reason });
    } catch (error) {
      const reason = { sessionID, error: messageOf(error) };
      logger.warn('chat: a chat deleted while the engine was down could not be dropped', reason);
    }
  };

  return {
    finishDeletions,
    async deleteSession({ sessionID, directory }) {
      try {
        const sessions = await engineSessions();
        if (!sessions) {
          // Has to come before `finishDeletions`, which returns at once when it finds nothing
          // waiting.
          engineDeletions.remember(sessionID);
          // The engine may have become ready while it was asked.
          await finishDeletions();
        } else if (sessions.has(sessionID)) {
          const dropped = await dropFromEngine(sessionID, sessions);
          // Leaving here keeps the chat in the account, so the person still sees it and can delete
          // it again.
          if (!dropped.ok) return dropped;
        } else if (directory) await removeFreeSandbox(directory, sessionID, sessions);
        // A temporary chat is forgotten in its own store, and `deleteThread` isn't called for it.
        if (temporary.has(sessionID)) temporary.forget(sessionID);
        else await deleteThread(sessionID);
        return success(null);
      } catch (error) {
        return refusal(messageOf(error));
      }
    },
  };
}
