/*
 * Checks how chats get, keep and report the person's folder, against a test engine and real
 * temporary folders. Each test opens its own set of parts through one helper, which joins the
 * session list and the working folders over the same known chats and granted folders. The engine
 * runs only where a test starts it, and some expectations rest on it being down. Requests sent
 * straight to the engine stand for chats that were not begun in the usual way.
 */
import { mkdirSync, realpathSync, symlinkSync } from 'node:fs';
import { dirname, join, parse } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { orvantaMetadata } from '../../../contract/chat-metadata.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import { refusal, success } from '../../../shared/result.ts';
import { GrantedFolders } from '../../engine/permissions/granted-folders.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { listEngineSessions } from '../engine-requests.ts';
import { createSessionList } from '../sessions/session-list.ts';
import { openEngineChats } from '../test-engine-chats.ts';
import { createWorkingFolders } from './working-folders.ts';

/** As after a start: whatever chats the engine has, nobody has listed them yet. */
async function openFolders() {
  const chats = await openEngineChats();
  const parts = { ...chats, grantedFolders: new GrantedFolders() };
  const none = { list: () => [] };
  const browserReads = { inherit: () => true };
  // Its knowChat goes into the working folders below, so a folder change can learn a chat's marks
  // from the engine although nothing has been listed.
  const { knowChat, listSessions } = createSessionList({
    ...parts,
    browserReads,
    engineDeletions: none,
    deletedElsewhere: none,
  });
  // Reads the marks back from the engine itself, so the tests compare what was stored there and
  // not what the application remembers.
  const metadataOf = async (sessionID: string) => {
    const sessions = await listEngineSessions(chats.requests);
    return sessions.ok && sessions.value.find(({ id }) => id === sessionID)?.metadata;
  };
  return { ...parts, metadataOf, listSessions, ...createWorkingFolders({ ...parts, knowChat }) };
}

test('a chat keeps its marks when its folder changes before anybody has listed the chats', async () => {
  const { engine, begin, metadataOf, setWorkingDirectory, grantedFolders } = await openFolders();
  await engine.ensureRunning();
  const preset = { id: 'sales', sites: ['https://example.com'] };
  const [chat, temporary] = [
    await begin({ metadata: orvantaMetadata('/old', false, preset) }),
    await begin({ metadata: orvantaMetadata(null, true) }),
  ];

  const folder = temporaryFolder();
  // The link is what the person picked and stays in the answer and the marks, while the folder
  // that it leads to is the one granted.
  const link = join(temporaryFolder(), 'link');
  symlinkSync(folder, link);
  expect(await setWorkingDirectory({ ...chat, workingDirectory: link })).toEqual(
    success({ workingDirectory: link, resolvedWorkingDirectory: folder }),
  );
  // The change writes the metadata whole, so the preset survives only because the marks were
  // learnt first.
  expect(await metadataOf(chat.sessionID)).toEqual(orvantaMetadata(link, false, preset));
  expect(grantedFolders.list()).toContain(folder);

  const none = { workingDirectory: null };
  expect(await setWorkingDirectory({ ...temporary, ...none })).toEqual(
    success({ ...none, resolvedWorkingDirectory: null }),
  );
  // Taking the folder away must not turn a temporary chat into an ordinary one.
  expect(await metadataOf(temporary.sessionID)).toEqual(orvantaMetadata(null, true));
});

test('a chat’s files lie in the person’s folder, or else in its own; from before there were such, where it works', async () => {
  const { engine, requests, begin, setWorkingDirectory, folderOf } = await openFolders();
  // The engine is not started yet, so the request is refused and the answer is null.
  expect(await folderOf({ sessionID: 'ses_1', directory: temporaryFolder() })).toBeNull();
  await engine.ensureRunning();
  const chat = await begin({ metadata: orvantaMetadata(null) });
  expect(await folderOf(chat)).toEqual({ path: chat.directory, isOwn: true });
  const folder = temporaryFolder();
  await setWorkingDirectory({ ...chat, workingDirectory: folder });
  expect(await folderOf(chat)).toEqual({ path: folder, isOwn: false });

  const beginIn = async (body: object) => {
    // Asks the engine directly, because such a chat must work in the person's folder itself and
    // not in a sandbox.
    const begun = await requests.ask('to begin', {
      method: 'POST',
      path: '/session',
      query: { directory: folder },
      body,
    });
    return { sessionID: String(asJsonObject(begun.ok && begun.value).id), directory: folder };
  };
  // Without marks the chat counts as one from earlier times, and the folder it works in is the
  // person's.
  expect(await folderOf(await beginIn({}))).toEqual({ path: folder, isOwn: false });
  // Here the marks say that no folder was given, and the place is no sandbox either, so nothing is
  // left to name.
  expect(await folderOf(await beginIn({ metadata: orvantaMetadata(null) }))).toBeNull();
  expect(await folderOf({ ...chat, sessionID: 'ses_gone' })).toBeNull();
});

test('a folder is changed only where the chat and the folder allow it', async () => {
  const { engineRoot, setWorkingDirectory, problemOf } = await openFolders();
  // Lies under the chats' root, so the first check passes and the later ones are reached.
  const chat = { sessionID: 'ses_1', directory: join(engineRoot, 'chats', 'one') };
  mkdirSync(chat.directory, { recursive: true });
  const refusals = [
    [{ ...chat, directory: '/home/anna' }, '/work', /^Этот чат создан до обновления/],
    [chat, 'work', /^Укажите папку полным путём/],
    [chat, '', /^Укажите папку полным путём/],
    [chat, chat.directory, /^В этой папке лежат служебные файлы/],
    [chat, engineRoot, /^В этой папке лежат служебные файлы/],
    [chat, dirname(engineRoot), /^В этой папке лежат служебные файлы/],
    [chat, parse(engineRoot).root, /^В этой папке лежат служебные файлы/],
    // The engine doesn't run: the chat's marks can't be learnt.
    [chat, '/work', /^Ассистент сейчас не запущен/],
  ] as const;
  for (const [session, workingDirectory, reason] of refusals) {
    expect(await setWorkingDirectory({ ...session, workingDirectory })).toEqual(refusal(expect.stringMatching(reason)));
  }
  // The sibling shares the engine root's name as a prefix but lies outside it, so comparing bare
  // strings would refuse it wrongly.
  expect([await problemOf(null), await problemOf(`${engineRoot}-beside`)]).toEqual([null, null]);
});

test('a chat that was once given the whole disk has to ask there', async () => {
  const { engine, begin, listSessions } = await openFolders();
  await engine.ensureRunning();
  const { root } = parse(temporaryFolder());
  await begin({ metadata: orvantaMetadata(root) });
  // The chosen folder is still shown, but no resolved one comes with it.
  expect(await listSessions()).toMatchObject(success([{ workingDirectory: root, resolvedWorkingDirectory: null }]));
});

test('looking at a person’s folder holds nothing else up: it may lie on a machine that does not answer', async () => {
  const { problemOf, grantFolder } = await openFolders();
  const folder = temporaryFolder();
  // A synchronous lookup would block the whole process until the disk answers, so the spy must see
  // no call while both functions still give their results.
  const heldUp = vi.spyOn(realpathSync, 'native');
  onTestFinished(() => heldUp.mockRestore());
  expect([await problemOf(folder), await grantFolder(folder)]).toEqual([null, folder]);
  expect(heldUp).not.toHaveBeenCalled();
});
