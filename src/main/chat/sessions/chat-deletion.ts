import type { ChatResult } from '../../../shared/chat-result.ts';
import { coalesced } from '../../../shared/coalesced.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal, success } from '../../../shared/result.ts';
import { isSandbox, placeOf } from '../../data-folder/real-place.ts';
import type { Logger } from '../../log/logger.ts';
import { bodyOf, type EngineRequests, listEngineSessions, refusalOf, sessionPath } from '../engine-requests.ts';
import { carriesAssistantRules, removeAssistantRules, removeSandbox } from '../folders/sandbox.ts';
import type { TurnsUnderWay } from '../turns/turns-under-way.ts';
import type { KnownChats } from './known-chats.ts';

const NOT_NOTED = refusal(
  'Удаление не удалось записать на диск, поэтому чат остался. Проверьте, есть ли на диске место, и попробуйте ещё раз.',
);

export interface ChatDeletionDeps {
  readonly requests: EngineRequests;
  readonly knownChats: Pick<KnownChats, 'isTemporary'>;
  readonly turns: Pick<TurnsUnderWay, 'abort' | 'stopSending'>;
  readonly chatsRoot: string;
  isEngineReady(): boolean;
  /** Chats whose deletion has begun; the engine may still hold them. Nothing of them is shown or sent any more. */
  readonly engineDeletions: {
    /** Whether the next start will know of it too. */
    remember(sessionID: string): boolean;
    forget(sessionID: string): void;
    has(sessionID: string): boolean;
    list(): readonly string[];
  };
  /** Deletes the chat wherever the account keeps it besides the engine. What can't be done at once is noted there. */
  deleteThread(sessionID: string): void;
  /** The same for a temporary chat, of which only this run of the program knows. */
  noteDiscarded(sessionID: string): void;
  readonly logger: Logger;
}

export interface ChatDeletion {
  deleteSession(session: SessionRef): Promise<ChatResult<null>>;
  /** Brings to its end what an earlier run, or an engine that didn't answer, has left half deleted. Never fails. */
  finishDeletions(): Promise<void>;
}

/** By id, each with the folder that the engine names for it, if any. */
type EngineSessions = ReadonlyMap<string, string | null>;

/** The engine holds the chat no more, or can't be asked now. */
type Dropped = 'gone' | 'later';

export function createChatDeletion(deps: ChatDeletionDeps): ChatDeletion {
  const { requests, knownChats, turns, chatsRoot, engineDeletions, logger } = deps;
  /** Whoever deletes a chat a second time finds it gone, and isn't refused. */
  const inLane = createLanes();

  /** Null while the engine can't tell. */
  const engineSessions = async (): Promise<EngineSessions | null> => {
    if (!deps.isEngineReady()) return null;
    const listed = await listEngineSessions(requests);
    if (!listed.ok) {
      const { reason } = listed;
      logger.warn('chat: chats deleted while the engine was down wait, the engine did not list sessions', { reason });
      return null;
    }
    const sessions = listed.value.flatMap(({ id, directory }): [string, string | null][] =>
      typeof id === 'string' ? [[id, typeof directory === 'string' ? directory : null]] : [],
    );
    return new Map(sessions);
  };

  /** Refuses only when the engine has said that it won't. */
  const dropFromEngine = async (sessionID: string, directory: string | null): Promise<ChatResult<Dropped>> => {
    const canBeNamed = directory !== null && (await freeOfRules(directory));
    // A turn that doesn't stop keeps no chat from being deleted.
    if (canBeNamed) await turns.abort({ sessionID, directory });
    const answered = await requests.send({
      method: 'DELETE',
      path: sessionPath(sessionID),
      ...(canBeNamed && { query: { directory } }),
    });
    if (!answered.ok) return success('later');
    const deleted = bodyOf('to delete the session', answered.value);
    return deleted.ok || answered.value.status === 404 ? success('gone') : deleted;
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
    if (!sessions) return;
    for (const sessionID of waiting) {
      await inLane(sessionID, () => finish(sessionID, sessions.get(sessionID))).catch((error: unknown) => {
        const reason = { sessionID, error: messageOf(error) };
        logger.warn('chat: a chat deleted while the engine was down could not be dropped', reason);
      });
    }
  });

  const finish = async (sessionID: string, held: string | null | undefined) => {
    // Whoever was deleting it has come to the end, one way or the other.
    if (!engineDeletions.has(sessionID)) return;
    // The program may have ended before anybody but the engine heard of it.
    deps.deleteThread(sessionID);
    const dropped = held === undefined ? success('gone') : await dropFromEngine(sessionID, held);
    if (dropped.ok && dropped.value === 'gone') {
      await removeFreeSandbox(held ?? null);
      engineDeletions.forget(sessionID);
    } else {
      const reason = dropped.ok ? 'no answer' : dropped.reason;
      logger.warn('chat: a chat deleted while the engine was down is still held by it', { sessionID, reason });
    }
  };

  const deleteSession = async (
    { sessionID, directory }: SessionRef,
    isTemporary: boolean,
  ): Promise<ChatResult<null>> => {
    // From here on the next start finishes what this one doesn't. Temporary chats go then by themselves.
    const isNoted = isTemporary || engineDeletions.remember(sessionID);
    const sessions = await engineSessions();
    const held = sessions?.get(sessionID);
    let dropped: ChatResult<Dropped> = success(sessions ? 'gone' : 'later');
    if (held !== undefined) dropped = await dropFromEngine(sessionID, held).catch(refusalOf);
    // Nobody would know of it after the next start, and the chat would be back without a word.
    if (dropped.ok && dropped.value === 'later' && !isNoted) dropped = NOT_NOTED;
    if (!dropped.ok) {
      engineDeletions.forget(sessionID);
      return dropped;
    }
    if (isTemporary) deps.noteDiscarded(sessionID);
    else deps.deleteThread(sessionID);
    if (dropped.value === 'gone') {
      engineDeletions.forget(sessionID);
      await removeFreeSandbox(held ?? directory);
    } else {
      // The engine may have become ready while it was asked.
      void finishDeletions();
    }
    return success(null);
  };

  return {
    finishDeletions,
    deleteSession(session) {
      const { sessionID } = session;
      // Once it is gone nobody knows that any more, and the server would hear of it.
      const isTemporary = knownChats.isTemporary(sessionID);
      // The engine may be down, and a message that waits for its documents would wait on.
      turns.stopSending(sessionID);
      return inLane(sessionID, () => deleteSession(session, isTemporary)).catch(refusalOf);
    },
  };
}
