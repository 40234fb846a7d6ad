/*
 * Checks what happens when a chat's working folder is changed: what is stored with the chat, which
 * folder is granted and which requests are refused. Both tests get their parts from `openFolders`,
 * where `knowChat` and the folder functions share the same requests, state and granted folders.
 * The first test starts the engine and begins its sessions by direct requests. The second leaves
 * the engine stopped, and its last refusal depends on that.
 */
import { mkdirSync, symlinkSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { orvantaMetadata } from '../../../contract/chat-metadata.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import { refusal, success } from '../../../shared/result.ts';
import { GrantedFolders } from '../../engine/permissions/granted-folders.ts';
import { startTestEngine, temporaryFolder } from '../../engine/test-engine.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createChatState } from '../chat-state.ts';
import { createEngineRequests, listEngineSessions } from '../engine-requests.ts';
import { newSandbox } from '../sandbox.ts';
import { createSessionList } from '../sessions/session-list.ts';
import { TemporaryChats } from '../sessions/temporary-chats.ts';
import { createWorkingFolders } from './working-folders.ts';

/** As after a start: whatever chats the engine has, nobody has listed them yet. */
async function openFolders() {
  const { supervisor: engine, directories } = await startTestEngine();
  const { chats: chatsRoot, root: engineRoot } = directories;
  const requests = createEngineRequests({ engine, chatsRoot, logger: createTestLog().logger });
  const grantedFolders = new GrantedFolders();
  const parts = { requests, state: createChatState(new TemporaryChats()), chatsRoot, engineRoot, grantedFolders };
  // Only `knowChat` is taken from the session list, and no listing is asked for, so a chat begun
  // below is still new to the state when its folder changes.
  const { knowChat } = createSessionList({ ...parts, engineDeletions: { list: () => [] } });
  // Begins a session by a direct request to the engine, with the metadata just as the test gives
  // it. If the request fails, `sessionID` is the text `false`, because `session.ok && …` is turned
  // into a string as it stands.
  const begin = async (metadata: object) => {
    const directory = newSandbox(chatsRoot);
    const begun = { method: 'POST', path: '/session', query: { directory }, body: { metadata } } as const;
    const session = await requests.ask('to begin', begun);
    return { sessionID: String(session.ok && asJsonObject(session.value).id), directory };
  };
  // Reads the marks back from the engine, so the tests compare what was stored there. The result
  // is false when the listing fails, and undefined when the session isn't in it.
  const metadataOf = async (sessionID: string) => {
    const sessions = await listEngineSessions(requests);
    return sessions.ok && sessions.value.find(({ id }) => id === sessionID)?.metadata;
  };
  return { engine, engineRoot, grantedFolders, begin, metadataOf, ...createWorkingFolders({ ...parts, knowChat }) };
}

test('a chat keeps its marks when its folder changes before anybody has listed the chats', async () => {
  const { engine, begin, metadataOf, setWorkingDirectory, grantedFolders } = await openFolders();
  await engine.ensureRunning();
  const preset = { id: 'sales', sites: ['https://example.com'] };
  const [chat, temporary] = [
    await begin(orvantaMetadata('/old', false, preset)),
    await begin(orvantaMetadata(null, true)),
  ];

  // The folder is named through a link to tell the two paths apart: the link is what gets stored
  // and returned as `workingDirectory`, while the folder it leads to is the one that is granted.
  const folder = temporaryFolder();
  const link = join(temporaryFolder(), 'link');
  symlinkSync(folder, link);
  expect(await setWorkingDirectory({ ...chat, workingDirectory: link })).toEqual(
    success({ workingDirectory: link, resolvedWorkingDirectory: folder }),
  );
  expect(await metadataOf(chat.sessionID)).toEqual(orvantaMetadata(link, false, preset));
  expect(grantedFolders.list()).toContain(folder);

  // Null stands for no folder of the person's own. The temporary mark has to survive this change
  // too.
  const none = { workingDirectory: null };
  expect(await setWorkingDirectory({ ...temporary, ...none })).toEqual(
    success({ ...none, resolvedWorkingDirectory: null }),
  );
  expect(await metadataOf(temporary.sessionID)).toEqual(orvantaMetadata(null, true));
});

test('a folder is changed only where the chat and the folder allow it', async () => {
  const { engineRoot, setWorkingDirectory, problemOf } = await openFolders();
  const chat = { sessionID: 'ses_1', directory: join(engineRoot, 'chats', 'one') };
  mkdirSync(chat.directory, { recursive: true });
  // With the engine stopped, each row that gets a reason of its own shows that its check comes
  // before the chat's marks are needed. The three rows about service files cover a folder inside
  // the engine's root, the root itself and the folder around it.
  const refusals = [
    [{ ...chat, directory: '/home/anna' }, '/work', /^Этот чат создан до обновления/],
    [chat, 'work', /^Укажите папку полным путём/],
    [chat, '', /^Укажите папку полным путём/],
    [chat, chat.directory, /^В этой папке лежат служебные файлы/],
    [chat, engineRoot, /^В этой папке лежат служебные файлы/],
    [chat, dirname(engineRoot), /^В этой папке лежат служебные файлы/],
    // The engine doesn't run: the chat's marks can't be learnt.
    [chat, '/work', /^Ассистент сейчас не запущен/],
  ] as const;
  for (const [session, workingDirectory, reason] of refusals) {
    expect(await setWorkingDirectory({ ...session, workingDirectory })).toEqual(refusal(expect.stringMatching(reason)));
  }
  // The folder beside the root begins with the same characters but isn't within it, so comparing
  // bare text prefixes would wrongly refuse it.
  expect([problemOf(null), problemOf(`${engineRoot}-beside`)]).toEqual([null, null]);
});
