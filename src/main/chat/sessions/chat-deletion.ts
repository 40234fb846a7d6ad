import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/chat-session.ts';
import { coalesced } from '../../../shared/coalesced.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { success } from '../../../shared/result.ts';
import { isSandbox, placeOf } from '../../data-folder/real-place.ts';
import type { Logger } from '../../log/logger.ts';
import type { ChatState } from '../chat-state.ts';
import { type EngineRequests, listEngineSessions, refusalOf, sessionPath } from '../engine-requests.ts';
import { carriesAssistantRules, removeAssistantRules, removeSandbox } from '../folders/sandbox.ts';

export interface ChatDeletionDeps {
  readonly requests: EngineRequests;
  readonly state: ChatState;
  readonly chatsRoot: string;
  isEngineReady(): boolean;
  /** Chats that were deleted while the engine was down; it still holds them. */
  readonly engineDeletions: {
    remember(sessionID: string): void;
    forget(sessionID: string): void;
    list(): readonly string[];
  };
  abort(session: SessionRef): Promise<unknown>;
  /** Deletes the chat wherever the account keeps it besides the engine. */
  deleteThread(sessionID: string): Promise<unknown>;
  /** The same for a temporary chat, of which only this run of the program knows. */
  noteDiscarded(sessionID: string): void;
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
  const { requests, state, chatsRoot, engineDeletions, logger } = deps;
  /** Whoever deletes a chat a second time finds it gone, and isn't refused. */
  const inLane = createLanes();

  /** Null while the engine isn't ready. */
  const engineSessions = async (): Promise<ChatResult<EngineSessions | null>> => {
    if (!deps.isEngineReady()) return success(null);
    const listed = await listEngineSessions(requests);
    if (!listed.ok) return deps.isEngineReady() ? listed : success(null);
    const sessions = listed.value.flatMap(({ id, directory }): [string, string | null][] =>
      typeof id === 'string' ? [[id, typeof directory === 'string' ? directory : null]] : [],
    );
    return success(new Map(sessions));
  };

  const dropFromEngine = async (sessionID: string, directory: string | null): Promise<ChatResult<null>> => {
    const canBeNamed = directory !== null && (await freeOfRules(directory));
    // A turn that doesn't stop keeps no chat from being deleted.
    if (canBeNamed) await deps.abort({ sessionID, directory });
    const deleted = await requests.ask('to delete the session', {
      method: 'DELETE',
      path: sessionPath(sessionID),
      ...(canBeNamed && { query: { directory } }),
    });
    return deleted.ok ? success(null) : deleted;
  };

  const freeOfRules = async (directory: string) => {
    await removeAssistantRules(chatsRoot, directory).catch((error: unknown) => {
      const reason = { directory, error: messageOf(error) };
      logger.warn('chat: the rules planted in the chat folder could not be removed', reason);
    });
    return !(await carriesAssistantRules(chatsRoot, directory));
  };

  const removeFreeSandbox = async (directory: string | null) => {
    if (!directory || !(await isSandbox(chatsRoot, directory)) || (await isInUse(directory))) return;
    await removeSandbox(chatsRoot, directory).catch((error: unknown) => {
      logger.warn('chat: the chat files could not be removed', { directory, error: messageOf(error) });
    });
  };

  /** Whether a chat works in the folder. What an agent has begun within a chat goes with it, and holds none. */
  const isInUse = async (directory: string) => {
    const listed = await listEngineSessions(requests);
    if (!listed.ok) {
      const { reason } = listed;
      logger.warn('chat: could not tell whether the sandbox is still in use', { directory, reason });
      return true;
    }
    const chats = listed.value.filter(({ parentID }) => typeof parentID !== 'string');
    const folders = chats.flatMap((chat) => (typeof chat.directory === 'string' ? [chat.directory] : []));
    const held = await Promise.all(folders.map(placeOf));
    return held.includes(await placeOf(directory));
  };

  const finishDeletions = coalesced(async () => {
    const waiting = engineDeletions.list();
    if (waiting.length === 0) return;
    const sessions = await engineSessions();
    if (!sessions.ok) {
      const { reason } = sessions;
      logger.warn('chat: chats deleted while the engine was down wait, the engine did not list sessions', { reason });
    } else if (sessions.value) for (const sessionID of waiting) await finish(sessionID, sessions.value.get(sessionID));
  });

  const finish = async (sessionID: string, held: string | null | undefined) => {
    try {
      const ended = held === undefined ? success(null) : await dropFromEngine(sessionID, held);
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

  const deleteSession = async (
    { sessionID, directory }: SessionRef,
    isTemporary: boolean,
  ): Promise<ChatResult<null>> => {
    const sessions = await engineSessions();
    if (!sessions.ok) return sessions;
    const held = sessions.value?.get(sessionID);
    if (!sessions.value) engineDeletions.remember(sessionID);
    else if (held !== undefined) {
      const ended = await dropFromEngine(sessionID, held);
      if (!ended.ok) return ended;
    }
    // What is left may take a while, and the application may be closed: the deletion is noted before.
    await Promise.all([
      isTemporary ? deps.noteDiscarded(sessionID) : deps.deleteThread(sessionID),
      // The engine may have become ready while it was asked.
      sessions.value ? removeFreeSandbox(held ?? directory) : finishDeletions(),
    ]);
    return success(null);
  };

  return {
    finishDeletions,
    deleteSession(session) {
      const { sessionID } = session;
      // Once it is gone nobody knows that any more, and the server would hear of it.
      const isTemporary = state.temporary.has(sessionID);
      return inLane(sessionID, () => deleteSession(session, isTemporary)).catch(refusalOf);
    },
  };
}
