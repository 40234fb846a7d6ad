/*
 * Tests checkpoints from outside, by requests to a test box: merging, repeated keys, deletion,
 * unknown devices and the size limit. Each test opens its own box and signs people in, so chat ids
 * such as "t" can be used again. What was stored is checked through the reading routes, not in the
 * database.
 */
import { expect, test } from 'vitest';
import type { ThreadView } from '../../../src/contract/threads.ts';
import { type Ask, openTestBox } from '../open-test-box.ts';
import { testCheckpoint } from './test-checkpoint.ts';

const POST = 'POST /v1/ingest/checkpoint';
const watermarks = async (ask: Ask) => (await ask('GET /v1/reconcile/watermarks')).body;

test('a chat that arrives in halves is whole, and a later checkpoint changes only what it carries', async () => {
  const { signIn } = await openTestBox();
  const anna = await signIn('member');
  const question = { id: 'm1', at: 1000, texts: ['Сколько?', 'Срочно'] };
  const answer = { id: 'm2', role: 'assistant', at: 2000, texts: ['Пять'] } as const;
  // The second half first, as after a failure of the first.
  await anna(POST, testCheckpoint('t', { updated: 2500, messages: [answer] }));
  // `applied` counts this request alone, one message with two parts, while the watermark counts
  // the whole chat: 2 messages and 2 + 1 parts.
  expect(await anna(POST, testCheckpoint('t', { updated: 2500, messages: [question] }))).toMatchObject({
    status: 200,
    body: {
      thread_id: 't',
      applied: { thread: 'upserted', messages_upserted: 1, parts_upserted: 2 },
      watermark: { updated_ms: 2500, message_count: 2, part_count: 3 },
    },
  });
  expect(await watermarks(anna)).toEqual([{ thread_id: 't', updated_ms: 2500, message_count: 2, part_count: 3 }]);

  // The same id with one text instead of two: the parts sent with a message replace all it had.
  const shorter = { ...question, texts: ['Сколько всего?'] };
  await anna(POST, testCheckpoint('t', { updated: 3000, messages: [shorter, { id: 'm2', removed: true }] }));
  const { body: messages } = await anna('GET /v1/threads/t/messages');
  expect(messages).toMatchObject([{ info: { id: 'm1' }, parts: [{ text: 'Сколько всего?' }] }]);
  // The removed message is missing from the list but still named among the tombstones.
  expect((await anna('GET /v1/threads/t/manifest')).body).toMatchObject({
    messages: [{ id: 'm1' }],
    parts: [{ id: 'm1-0' }],
    tombstones: ['m2'],
  });

  // Sending a removed message again brings it back.
  await anna(POST, testCheckpoint('t', { messages: [answer] }));
  expect((await anna('GET /v1/threads/t/messages')).body).toMatchObject([{ parts: [{}] }, { parts: [{}] }]);
});

test('a request that is repeated with its key is applied once', async () => {
  const { signIn } = await openTestBox();
  const [anna, admin] = [await signIn('member'), await signIn('admin')];
  const key = { 'idempotency-key': 'one' };
  const first = await anna(POST, testCheckpoint('t', { title: 'Старое' }), key);
  // Changes the title in between, so that applying the first request a second time would show as
  // «Старое».
  await anna(POST, testCheckpoint('t', { title: 'Новое' }), { 'idempotency-key': 'two' });
  expect(await anna(POST, testCheckpoint('t', { title: 'Старое' }), key)).toEqual(first);
  expect((await anna('GET /v1/threads/t')).body.info.title).toBe('Новое');
  // The same key from somebody else must not bring up Anna's answer.
  await admin(POST, testCheckpoint('own'), key);
  expect(await watermarks(admin)).toMatchObject([{ thread_id: 'own' }]);
});

test('a deleted chat is gone with its subtasks, and every device that goes on writing learns of it', async () => {
  const { signIn } = await openTestBox();
  const anna = await signIn('member');
  const messages = [{ id: 'm', texts: ['Секрет'] }];
  await anna(POST, testCheckpoint('t', { messages }));
  await anna(POST, testCheckpoint('task', { messages, thread: { parent_thread_id: 't' } }));
  // Carries no more of the chat than its id.
  const tombstone = (id: string) => testCheckpoint(id, { thread: { raw: { id }, removed: true } });
  expect(await anna(POST, tombstone('t'))).toMatchObject({ status: 200, body: { applied: { thread: 'tombstoned' } } });
  // Removing a deleted chat again succeeds; only writing to it is refused.
  expect((await anna(POST, tombstone('t'))).status).toBe(200);
  // The box has never seen this chat, yet must remember that it is deleted, as the 410 below
  // shows.
  expect((await anna(POST, tombstone('overtakes'))).status).toBe(200);

  expect(await watermarks(anna)).toEqual([]);
  expect(await anna('GET /v1/threads/t')).toEqual({ status: 404, body: { error: 'not_found' } });
  expect((await anna('GET /v1/threads/t/messages')).status).toBe(404);
  expect((await anna('GET /v1/threads')).body.items).toEqual([]);
  const { items } = (await anna('GET /v1/threads?include_deleted=true')).body;
  // The subtask is deleted too, but this list leaves out chats that have a parent. Of the others
  // only the id remains.
  expect(items.map(({ info }: ThreadView) => info)).toEqual([{ id: 'overtakes' }, { id: 't' }]);
  expect((await anna('GET /v1/transcript-search?q=секрет')).body.items).toEqual([]);
  const deleted = { status: 410, body: { error: 'thread_deleted' } };
  expect(await anna(POST, testCheckpoint('t', { messages }))).toEqual(deleted);
  expect(await anna(POST, testCheckpoint('task'))).toEqual(deleted);
  expect(await anna(POST, testCheckpoint('overtakes'))).toEqual(deleted);
  // This subtask is itself new; its deleted parent is reason enough to refuse it.
  expect(await anna(POST, testCheckpoint('late task', { messages, thread: { parent_thread_id: 't' } }))).toEqual(
    deleted,
  );
  expect(await anna('PATCH /v1/threads/t', { pinned: true })).toEqual(deleted);
});

test('a chat can come from one device and live on another, which the box may not know', async () => {
  const { signIn } = await openTestBox();
  const anna = await signIn('member');
  // The checkpoint names "desktop" as the origin only, so no device of that id is recorded and the
  // view has null for it.
  expect((await anna(POST, testCheckpoint('t', { thread: { origin_device_id: 'desktop' } }))).status).toBe(200);
  expect((await anna('GET /v1/threads/t')).body).toMatchObject({ origin_device_id: 'desktop', origin_device: null });
});

test('a checkpoint that is too large is refused as such', async () => {
  const { signIn } = await openTestBox({ settings: { checkpointLimitBytes: 1000 } });
  const anna = await signIn('member');
  const sent = (letters: number) =>
    anna(POST, testCheckpoint('t', { messages: [{ id: 'm', texts: ['x'.repeat(letters)] }] }));
  // The letters alone make 1000 bytes, and the JSON around them takes the body over the limit.
  // With 100 letters it stays below.
  expect((await sent(1000)).status).toBe(413);
  expect((await sent(100)).status).toBe(200);
});
