import { asJsonObject } from '../../contract/json-object.ts';
import { startTestEngine } from '../engine/test-engine.ts';
import { createTestLog } from '../server/test-log.ts';
import { createEngineRequests } from './engine-requests.ts';
import { newSandbox } from './folders/sandbox.ts';
import { createKnownChats } from './sessions/known-chats.ts';
import { createTurnsUnderWay } from './turns/turns-under-way.ts';

/** What a few of the chats' services need, with a practice engine that starts when it is asked for. */
export async function openEngineChats(options?: Parameters<typeof startTestEngine>[0]) {
  const { supervisor: engine, directories } = await startTestEngine(options);
  const { chats: chatsRoot, root: engineRoot } = directories;
  const { logger } = createTestLog();
  const requests = createEngineRequests({ engine, chatsRoot, logger });
  return {
    engine,
    engineRoot,
    chatsRoot,
    requests,
    knownChats: createKnownChats(),
    turns: createTurnsUnderWay({ engine, requests }),
    logger,
    /** Begins a chat that this run of the program doesn't know yet. */
    async begin(body: object) {
      const directory = newSandbox(chatsRoot);
      const request = { method: 'POST', path: '/session', query: { directory }, body } as const;
      const begun = await requests.ask('to begin', request);
      if (!begun.ok) throw new Error(begun.reason);
      return { sessionID: String(asJsonObject(begun.value).id), directory };
    },
  };
}
