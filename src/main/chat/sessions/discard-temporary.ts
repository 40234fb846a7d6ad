import type { JsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/chat-session.ts';
import type { Logger } from '../../shell/log/logger.ts';
import type { ChatState } from '../chat-state.ts';
import { type EngineRequests, listEngineSessions } from '../engine-requests.ts';
import { descendantsOf } from './descendants.ts';

interface TemporaryDiscardDeps {
  readonly requests: EngineRequests;
  readonly state: ChatState;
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
  const { requests, state, abort, deleteSession, noteDiscarded, logger } = deps;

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

  const discardAll = async (stays: (sessionID: string) => boolean) => {
    const rows = await listed();
    state.temporary.noteListing(rows);
    let all = true;
    for (const { id, directory, parentID } of rows) {
      if (typeof id !== 'string' || !state.temporary.has(id) || stays(id)) continue;
      // It goes with the chat that it belongs to.
      if (typeof parentID === 'string' && state.temporary.has(parentID)) continue;
      const session = { sessionID: id, directory: typeof directory === 'string' ? directory : '' };
      const deleted = await discard(session, rows);
      if (deleted.ok) continue;
      all = false;
      logger.warn('chat: a temporary chat could not be removed', { sessionID: id, reason: deleted.reason });
    }
    return all;
  };

  return {
    async discardTemporary(only) {
      if (!only) return discardAll(() => false);
      if (!state.temporary.has(only.sessionID)) return false;
      await abort(only);
      return (await discard(only, await listed())).ok;
    },
    discardLeftOver: () => discardAll((sessionID) => state.createdHere.has(sessionID)),
  };
}
