import { asJsonObject, isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { EngineClient } from '../../engine/connection/engine-client.ts';
import type { Logger } from '../../log/logger.ts';
import type { EngineThread, ThreadRef } from '../../server/sync/engine-thread.ts';
import { sessionPath } from '../engine-requests.ts';
import { carriesAssistantRules } from '../folders/sandbox.ts';
import type { KnownChats } from './known-chats.ts';

/** The engine's chats, as far as the server may hold them too. Operations fail while the engine can't answer. */
export interface EngineThreads {
  list(): Promise<readonly ThreadRef[]>;
  ids(): Promise<ReadonlySet<string>>;
  /** Null for what stays on this device, and for a chat that is gone. */
  read(sessionID: string, directory: string): Promise<EngineThread | null>;
}

interface EngineThreadsDeps {
  readonly engine: { client(): Pick<EngineClient, 'request'> };
  readonly chatsRoot: string;
  readonly knownChats: Pick<KnownChats, 'learn' | 'isTemporary' | 'coversTemporary' | 'noteTemporary'>;
  /** The chat's folder keeps it from the server for good. */
  onUnsyncable(sessionID: string): void;
  readonly logger: Logger;
}

export function createEngineThreads(deps: EngineThreadsDeps): EngineThreads {
  const { engine, chatsRoot, knownChats, onUnsyncable, logger } = deps;

  /** The answer's body; null for what the engine doesn't have. */
  const get = async (path: string, directory = '') => {
    const query = directory === '' ? {} : { query: { directory } };
    const { status, body } = await engine.client().request({ method: 'GET', path, ...query });
    if (status !== 200 && status !== 404) throw new Error(`Engine answered ${status}`);
    return status === 200 ? body : null;
  };

  const listSessions = async () => {
    const sessions = await get('/session');
    if (!Array.isArray(sessions)) throw new Error('Engine could not list sessions');
    knownChats.learn(sessions);
    return sessions.filter(isJsonObject);
  };

  /** Follows the parents up to the chat itself. A line that can't be followed to its end counts as temporary. */
  const inTemporaryLine = async (session: JsonObject) => {
    const visited = new Set<string>();
    for (let record: unknown = session; isJsonObject(record); ) {
      if (knownChats.coversTemporary(record)) {
        if (typeof session.id === 'string') knownChats.noteTemporary(session.id);
        return true;
      }
      const { parentID } = record;
      if (typeof parentID !== 'string') return false;
      if (visited.has(parentID)) return true;
      visited.add(parentID);
      record = await get(sessionPath(parentID));
    }
    return true;
  };

  return {
    async list() {
      return (await listSessions()).flatMap((session) => {
        const { id, directory, parentID } = session;
        if (typeof id !== 'string' || typeof directory !== 'string') return [];
        const parent = typeof parentID === 'string' ? parentID : null;
        return [{ sessionID: id, directory, parentID: parent, temporary: knownChats.coversTemporary(session) }];
      });
    },

    async ids() {
      const sessions = await listSessions();
      return new Set(sessions.flatMap(({ id }) => (typeof id === 'string' ? [id] : [])));
    },

    async read(sessionID, directory) {
      if (knownChats.isTemporary(sessionID)) return null;
      if (await carriesAssistantRules(chatsRoot, directory)) {
        logger.warn('sync: a thread in a folder carrying its own code was skipped');
        onUnsyncable(sessionID);
        return null;
      }
      const path = sessionPath(sessionID);
      const session = await get(path, directory);
      const messages = await get(`${path}/message`, directory);
      if (session === null || messages === null) return null;
      // An answer without a list is no chat without messages: the server would forget all that it holds.
      if (!isJsonObject(session) || !Array.isArray(messages)) throw new Error('Engine gave no whole chat');
      if (await inTemporaryLine(session)) return null;
      return {
        session,
        messages: messages.map((message) => {
          const { info, parts } = asJsonObject(message);
          return { info: asJsonObject(info), parts: Array.isArray(parts) ? parts : [] };
        }),
      };
    },
  };
}
