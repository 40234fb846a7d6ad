import type { JsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import type { Logger } from '../../log/logger.ts';
import { type EngineRequests, listEngineSessions } from '../engine-requests.ts';
import type { KnownChats } from './known-chats.ts';
import { descendantsOf } from './session-list.ts';

interface TemporaryDiscardDeps {
  readonly requests: EngineRequests;
  readonly knownChats: Pick<KnownChats, 'learn' | 'isTemporary' | 'hasTemporary' | 'isOfThisRun'>;
  abort(session: SessionRef): Promise<unknown>;
  deleteSession(session: SessionRef): Promise<ChatResult<null>>;
  /** Forgets the chat wherever this run of the program knows of it. */
  noteDiscarded(sessionID: string): void;
  readonly logger: Logger;
}

export interface TemporaryDiscard {
  /** One temporary chat, or all of them. False when one is still there. */
  discardTemporary(only?: SessionRef): Promise<boolean>;
  /** Those that an earlier run has left; what was opened since this one began stays. */
  discardLeftOver(): Promise<boolean>;
}

export function createTemporaryDiscard(deps: TemporaryDiscardDeps): TemporaryDiscard {
  const { requests, knownChats, abort, deleteSession, noteDiscarded, logger } = deps;
  // The page that goes and the account that ends ask for the same chats.
  const oneByOne = limitRunning(1);

  const listed = async (): Promise<readonly JsonObject[]> => {
    const rows = await listEngineSessions(requests);
    if (rows.ok) return rows.value;
    const { reason } = rows;
    logger.warn('chat: temporary chats left in place, the engine did not list sessions', { reason });
    return [];
  };

  const discard = async (session: SessionRef, rows: readonly JsonObject[]) => {
    const deleted = await deleteSession(session);
    if (deleted.ok) descendantsOf(rows, session.sessionID).forEach(noteDiscarded);
    return deleted;
  };

  const discardAll = async (stays: (sessionID: string, directory: string) => boolean) => {
    const rows = await listed();
    knownChats.learn(rows);
    let all = true;
    for (const { id, parentID, ...row } of rows) {
      const directory = typeof row.directory === 'string' ? row.directory : '';
      if (typeof id !== 'string' || !knownChats.isTemporary(id) || stays(id, directory)) continue;
      // It goes with the chat that it belongs to.
      if (typeof parentID === 'string' && knownChats.isTemporary(parentID)) continue;
      const deleted = await discard({ sessionID: id, directory }, rows);
      if (deleted.ok) continue;
      all = false;
      logger.warn('chat: a temporary chat could not be removed', { sessionID: id, reason: deleted.reason });
    }
    return all;
  };

  const discardOne = async (session: SessionRef) => {
    if (!knownChats.isTemporary(session.sessionID)) return false;
    await abort(session);
    return (await discard(session, await listed())).ok;
  };

  return {
    discardTemporary: (only) =>
      oneByOne(async () => {
        if (only) return discardOne(only);
        // Nobody who ends the program waits for an engine that has nothing to discard.
        return !knownChats.hasTemporary() || discardAll(() => false);
      }),
    discardLeftOver: () => oneByOne(() => discardAll(knownChats.isOfThisRun)),
  };
}
