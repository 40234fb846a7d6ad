/*
 * Runs whole account blocks against a test server and puts them through suspension, server
 * outages, restarts and disposal. The tests judge by what the outside sees: the requests that the
 * server recorded, the notices collected in `told`, the log lines and the files left in the data
 * folder. An outage begins with `box.fail` and lasts until the function it returned is called. A
 * restart is played by disposing of one block and opening another on the same server and data
 * folder. Waiting periods pass by skipping the test clock rather than in real time.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { boxArtifacts } from '../server/library/box-artifacts.ts';
import { addSkill, startTestBox } from '../server/test-box.ts';
import { takeApart } from './teardown.ts';
import { openTestAccount } from './test-account.ts';
import { openTestChat, PATIENCE } from './test-chat.ts';

test('a suspended account asks the server nothing and nobody to sign in, and goes on where it was', async () => {
  const { block, box, prompts, paths } = await openTestAccount();
  const { threads, files, skills, artifacts, chat } = block;
  // As it starts, it looks at the dashboards and at what the person may use.
  await vi.waitFor(() => {
    const answered = box.requests().flatMap(({ path, status }) => (status === 200 ? path : []));
    expect(answered).toEqual(expect.arrayContaining(['/v1/artifacts?limit=200', '/v1/skills']));
  });
  block.suspend(false);
  // Counted only after the start has settled and the gate is closed, so that any further request
  // must come from the calls below.
  const before = box.requests().length;
  expect(await threads.listThreads({})).toEqual({ ok: false, reason: 'no_session' });
  expect(await files.list({})).toEqual({ ok: false, reason: 'unreachable' });
  expect(await files.postBytes('/v1/files', new Uint8Array(), {}, 1000)).toEqual({ outcome: 'no_session' });
  expect(await artifacts.list()).toEqual({ ok: false, reason: 'unreachable' });
  expect([(await skills.list()).ok, (await chat.models()).ok]).toEqual([false, false]);
  // Unlike the reads above, an edit does not fail while suspended: it is accepted as queued and
  // waits in the ledger.
  const edit = await threads.patchThread({ id: 'chat', patch: { pinned: true } });
  expect(edit).toEqual({ ok: true, value: { state: 'queued' } });
  expect([box.requests().length, prompts.mock.calls.length]).toEqual([before, 0]);

  // Puts the queued edit on the disk at once, so that the ledger can be read on the next line.
  block.saveNow();
  expect(JSON.parse(readFileSync(paths.threadLedger, 'utf8')).patches).toEqual([
    { threadID: 'chat', patch: { pinned: true } },
  ]);
  // The same block goes on working after this; nothing is built anew.
  block.resume();
  expect(await threads.listThreads({})).toMatchObject({ ok: true, value: { items: [] } });
});

test('whoever comes back to an engine that has run on hears that it does', async () => {
  const { block, told } = await openTestAccount();
  await block.engine.ensureRunning();
  block.suspend(false);
  // The engine was already ready, so the notice has to be repeated by resume itself: no change of
  // state would bring it.
  told.length = 0;
  block.resume();
  expect(told).toContain('engineState ready');
});

test('what was being written in a chat, or replaced there, is kept when the account ends, and goes with the chat', async () => {
  const { block, paths } = await openTestAccount();
  const unsent = { text: 'Черновик', edits: {}, outgoing: [] };
  const replaced = { after: null, isAskedAnew: false, messages: [{ info: { id: 'question' }, parts: [] }] };
  for (const place of ['left', 'deleted']) {
    block.unsentTexts.note({ place, unsent });
    await block.earlierVariants.keep(place, replaced, []);
  }
  // Both chats have a draft and a replaced answer by now; deleting one must take both away and
  // leave the other's untouched.
  await block.chat.deleteSession({ sessionID: 'deleted', directory: '' });
  // Disposal flushes the unsent texts as one of its steps, so the test needs no saveNow before it
  // reads the file.
  await block.dispose();
  expect(JSON.parse(readFileSync(paths.unsentTexts, 'utf8'))).toEqual({ left: unsent });
  expect(readdirSync(paths.earlierVariants)).toEqual(['left']);
});

test('an engine that the server keeps from starting starts by itself once the server answers', async () => {
  const { block, box, clock, told } = await openTestAccount();
  // While this lasts, every /v1 request is answered with 503, so the first start of the engine is
  // rejected.
  const mend = box.fail('* /v1/*', { status: 503 });
  await expect(block.engine.ensureRunning()).rejects.toThrow();
  mend();
  // Each poll moves the clock on by a minute, so that a wait before the next attempt runs out.
  // Polling every 50 ms for up to 15 s leaves real time for the engine to come up.
  const toldInTime = () => {
    clock.skip(60_000);
    return told;
  };
  await vi.waitFor(() => expect(toldInTime()).toContain('engineState ready'), { interval: 50, timeout: 15_000 });
});

test('a skill that is switched off stays away from the engine, also after the next start of the program', async () => {
  const server = await startTestBox();
  const admin = await server.signIn('admin');
  const offer = await addSkill(admin, 'offer');
  await addSkill(admin, 'report');
  const { block, dataFolder } = await openTestAccount(server);
  await block.skills.setEnabled({ id: offer, enabled: false });
  await block.dispose();
  // The same server and data folder stand for the next start of the program: the choice has to
  // come from the disk.
  const next = await openTestAccount(server, dataFolder);
  await next.block.engine.ensureRunning();
  expect(next.block.engine.provisionedSkills().map(({ name }) => name)).toEqual(['report']);
});

test('a skill that was switched off stays away while the server tells the skills, but not the person’s shelf', async () => {
  const server = await startTestBox();
  const offer = await addSkill(await server.signIn('admin'), 'offer');
  const { block, dataFolder } = await openTestAccount(server);
  await block.skills.list();
  await block.skills.setEnabled({ id: offer, enabled: false });
  await block.dispose();
  // Only the person's shelf fails here; the server's other answers still arrive, so the block must
  // rely on what it remembered of the skill.
  server.box.fail('GET /v1/me/skills', { status: 503 });
  const next = await openTestAccount(server, dataFolder);
  await next.block.skills.apply();
  expect(next.block.engine.provisionedSkills()).toEqual([]);
  // The empty list above could also mean that nothing was provisioned yet; this line shows that it
  // was done, with no skill.
  expect(next.lines).toContain('Provisioned 0 skill(s) from the box');
});

test('a skill that is switched on while the server is away stops no engine, and reaches it later', async () => {
  const server = await startTestBox();
  const offer = await addSkill(await server.signIn('admin'), 'offer');
  const { block, box, clock } = await openTestAccount(server);
  await block.skills.setEnabled({ id: offer, enabled: false });
  await block.engine.ensureRunning();
  const mend = box.fail('* /v1/*', { status: 503 });
  // Switching succeeds without the server, while applying the change cannot, since that needs the
  // server's answer.
  expect((await block.skills.setEnabled({ id: offer, enabled: true })).ok).toBe(true);
  expect((await block.skills.apply()).ok).toBe(false);
  // Generation 1 shows that the engine is still the one first started: the failed apply has not
  // restarted it.
  expect(block.engine.currentState()).toMatchObject({ status: 'ready', generation: 1 });
  mend();
  const provisioned = () => {
    clock.skip(60_000);
    return block.engine.provisionedSkills().map(({ name }) => name);
  };
  await vi.waitFor(() => expect(provisioned()).toEqual(['offer']), { interval: 50, timeout: 15_000 });
});

test('once the server answers again, the dashboards are kept for its next outage; one that it cannot give is let be', async () => {
  const server = await startTestBox({ examples: true });
  const { box } = server;
  const owner = boxArtifacts(await server.signIn());
  const broken = await owner.create({ spec: { title: 'Не читается' } });
  if (broken.kind !== 'saved') throw new Error(broken.kind);
  const listed = await owner.list();
  // All dashboards but the broken one. If the server lists four, three can be kept, and the
  // snapshot folder holds four entries with the index.
  const whole = listed.ok ? listed.value.length - 1 : 0;
  const brokenVersion = `/v1/artifacts/${broken.view.artifact.id}/versions/1`;
  box.fail(`GET ${brokenVersion}`, { status: 500 });
  // The list fails from before the account opens, so its first refresh can keep nothing and the
  // list below has no snapshots to fall back on.
  const mend = box.fail('GET /v1/artifacts', { status: 503 });
  const { block, paths, clock } = await openTestAccount(server);
  expect(await block.artifacts.list()).toEqual({ ok: false, reason: 'unreachable' });
  mend();
  // Any answered request will do: it lets the gate notice that the server is back, which sets off
  // the refresh of the snapshots.
  await block.files.list({});
  // It may have been told before, when something else was answered.
  clock.skip(30_000);
  // With their index.
  await vi.waitFor(() => expect(readdirSync(paths.dashboardSnapshots)).toHaveLength(whole + 1), 10_000);
  await block.artifacts.list(200);
  // The second outage: now the list comes from the snapshots, marked as offline and without the
  // broken dashboard.
  box.fail('GET /v1/artifacts', { status: 503 });
  await vi.waitFor(async () =>
    expect(await block.artifacts.list()).toMatchObject({ ok: true, offline: true, value: { length: whole } }),
  );
  // One failed attempt is all: neither the later listing nor the second outage asks for the broken
  // version again.
  expect(box.requests().filter(({ path }) => path === brokenVersion)).toHaveLength(1);
});

test('with every message, the server is looked at, and the browser hears of the turn', async () => {
  const account = await openTestAccount();
  const chat = await openTestChat(account);
  const told = () => account.told.filter((what) => /boxSeen|turn/.test(what));
  // Opening a chat is no turn yet; the notices begin with the first message.
  expect(told()).toEqual([]);
  await chat.send('Привет');
  expect(told()).toEqual(['boxSeen', 'turnStarted']);
  await chat.answer();
  expect(told()).toEqual(['boxSeen', 'turnStarted', 'turnEnded']);
});

test('the browser hears of the end of a turn also where the engine has told of it unheard', async () => {
  const account = await openTestAccount();
  const { engine, chat } = account.block;
  const { send, sessionID, directory } = await openTestChat(account);
  await send('длинно 100000');
  // The answer must be under way before the events are cut off, or there would be no running turn
  // whose end could be missed.
  await vi.waitFor(() => expect(account.events.some(({ type }) => type === 'message.part.delta')).toBe(true), PATIENCE);
  // Subscribed before the signal goes out, so that the gap cannot pass unnoticed.
  const deaf = new Promise((resolve) => void engine.onGap(resolve));
  process.kill(JSON.parse(readFileSync(account.lockFile, 'utf8')).pid, 'SIGUSR2');
  await deaf;
  // The turn ends while events go unheard, so its notice has to come from the status check made
  // when the engine's events resume.
  await chat.abort({ sessionID, directory });
  await vi.waitFor(() => expect(account.told).toContain('turnEnded'), PATIENCE);
});

test('a chat that is deleted and a temporary one that is over are told of alike', async () => {
  const account = await openTestAccount();
  const { chat } = account.block;
  const gone = () => account.told.filter((what) => what === 'chatGone').length;
  expect(await chat.deleteSession(await openTestChat(account))).toMatchObject({ ok: true });
  expect(gone()).toBe(1);
  expect(await chat.discardTemporary(await openTestChat(account, 'practice', true))).toBe(true);
  // A lower bound, as discarding may tell of the same chat more than once.
  expect(gone()).toBeGreaterThan(1);
});

test('an account is taken apart once, and its engine ends without a word to the window', async () => {
  const { block, lines, told } = await openTestAccount();
  await block.engine.ensureRunning();
  expect(told).toContain('engineState ready');
  told.length = 0;
  // Both calls share one promise, so the steps run once and each log line appears once.
  await Promise.all([block.dispose(), block.dispose()]);
  expect(lines.filter((line) => line.startsWith('Account block'))).toEqual([
    'Account block: disposing',
    'Account block: engine stopped',
    'Account block: disposed',
  ]);
  // The window's subscriptions are ended before the engine is stopped, so its last change of state
  // reaches nobody.
  expect(told.join()).not.toContain('engineState');
  expect(() => block.engine.client()).toThrow('not ready');
});

test('a step that fails keeps no other from being taken', async () => {
  const taken: number[] = [];
  const fails = (step: number) => async () => {
    taken.push(step);
    throw new Error(`step ${step}`);
  };
  // The caller gets the first error, yet the steps after it still run, in order, be they
  // asynchronous or not.
  await expect(takeApart([fails(1), fails(2), () => taken.push(3)])).rejects.toThrow('step 1');
  expect(taken).toEqual([1, 2, 3]);
});
