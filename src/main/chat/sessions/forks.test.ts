/*
 * Checks how a chat is copied into one with its own folder, title and messages, and what remains
 * when a step is refused or never answers. Tests either run against an opened engine, with the
 * requests of the forks wrapped to refuse or hang at one step, or use plain stubs where no engine
 * is needed. A restart is played by building new objects over the same engine, chats root and
 * reads file, so that only what was really kept carries over.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { EngineMessage, SessionRef } from '../../../shared/engine-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { createBrowserReads } from '../../browser/browser-reads.ts';
import { GrantedFolders } from '../../engine/permissions/granted-folders.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { createTestLog } from '../../server/test-log.ts';
import { type EngineRequests, listEngineSessions, sessionPath } from '../engine-requests.ts';
import { openEngineChats } from '../test-engine-chats.ts';
import { createForks, type ForksDeps } from './forks.ts';
import { createKnownChats } from './known-chats.ts';
import { createSessionList } from './session-list.ts';

/**
 * Two stores opened on one path share nothing but the file, so a second one shows what the first
 * has saved.
 */
const openReads = (file = join(temporaryFolder(), 'reads.json')) =>
  createBrowserReads({ file, onChange() {}, logger: createTestLog().logger });

/**
 * The folder needn't exist: the test that uses this chat expects a refusal before anything is
 * copied.
 */
const CHAT = { sessionID: 'chat', directory: '/chat', workingDirectory: null };

/** Forks without an engine, as far as they need none. */
function forksWith(deps: Partial<ForksDeps>) {
  const { logger } = createTestLog();
  // A call that a test didn't provide for comes back as this refusal, and its reason then shows up
  // in the compared result.
  const unwanted = async () => refusal('not expected');
  return createForks({
    requests: { ask: unwanted, send: async () => ({ ...refusal('not expected'), cause: 'fault' }) },
    knownChats: createKnownChats(),
    chatsRoot: '/chats',
    folderBarrier: async () => null,
    // Null stays null, and '/work' becomes '/real/work', so a test can tell the chosen folder from
    // the resolved one.
    grantFolder: async (folder) => folder && `/real${folder}`,
    loadMessages: unwanted,
    createSession: unwanted,
    boxThreads: { messages: unwanted },
    shareFiles() {},
    recordFork() {},
    engineDeletions: { remember() {}, forget: () => true, has: () => false },
    browserReads: openReads(),
    logger,
    ...deps,
  });
}

/**
 * The change reaches only the requests that the forks make. The helpers below keep the plain ones,
 * so they can still look at the engine while a step of the fork hangs or is refused.
 */
async function openForks(change: (requests: EngineRequests) => EngineRequests = (requests) => requests) {
  const { engine, chatsRoot, requests, knownChats, ...chats } = await openEngineChats();
  await engine.ensureRunning();
  const ask = async (...asked: Parameters<EngineRequests['ask']>) => {
    const answered = await requests.ask(...asked);
    if (!answered.ok) throw new Error(answered.reason);
    return answered.value;
  };
  const messagesOf = async ({ sessionID, directory }: SessionRef) => {
    const path = `${sessionPath(sessionID)}/message`;
    return (await ask('to load', { method: 'GET', path, query: { directory } })) as readonly EngineMessage[];
  };
  /** A chat with two notes and a file. */
  const begin = async (title: string) => {
    const chat = await chats.begin({ title });
    const { sessionID, directory } = chat;
    writeFileSync(join(directory, 'числа.txt'), '1');
    for (const text of ['раз', 'два']) {
      // With noReply the engine only stores the note, so the chat holds exactly these two
      // messages.
      const body = { noReply: true, parts: [{ type: 'text', text }] };
      const path = `${sessionPath(sessionID)}/message`;
      await ask('the note', { method: 'POST', path, query: { directory }, body });
    }
    // A fork takes its working folder from the request and not from the source's metadata, so it
    // has to be given here.
    return { ...chat, workingDirectory: '/work' };
  };
  const sessions = async () => {
    const listed = await listEngineSessions(requests);
    return listed.ok ? listed.value : [];
  };
  /** Chats that nobody is shown, and that the next start removes. */
  const deletions = new Set<string>();
  const readsFile = join(temporaryFolder(), 'reads.json');
  const reads = openReads(readsFile);
  const deps: Partial<ForksDeps> = {
    requests: change(requests),
    chatsRoot,
    engineDeletions: {
      remember: (id) => void deletions.add(id),
      // The result counts: a fork is only reported as made when forget gives true, which a set
      // does only for an id that it held.
      forget: (id) => deletions.delete(id),
      has: (id) => deletions.has(id),
    },
    loadMessages: async (session) => success(await messagesOf(session)),
    browserReads: reads,
  };
  const forks = forksWith({ ...deps, knownChats });
  // Gets a register of known chats of its own. With the one of the hung run, finishForks would see
  // a folder still in the making and return at once.
  const nextRun = () => forksWith({ ...deps, browserReads: openReads(readsFile) });
  /** As the next start finds it. */
  const hasRead = (id: unknown) => openReads(readsFile).hasRead(String(id));
  const listAnew = () => {
    const none = { list: () => [] };
    const others = { grantedFolders: new GrantedFolders(), engineDeletions: none, deletedElsewhere: none };
    const parts = { requests, knownChats: createKnownChats(), chatsRoot, browserReads: openReads(readsFile) };
    return createSessionList({ ...parts, ...others }).listSessions();
  };
  const folders = () => readdirSync(chatsRoot, { withFileTypes: true }).filter((entry) => entry.isDirectory());
  const inMaking = () => knownChats.foldersInMaking().length;
  return {
    ...{ forks, nextRun, inMaking, begin, sessions, messagesOf, folders, deletions },
    ...{ reads, readsFile, hasRead, listAnew, requests },
  };
}

test('a fork goes its own way, with the files and messages that its source had, and a name of its own', async () => {
  const { forks, inMaking, begin, sessions, messagesOf, folders, deletions } = await openForks();
  const chat = await begin('Отчёт');
  // The extra files draw out the copying, so that polling every millisecond can catch the new
  // folder while it is still being filled.
  for (let file = 0; file < 50; file += 1) writeFileSync(join(chat.directory, `${file}`), '');

  const forking = forks.forkSession(chat);
  await vi.waitFor(() => expect(folders()).toHaveLength(2), { interval: 1 });
  // Otherwise it would be cleared away while it is filled.
  expect(inMaking()).toBe(1);
  const fork = await forking;
  if (!fork.ok) throw new Error(fork.reason);
  const { id, directory } = fork.value;
  expect(fork.value).toMatchObject({ workingDirectory: '/work', resolvedWorkingDirectory: '/real/work' });
  expect([inMaking(), deletions.size]).toEqual([0, 0]);

  // A change to the source after the fork must not show in the copy.
  writeFileSync(join(chat.directory, 'числа.txt'), '2');
  expect(readFileSync(join(directory, 'числа.txt'), 'utf8')).toBe('1');
  expect(await messagesOf({ sessionID: id, directory })).toMatchObject([
    { parts: [{ text: 'раз' }] },
    { parts: [{ text: 'два' }] },
  ]);
  expect((await sessions()).find((session) => session.id === id)).toMatchObject({
    title: 'Отчёт (ветка #1)',
    directory,
    metadata: { orvanta: { workingDirectory: '/work' } },
  });

  // One fork is of the source, the other of its first fork. Renaming runs one at a time, so the
  // second sees the title that the first has set: they become #2 and #3 and not both #2. Which
  // gets which isn't fixed, hence the sorting.
  await Promise.all([forks.forkSession(chat), forks.forkSession({ ...chat, sessionID: id, directory })]);
  const titles = (await sessions()).map(({ title }) => title);
  expect(titles.toSorted()).toEqual(['Отчёт', 'Отчёт (ветка #1)', 'Отчёт (ветка #2)', 'Отчёт (ветка #3)']);
});

test('a fork ends before the message it was asked at, which must be one of the chat', async () => {
  const { forks, begin, sessions, messagesOf } = await openForks();
  const [chat, other] = [await begin('Отчёт'), await begin('Письмо')];
  const second = async (session: SessionRef) => String((await messagesOf(session))[1]?.info.id);
  // The message belongs to the other chat. The refusal comes before a folder or session is made,
  // so there are still two chats afterwards.
  expect(await forks.forkSession({ ...chat, messageID: await second(other) })).toEqual({
    ok: false,
    reason: 'Fork point is not a message of this chat',
  });
  expect(await sessions()).toHaveLength(2);
  // The fork point itself is left out: asked at the second note, the copy holds only the first.
  const fork = await forks.forkSession({ ...chat, messageID: await second(chat) });
  if (!fork.ok) throw new Error(fork.reason);
  const { id: sessionID, directory } = fork.value;
  expect(await messagesOf({ sessionID, directory })).toMatchObject([{ parts: [{ text: 'раз' }] }]);
});

test('until a fork has left the folder of its source it counts as deleted, in case that never happens', async () => {
  let isCopied = false;
  const { forks, begin, sessions, folders, deletions, reads, hasRead } = await openForks((requests) => ({
    ...requests,
    async ask(what, request) {
      // The folder of the source and that of the copy must both be there before the engine is
      // asked, so that a run cut off while copying has made no chat yet.
      if (what === 'to fork the session') isCopied = folders().length === 2;
      // The move never answers, as if the program had ended at this step. The forks then neither
      // forget the deletion nor clean up.
      return what === 'to move the fork into its own folder' ? new Promise(() => {}) : requests.ask(what, request);
    },
  }));
  const chat = await begin('Отчёт');
  reads.markRead(chat.sessionID);
  void forks.forkSession(chat);
  // Remembering the deletion and passing on the read mark happen without a wait between them, so
  // once the first is seen the second is done as well.
  await vi.waitFor(() => expect(deletions.size).toBe(1));
  const fork = (await sessions()).find(({ id }) => id !== chat.sessionID);
  expect([...deletions]).toEqual([fork?.id]);
  expect(isCopied).toBe(true);
  // The engine may move it all the same: from then on it would be a chat like any other.
  expect(hasRead(fork?.id)).toBe(true);
});

test('a fork that the engine makes after the program was killed gets its own folder at the next start', async () => {
  const { forks, nextRun, begin, sessions, reads, hasRead } = await openForks((requests) => ({
    ...requests,
    async ask(what, request) {
      // The engine does make the fork, but its answer never arrives. The first run therefore never
      // learns the id and can't note it as deleted, pass on the read mark or move it.
      const answered = await requests.ask(what, request);
      return what === 'to fork the session' ? new Promise(() => {}) : answered;
    },
  }));
  const chat = await begin('Отчёт');
  reads.markRead(chat.sessionID);
  void forks.forkSession(chat);
  await vi.waitFor(async () => expect(await sessions()).toHaveLength(2));
  // The stranded fork is known by sharing its folder with an older chat and by a title in the
  // engine's form for forks. It then gets the read mark, a copied folder, the move and a numbered
  // title, in that order.
  await nextRun().finishForks();
  const fork = (await sessions()).find(({ id }) => id !== chat.sessionID);
  expect(hasRead(fork?.id)).toBe(true);
  expect(fork?.title).toBe('Отчёт (ветка #1)');
  expect(fork?.directory).not.toBe(chat.directory);
  expect(readFileSync(join(String(fork?.directory), 'числа.txt'), 'utf8')).toBe('1');
  // The oldest chat in a folder counts as the source, so this one must keep both its title and its
  // folder.
  expect((await sessions()).find(({ id }) => id === chat.sessionID)).toMatchObject({
    title: 'Отчёт',
    directory: chat.directory,
  });
});

test('whoever finds a fork in the list before it has a folder of its own finds it marked as its source', async () => {
  const { begin, sessions, reads, hasRead, listAnew, requests } = await openForks();
  const [chat, unread] = [await begin('Отчёт'), await begin('Письмо')];
  reads.markRead(chat.sessionID);
  // Asked of the engine directly, so these forks stay in the folders of their sources and nothing
  // has been noted about them.
  for (const { sessionID, directory } of [chat, unread]) {
    const path = `${sessionPath(sessionID)}/fork`;
    await requests.ask('to fork', { method: 'POST', path, query: { directory }, body: {} });
  }
  // Listing alone has to save the marks, as finishForks isn't called here.
  await listAnew();
  const forks = (await sessions()).filter(({ title }) => String(title).includes('fork'));
  // Each pair tells whether the fork lies in the folder of the read chat and whether it counts as
  // read. The two must agree, so a mark comes from the fork's own source and not from just any
  // chat.
  expect(forks.map(({ id, directory }) => [directory === chat.directory, hasRead(id)]).toSorted()).toEqual([
    [false, false],
    [true, true],
  ]);
});

test('a fork that gets no folder of its own leaves nothing behind', async () => {
  let refused = '';
  const { forks, inMaking, begin, sessions, folders, deletions } = await openForks((requests) => ({
    ...requests,
    // The name is looked up at each request, so the loop below can move the refusal from one step
    // to the next with the same forks.
    ask: async (what, request) => (what === refused ? refusal(what) : requests.ask(what, request)),
  }));
  const chat = await begin('Отчёт');
  // Assigns the outer variable instead of declaring one. At the first refusal the fork still lies
  // in the folder of its source, at the second it has already moved. Either way the session is
  // deleted and the new folder removed.
  for (refused of ['to move the fork into its own folder', 'to hand the fork its working folder']) {
    expect(await forks.forkSession(chat)).toEqual({ ok: false, reason: refused });
    expect([await sessions(), folders()]).toMatchObject([[{ title: 'Отчёт' }], [{}]]);
    expect([inMaking(), deletions.size]).toEqual([0, 0]);
  }
});

test('no copy stays of a chat that has read pages, when that can not be kept of the copy', async () => {
  const { forks, begin, sessions, folders, reads, readsFile } = await openForks();
  const [chat, unread] = [await begin('Отчёт'), await begin('Письмо')];
  reads.markRead(chat.sessionID);
  // A directory in the place of the store's temporary file makes saving fail. The read mark can't
  // be passed on, so the fork that the engine has already made is deleted again.
  mkdirSync(`${readsFile}.tmp`);
  expect(await forks.forkSession(chat)).toMatchObject({ reason: expect.stringContaining('записать её на диск') });
  expect([(await sessions()).length, folders().length]).toEqual([2, 2]);
  // An unread chat has no mark to pass on, so its fork succeeds although the store still can't
  // save.
  expect(await forks.forkSession(unread)).toMatchObject({ ok: true });
});

test('no copy is made of a temporary chat, nor in a folder where the engine may not work', async () => {
  const knownChats = createKnownChats();
  knownChats.noteTemporary('secret');
  const barrier = refusal('Папка меняет правила');
  const forks = forksWith({ knownChats, folderBarrier: async () => barrier });
  expect(await forks.forkSession(CHAT)).toEqual(barrier);
  // The barrier would refuse this one too, but whether the chat is temporary is checked first, so
  // that reason is the one given.
  expect(await forks.forkSession({ ...CHAT, sessionID: 'secret' })).toMatchObject({
    reason: 'A temporary chat cannot be forked into an ordinary one.',
  });
});

test('a chat of the server goes on here, and is known to come from there once there is one', async () => {
  const recordFork = vi.fn();
  const created = { id: 'new', directory: '/new', workingDirectory: null, resolvedWorkingDirectory: null, title: null };
  const createSession = vi.fn(async () => success(created));
  // Only the first call is refused, later ones fall back to the created chat. The cast is needed
  // because the mock's type knows nothing but success.
  createSession.mockResolvedValueOnce(refusal('down') as never);
  const forks = forksWith({ createSession, recordFork });
  const fork = { workingDirectory: null, parentThreadId: 'thread', forkedFromMessageId: 'message' };
  expect(await forks.forkThread(fork)).toEqual(refusal('down'));
  // Without a created chat there is no id to record the origin under.
  expect(recordFork).not.toHaveBeenCalled();
  expect(await forks.forkThread(fork)).toEqual(success(created));
  // Two attempts leave one record, made under the id of the new chat.
  expect(recordFork).toHaveBeenCalledExactlyOnceWith('new', 'thread', 'message');
});
