import { plantedPreset } from '../../../contract/chat-metadata.ts';
import type { JsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { LocalSession } from '../../../shared/chat-session.ts';
import { coalesced } from '../../../shared/coalesced.ts';
import { success } from '../../../shared/result.ts';
import type { GrantedFolders } from '../../engine/permissions/granted-folders.ts';
import type { ChatState } from '../chat-state.ts';
import { type EngineRequests, listEngineSessions } from '../engine-requests.ts';
import { readSessions } from './read-sessions.ts';

interface SessionListDeps {
  readonly requests: EngineRequests;
  readonly state: ChatState;
  readonly chatsRoot: string;
  readonly grantedFolders: GrantedFolders;
  readonly engineDeletions: { list(): readonly string[] };
}

export interface SessionList {
  /** Of the person's chats and what the agent began within them; what is temporary or deleted isn't shown. */
  listSessions(): Promise<ChatResult<readonly LocalSession[]>>;
  /** After it, the chat's marks are known. */
  knowChat(sessionID: string): Promise<ChatResult<unknown>>;
}

export function createSessionList(deps: SessionListDeps): SessionList {
  const { requests, state, chatsRoot, grantedFolders, engineDeletions } = deps;

  const learn = (rows: readonly JsonObject[]) => {
    state.temporary.noteListing(rows);
    for (const { id, metadata } of rows) {
      if (typeof id !== 'string' || state.known.has(id)) continue;
      state.known.add(id);
      const preset = plantedPreset(metadata);
      if (preset) state.presets.set(id, preset);
    }
  };

  const listSessions = coalesced(async (): Promise<ChatResult<readonly LocalSession[]>> => {
    const listed = await listEngineSessions(requests);
    if (!listed.ok) return listed;
    learn(listed.value);
    const deleted = new Set<unknown>(engineDeletions.list());
    const shown = listed.value.filter((row) => !state.temporary.covers(row) && !deleted.has(row.id));
    const sessions = await readSessions(shown, chatsRoot);
    for (const { resolvedWorkingDirectory } of sessions) grantedFolders.add(resolvedWorkingDirectory);
    return success(sessions);
  });

  return {
    listSessions,
    knowChat: async (sessionID) => (state.known.has(sessionID) ? success(null) : listSessions()),
  };
}
