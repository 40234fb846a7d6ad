/*
 * Drives deferred tasks from end to end: a chat prompt makes the agent create one, the account's
 * clock is skipped forward, and the results are read from the chat, the task board, the notices
 * and the file of scheduled tasks. The tests cover a task's whole life, from being refused or
 * firing to being stopped, paused at sign-out or ended with its chat. Whatever depends on the
 * engine or the server is awaited with waitFor, because it happens in real time.
 */
import { readFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { boxCheckpointPoster } from '../server/sync/checkpoint-delivery.ts';
import { buildTombstone } from '../server/sync/checkpoint-envelope.ts';
import { addSkill, administer, startTestBox } from '../server/test-box.ts';
import { openTestAccount, type TestAccount } from './test-account.ts';
import { openTestChat, PATIENCE } from './test-chat.ts';

const stored = ({ paths }: TestAccount) => JSON.parse(readFileSync(paths.scheduledTasks, 'utf8')).tasks;
const create = (fields: object) =>
  `вызови deferred_task_create ${JSON.stringify({ title: 'Сводка', prompt: 'Таблица, пожалуйста', ...fields })}`;

test('a prompt that the agent puts off comes back to its chat in time, and the person hears of it', async () => {
  const account = await openTestAccount();
  const { block, clock, told } = account;
  const chat = await openTestChat(account);
  await chat.send(create({ inMinutes: 1 }));
  expect(await chat.answer()).toMatch(/Задача «Сводка» поставлена: сработает через 1 минуту \(id [0-9a-f]{8}\)\./);
  expect(block.tasks.board()).toMatchObject({ scheduled: [{ title: 'Сводка', next: 'через 1 минуту' }] });
  // Empties the list in place, so that only notices from the firing onwards are counted below.
  told.length = 0;

  // One minute, just what inMinutes: 1 asked for, passes without real waiting.
  clock.skip(60_000);
  expect(await chat.answer(2)).toContain('|');
  const history = await block.chat.loadMessages(chat);
  // The fired task comes into the chat as a message of the user's, so the last of those is the one
  // to look at.
  const asked = history.ok ? history.value.filter(({ info }) => info.role === 'user').at(-1) : undefined;
  expect(asked?.parts).toMatchObject([
    {
      text: 'Сработала отложенная задача «Сводка».\n\nТаблица, пожалуйста',
      metadata: { orvantaNote: 'task-fired', orvantaNoteLabel: 'Сработала задача «Сводка»' },
    },
  ]);
  expect(told.filter((word) => word.startsWith('taskNotice'))).toEqual(['taskNotice fired', 'taskNotice completed']);
  // A task that runs once is gone from the file after its run.
  expect(stored(account)).toEqual([]);
});

test('nobody is promised a task where it could not run', async () => {
  const account = await openTestAccount();
  const chat = await openTestChat(account);
  // With this prefix the call comes from a subtask rather than from the chat itself.
  await chat.send(`подзадача: ${create({ inMinutes: 5 })}`);
  expect(await chat.answer()).toContain('can only be created from the chat itself');
  const temporary = await openTestChat(account, 'practice', true);
  await temporary.send(create({ inMinutes: 5 }));
  expect(await temporary.answer()).toContain('This chat is temporary');
  // Neither refusal may leave a task behind on the board.
  expect(account.block.tasks.board()).toEqual({ scheduled: [] });
});

test('a task that the person stops is gone at once, and the chat says so when it has time', async () => {
  const account = await openTestAccount();
  const { block, clock } = account;
  const chat = await openTestChat(account);
  await chat.send(create({ cron: '0 9 * * 1-5' }));
  expect(await chat.answer()).toContain('Регулярная задача «Сводка» поставлена: по будням в 9:00');
  const { id } = block.tasks.board().scheduled[0]!;
  expect(await block.tasks.command({ sessionID: chat.sessionID, id, command: 'stop' })).toEqual({
    ok: true,
    value: null,
  });
  expect(block.tasks.board()).toEqual({ scheduled: [] });
  // The board is empty at once, but the note in the chat comes later. Each try therefore moves the
  // clock on by another two seconds before it looks.
  await vi.waitFor(async () => {
    clock.skip(2000);
    const history = await block.chat.loadMessages(chat);
    const parts = history.ok ? history.value.flatMap((message) => message.parts) : [];
    expect(parts).toContainEqual(
      expect.objectContaining({ text: 'Вы остановили задачу «Сводка» (по будням в 9:00)', synthetic: true }),
    );
  }, PATIENCE);
  expect(await chat.answer(2)).not.toBe('');
});

test('tasks wait while the person is signed out, and the next run of the program finds them', async () => {
  const account = await openTestAccount();
  const chat = await openTestChat(account);
  await chat.send(create({ everyMinutes: 90 }));
  await chat.answer();
  account.block.suspend(false);
  // The pause is in the file together with its cause, and resume makes the task active again.
  expect(stored(account)).toMatchObject([{ status: 'paused', pausedFor: 'sign-out' }]);
  account.block.resume();
  expect(stored(account)).toMatchObject([{ status: 'active' }]);
  account.block.suspend(true);
  await account.block.dispose();
  // Only the data folder is carried over and the server is a new one, so the task must have been
  // found on the device.
  const next = await openTestAccount(undefined, account.dataFolder);
  expect(next.block.tasks.list(chat.sessionID)).toMatchObject([{ schedule: 'каждые 90 минут', status: 'active' }]);
});

test('a message beside a run neither waits for it nor cuts it off, though the engine should start anew', async () => {
  const server = await startTestBox();
  const account = await openTestAccount(server);
  const { block, clock, events } = account;
  const admin = await server.signIn('admin');
  const id = await addSkill(admin, 'offer');
  const [chat, other] = [await openTestChat(account), await openTestChat(account)];
  // The long answer keeps the run going while the other chat sends its message.
  await chat.send(create({ inMinutes: 1, prompt: 'длинно 100000' }));
  await chat.answer();
  // The window follows the turns of the chats that are open in it.
  block.chat.reportActiveTurns([]);
  events.length = 0;
  clock.skip(60_000);
  // The first piece of streamed text proves that the run is under way; before that there would be
  // nothing to cut off.
  await vi.waitFor(() => expect(events.some(({ type }) => type === 'message.part.delta')).toBe(true), PATIENCE);
  // Switching the skill off changes what the engine works with, which calls for a new start of it.
  await administer(admin, { operation: 'skillUpdate', params: { id }, body: { enabled: false } });
  // The message is refused at once with a request to wait for the answer, and the run is still
  // going afterwards.
  expect(await other.prompt('Привет')).toMatchObject({ reason: expect.stringContaining('Дождитесь ответа') });
  expect(block.tasks.board().scheduled).toMatchObject([{ status: 'running' }]);
});

test('the tasks of a chat end when it is deleted on another device', async () => {
  const server = await startTestBox();
  const account = await openTestAccount(server);
  const { block, told } = account;
  const chat = await openTestChat(account);
  await chat.send(create({ everyMinutes: 90 }));
  await chat.answer();
  // The chat has to be on the server before another device can delete it there.
  await vi.waitFor(() => expect(told).toContain('threadSynced'), PATIENCE);
  // The device id differs from the one that the test account runs under, so the deletion counts as
  // another device's.
  const tombstone = await buildTombstone(chat.sessionID, { id: 'other', platform: 'linux' });
  await boxCheckpointPoster(await server.signIn()).post(tombstone, 'deletion');
  // The deletion on the server hasn't touched the task yet. It ends after the next message in the
  // chat.
  expect(block.tasks.board().scheduled).toHaveLength(1);
  await chat.send('Ещё');
  await vi.waitFor(() => expect(block.tasks.board().scheduled).toEqual([]), PATIENCE);
});
