/*
 * Checks lists of chats, their groups, unread marks and search through the box's own HTTP
 * interface. Each test opens a box and signs in by role, which gives an ask function bound to that
 * person. Chats come in as checkpoints through send, and what the box made of them is read back by
 * list or by a direct request. Several tests sign in a second person to show that one's chats and
 * groups stay out of another's reach.
 */
import { expect, test } from 'vitest';
import type { ThreadView } from '../../../src/contract/threads.ts';
import { snippetPieces } from '../../../src/contract/transcript-snippet.ts';
import { type Ask, openTestBox } from '../open-test-box.ts';
import { testCheckpoint } from './test-checkpoint.ts';

/**
 * Sends the chats one after another, and stops the test at the first that isn't accepted.
 */
const send = async (ask: Ask, ...chats: Parameters<typeof testCheckpoint>[]) => {
  for (const chat of chats) expect((await ask('POST /v1/ingest/checkpoint', testCheckpoint(...chat))).status).toBe(200);
};

/**
 * Gives the ids and the next cursor, or the error body when refused, so that a test can compare
 * either with toEqual.
 */
const list = async (ask: Ask, query = {}) => {
  const { status, body } = await ask(`GET /v1/threads?${new URLSearchParams(query)}`);
  return status === 200 ? { ids: body.items.map(({ id }: { id: string }) => id), next: body.next_cursor } : body;
};

const newGroup = async (ask: Ask, name = 'Группа') =>
  (await ask('POST /v1/thread-groups', { name, color: 'red' })).body.id as string;

test('titles are sorted and found as Russian readers expect', async () => {
  const { signIn } = await openTestBox();
  const anna = await signIn('member');
  const titles = ['яблоки', 'Ёлка на работе', 'excel', 'Отчёт за январь', 'жалоба', '10 писем', 'Ель'];
  // The title serves as the id too, so the lists of ids below read as titles.
  await send(anna, ...titles.map((title): [string, object] => [title, { title }]));
  // Digits come first, then Cyrillic, then Latin, whatever the case. Ё counts as Е: «Ёлка» and
  // «Ель» agree up to the third letter, where к precedes ь.
  expect((await list(anna, { sort: 'title', dir: 'asc' })).ids).toEqual([
    '10 писем',
    'Ёлка на работе',
    'Ель',
    'жалоба',
    'Отчёт за январь',
    'яблоки',
    'excel',
  ]);
  // Words may come in another order, cut short, in another case and with е for ё.
  expect((await list(anna, { q: 'ЯНВ отчет' })).ids).toEqual(['Отчёт за январь']);
  expect((await list(anna, { q: 'EXCEL' })).ids).toEqual(['excel']);
  // The percent sign is an ordinary character here; as a wildcard it would find every chat.
  expect((await list(anna, { q: '%' })).ids).toEqual([]);

  // A title made of control characters must be accepted and still have a place in the order, here
  // the first.
  await send(anna, ['not a text', { title: '\u0001'.repeat(300) }]);
  expect((await list(anna, { sort: 'title', dir: 'asc', limit: 1 })).ids).toEqual(['not a text']);
});

test('a page goes on where the one before ended, whatever moved meanwhile', async () => {
  const { signIn } = await openTestBox();
  const anna = await signIn('member');
  // The times run from 1000 to 5000, so t5 is the newest and heads the list.
  await send(anna, ...[1, 2, 3, 4, 5].map((day): [string, object] => [`t${day}`, { updated: day * 1000 }]));
  const first = await list(anna, { limit: 2 });
  expect(first.ids).toEqual(['t5', 't4']);
  // Both now stand above the place where the first page ended, so neither may show up on the
  // second. With t2 archived, t3 and t1 are left.
  await send(anna, ['t4', { updated: 9000 }], ['new', { updated: 8000 }]);
  await anna('PATCH /v1/threads/t2', { archived: true });
  const second = await list(anna, { limit: 2, cursor: first.next });
  expect(second).toEqual({ ids: ['t3', 't1'], next: null });

  const refused = { error: 'invalid_cursor' };
  // A cursor holds only for the order and the person it was given for; one that doesn't fit is
  // refused rather than read from the start.
  expect(await list(anna, { cursor: first.next, dir: 'asc' })).toEqual(refused);
  expect(await list(anna, { cursor: 'made up' })).toEqual(refused);
  expect(await list(await signIn('admin'), { cursor: first.next })).toEqual(refused);
});

test('a chat is pinned, archived or in its group, as it was edited last', async () => {
  const { signIn } = await openTestBox();
  const anna = await signIn('member');
  const group = await newGroup(anna);
  await send(anna, ['t'], ['subtask', { thread: { parent_thread_id: 't' } }]);
  // The queries for the four places where a chat can be shown.
  const places = { pinned: {}, ungrouped: {}, [`group:${group}`]: {}, archive: { section: 'all', archived: 'true' } };
  // Joins all the places that show the chat, so one shown twice gives a text such as
  // "pinned,ungrouped" and fails. The random group id is cut out to leave "group:".
  const shownIn = async () => {
    const shown = [];
    for (const [section, query] of Object.entries(places)) {
      if ((await list(anna, { section, ...query })).ids.includes('t')) shown.push(section.replace(group, ''));
    }
    return shown.join();
  };
  expect(await shownIn()).toBe('ungrouped');
  // Each step starts from what the one before left. Pinning takes a chat out of the archive, and
  // moving it to a group unpins it unless the same edit pins it. Taking it out of its group leaves
  // the pin, while unpinning or unarchiving brings it back to the group it still has.
  for (const [edit, place] of [
    [{ pinned: true }, 'pinned'],
    [{ archived: true }, 'archive'],
    [{ pinned: true }, 'pinned'],
    [{ group_id: group }, 'group:'],
    [{ pinned: true }, 'pinned'],
    [{ group_id: null }, 'pinned'],
    [{ group_id: group, pinned: true }, 'pinned'],
    [{ pinned: false }, 'group:'],
    [{ archived: true }, 'archive'],
    [{ archived: false }, 'group:'],
    [{ group_id: null, pinned: false }, 'ungrouped'],
  ] as const) {
    expect((await anna('PATCH /v1/threads/t', edit)).status).toBe(200);
    // The edit stands on both sides only so that a failure shows which step it was.
    expect([edit, await shownIn()]).toEqual([edit, place]);
  }
});

test('many chats are edited at once, and nobody reaches another person’s', async () => {
  const { signIn } = await openTestBox();
  const [anna, admin] = [await signIn('member'), await signIn('admin')];
  const group = await newGroup(anna);
  await send(anna, ['a'], ['b']);
  // Both people have a chat "b": ids belong to a person, and neither may meet the other's.
  await send(admin, ['b', { title: 'Чужое' }], ['c']);
  const ids = ['b', 'c', 'a'];
  // Outcomes come in the order of the ids, and one that isn't found doesn't hold up the rest.
  expect((await anna('PATCH /v1/threads', { ids, group_id: group })).body.results).toMatchObject([
    { id: 'b', outcome: 'ok', thread: { group_id: group } },
    { id: 'c', outcome: 'not_found' },
    { id: 'a', outcome: 'ok' },
  ]);
  // Anna's edit of her own "b" has left this one as it was.
  expect((await admin('GET /v1/threads/b')).body).toMatchObject({ group_id: null, info: { title: 'Чужое' } });
  expect(await admin('GET /v1/threads/a/messages')).toMatchObject({ status: 404 });
  expect(await admin('PATCH /v1/threads/a', { read: true })).toEqual({ status: 404, body: { error: 'not_found' } });
  const refused = { status: 422, body: { error: 'group_not_found' } };
  // Another's group refuses the whole edit: the pin asked for along with it isn't set either, as
  // pinned_at shows below.
  expect(await admin('PATCH /v1/threads/b', { group_id: group, pinned: true })).toEqual(refused);
  // The group is the same for all the ids, so the request is refused as a whole instead of giving
  // an outcome for each.
  expect(await admin('PATCH /v1/threads', { ids, group_id: group })).toEqual(refused);
  expect((await admin('GET /v1/threads/b')).body.pinned_at).toBeNull();
  expect((await admin(`DELETE /v1/thread-groups/${group}`)).status).toBe(404);
});

test('a new answer makes a chat unread until it is read, also by hand', async () => {
  const { signIn } = await openTestBox();
  const anna = await signIn('member');
  const now = Date.now();
  const unread = async (id: string) => (await anna(`GET /v1/threads/${id}`)).body.unread;
  // The message id is always "m", so sending again changes the same answer's time and doesn't add
  // another.
  const answered = (id: string, at: number): [string, object] => [
    id,
    { messages: [{ id: 'm', role: 'assistant', at }] },
  ];

  // An answer from a day ago arrives as read, one from five seconds ago as unread.
  await send(anna, answered('old', now - 86_400_000), answered('t', now - 5000));
  expect(await unread('old')).toBe(false);
  expect(await unread('t')).toBe(true);
  await anna('PATCH /v1/threads/t', { read: true });
  // The same answer at the same time is no news and leaves the chat read; the later time below
  // makes it unread again.
  await send(anna, answered('t', now - 5000));
  expect(await unread('t')).toBe(false);
  await send(anna, answered('t', now - 1000));
  expect(await unread('t')).toBe(true);
  await anna('PATCH /v1/threads/t', { read: true });
  await anna('PATCH /v1/threads/t', { read: false });
  expect(await unread('t')).toBe(true);
});

test('groups keep their order, end with their chats ungrouped, and are a hundred at most', async () => {
  const { signIn } = await openTestBox();
  const anna = await signIn('member');
  const [a, b, c] = [await newGroup(anna, 'А'), await newGroup(anna, 'Б'), await newGroup(anna, 'В')];
  const order = async () => (await anna('GET /v1/thread-groups')).body.map(({ id }: { id: string }) => id);
  // Groups that the request leaves out follow those it names, so b comes third.
  expect((await anna('PUT /v1/thread-groups/order', { ids: [c, a] })).body).toMatchObject([
    { id: c, position: 0 },
    { id: a, position: 1 },
    { id: b, position: 2 },
  ]);
  expect((await anna('PUT /v1/thread-groups/order', { ids: [a, 'gone'] })).status).toBe(404);
  // A change of colour alone keeps the name.
  expect((await anna(`PATCH /v1/thread-groups/${a}`, { color: 'blue' })).body).toMatchObject({
    name: 'А',
    color: 'blue',
  });

  await send(anna, ['t']);
  await anna('PATCH /v1/threads/t', { group_id: a });
  expect(await anna(`DELETE /v1/thread-groups/${a}`)).toEqual({ status: 204, body: null });
  expect(await order()).toEqual([c, b]);
  // Deleting the group has kept its chat, which is now without one.
  expect((await list(anna, { section: 'ungrouped' })).ids).toEqual(['t']);

  // Two groups are left after the deletion, so counting from 2 makes exactly a hundred, and the
  // next is refused.
  for (let made = 2; made < 100; made += 1) await newGroup(anna);
  const refused = { status: 409, body: { error: 'group_limit_reached' } };
  expect(await anna('POST /v1/thread-groups', { name: 'Лишняя', color: 'red' })).toEqual(refused);
});

test('what was said is found in any form of its words, newest first', async () => {
  const { signIn } = await openTestBox();
  const [anna, admin] = [await signIn('member'), await signIn('admin')];
  const said = (id: string, at: number, text: string) => ({ id, at, texts: [text] });
  const offer = said('m1', 1000, 'Подготовь счёт по договору поставки');
  // The subtask's message is newer and has both words, yet the search below begins with m2:
  // subtasks aren't searched. Nor is the other person's m4, the newest of all.
  await send(
    anna,
    ['t', { title: 'Поставка', messages: [offer, said('m2', 3000, 'Два договора и три счета.')] }],
    ['subtask', { thread: { parent_thread_id: 't' }, messages: [said('m3', 4000, 'Счёт к договору')] }],
  );
  await send(admin, ['other', { messages: [said('m4', 5000, 'Счёт к договору')] }]);
  const search = async (ask: Ask, query: object) =>
    (await ask(`GET /v1/transcript-search?${new URLSearchParams({ ...query })}`)).body;

  // Both messages match despite other endings, case and е for ё. m2 at 3000 comes before m1 at
  // 1000, and the limit leaves m1 for the next page.
  const { items, next_cursor } = await search(anna, { q: 'договоры СЧЕТ', limit: 1 });
  expect(items).toMatchObject([{ thread_id: 't', thread_title: 'Поставка', message_id: 'm2', role: 'user' }]);
  expect(snippetPieces(items[0].snippet).filter(({ matched }) => matched)).toMatchObject([
    { text: 'договора' },
    { text: 'счета' },
  ]);
  const rest = await search(anna, { q: 'договоры СЧЕТ', limit: 1, cursor: next_cursor });
  expect(rest).toMatchObject({ items: [{ message_id: 'm1' }], next_cursor: null });
  // A cursor goes with its question and can't carry on another one.
  expect(await search(anna, { q: 'счёт', cursor: next_cursor })).toEqual({ error: 'invalid_cursor' });
  // Signs that mean something in a search expression must find nothing instead of causing an
  // error.
  expect((await search(anna, { q: '"-* OR (' })).items).toEqual([]);
  expect((await search(anna, { q: 'оплата' })).items).toEqual([]);

  // The new text replaces the old in the search, so m2 is no longer found by «договор». m1, which
  // this checkpoint doesn't name, is still there.
  await send(anna, ['t', { messages: [said('m2', 3000, 'Оплата прошла')] }]);
  expect((await search(anna, { q: 'договор' })).items).toMatchObject([{ message_id: 'm1' }]);
  expect((await search(anna, { q: 'оплата' })).items).toMatchObject([{ message_id: 'm2' }]);
});

test('a new box has chats of another computer to look at', async () => {
  const { signIn } = await openTestBox({ examples: true });
  const anna = await signIn('member');
  const { body } = await anna('GET /v1/threads?archived=all');
  const chats: ThreadView[] = body.items;
  const having = (has: (chat: ThreadView) => unknown) => chats.filter(has).length;
  // One chat is pinned, one archived and one unread, so each state can be seen.
  expect([having((chat) => chat.pinned_at), having((chat) => chat.archived_at), having((chat) => chat.unread)]).toEqual(
    [1, 1, 1],
  );
  // Counts different values of group_id, where null for an ungrouped chat would be one of them.
  expect(new Set(chats.map(({ group_id }) => group_id)).size).toBe(3);
  const { body: messages } = await anna(`GET /v1/threads/${chats.find(({ unread }) => unread)?.id}/messages`);
  const [{ parts }] = messages;
  // The picture comes within the message as a data URL and needs no further request.
  expect(parts[1]).toMatchObject({ type: 'file', url: expect.stringMatching(/^data:image\/png;base64,iVBOR/) });
  // The examples belong to the member alone; the administrator starts with an empty list.
  expect((await (await signIn('admin'))('GET /v1/threads')).body.items).toEqual([]);
});
