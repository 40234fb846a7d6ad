/*
 * Checks which notices a person gets as the server's state changes between looks. Some tests go
 * through a test server and `readBoxState`; others feed `StateWatch` prepared answers, which
 * allows looks to overlap in a chosen order, and the table at the end calls `stateNotices`
 * directly. The first answered look only gives later ones something to compare with, so tests of
 * `StateWatch` begin with one that tells nothing.
 */
import { expect, test } from 'vitest';
import type { StateNotice } from '../../shared/state-notice.ts';
import { askBox } from './box-fetch.ts';
import { boxSkillsReader } from './skills/box-skills-reader.ts';
import { type BoxOffer, type BoxState, readBoxState, StateWatch, stateNotices } from './state-watch.ts';
import { addSkill, administer, startTestBox } from './test-box.ts';
import { createTestLog } from './test-log.ts';

test('a person hears at the next look that they were taken out of a group, and that the server is away', async () => {
  const { box, signIn } = await startTestBox();
  const [admin, member] = [await signIn('admin'), await signIn()];
  const session = { request: () => askBox(member, { path: '/v1/me' }) };
  const me = await session.request();
  const userId = me.outcome === 'response' ? (me.body as { user: { id: string } }).user.id : '';
  const group = (await administer(admin, { operation: 'groupCreate', body: { name: 'Продажи' } })) as { id: string };
  const params = { id: group.id, userId };
  await administer(admin, { operation: 'groupMemberSet', params, body: { userId, level: 'member' } });
  await addSkill(admin, 'offer', { scope: { kind: 'group', groupId: group.id } });

  const notices: StateNotice[] = [];
  const reader = boxSkillsReader(member, createTestLog().logger);
  const watch = new StateWatch({
    read: () => readBoxState(session, reader),
    announce: (notice) => void notices.push(notice),
  });
  await watch.look();
  await administer(admin, { operation: 'groupMemberRemove', params });
  await watch.look();
  // Taking the notices out empties the array, so the last check sees the outage alone.
  expect(notices.splice(0)).toEqual([
    { kind: 'groups-left', title: 'Вас убрали из группы «Продажи»', body: '1 навык больше недоступен.' },
  ]);

  // Either request failing makes the whole read fail: first the catalogue, then `me`. The look
  // between them must succeed, or the second failure would be no change and tell nothing.
  const mend = box.fail('GET /v1/skills', { status: 500 });
  await watch.look();
  mend();
  await watch.look();
  box.fail('GET /v1/me', { status: 503 });
  await watch.look();
  expect(notices.map(({ kind }) => kind)).toEqual(['box-lost', 'box-back', 'box-lost']);
});

const offer = (...groups: string[]): BoxOffer => ({
  groups: groups.map((name) => ({ id: name, name })),
  skills: [],
});

/**
 * Hands out one prepared answer per look, in the order the looks begin and not the order they end.
 * A test must prepare as many answers as it makes looks.
 */
function watching(...reads: Promise<BoxOffer>[]) {
  const told: string[] = [];
  const watch = new StateWatch({
    read: () => reads.shift()!,
    announce: ({ title }: StateNotice) => void told.push(title),
  });
  return { watch, told };
}

test('a look without a session tells neither of a loss nor of a return', async () => {
  const { box, signIn } = await startTestBox();
  const member = await signIn();
  const notices: StateNotice[] = [];
  const reader = boxSkillsReader(member, createTestLog().logger);
  const watch = new StateWatch({
    read: () => readBoxState({ request: () => askBox(member, { path: '/v1/me' }) }, reader),
    announce: (notice) => void notices.push(notice),
  });
  await watch.look();
  // A 401 from either request makes the read give null, and the look then ends before it changes
  // the remembered state. The look after `mend` is therefore compared with the state from before
  // the refusal and finds nothing new.
  for (const route of ['GET /v1/me', 'GET /v1/skills']) {
    const mend = box.fail(route, { status: 401 });
    await watch.look();
    mend();
    await watch.look();
  }
  member.signOut();
  await watch.look();
  expect(notices).toEqual([]);
});

test('a group left during an outage is no news when the server returns, a later one is', async () => {
  const { watch, told } = watching(
    Promise.resolve(offer('A', 'B')),
    Promise.reject(new Error('gone')),
    Promise.reject(new Error('gone')),
    Promise.resolve(offer('A')),
    Promise.resolve(offer()),
  );
  // The failed looks keep groups A and B as last known. The fourth look tells only of the return
  // and takes over A alone, so B goes unmentioned; the fifth compares A with nothing and tells of
  // A.
  for (let look = 0; look < 5; look += 1) await watch.look();
  expect(told).toEqual(['Сервер не отвечает', 'Связь с сервером вернулась', 'Вас убрали из группы «A»']);
});

test.each([
  ['is older', async () => offer('A')],
  ['gave up', () => Promise.reject<BoxOffer>(new Error('No whole answer'))],
])('an overtaken look that %s takes nothing back', async (_, late) => {
  // The promise below replaces this placeholder at once, as its executor runs synchronously.
  // Passing a promise to `end` lets the slow look either succeed or fail.
  let end = (_offer: Promise<BoxOffer>) => {};
  const slow = new Promise<BoxOffer>((resolve) => {
    end = resolve;
  });
  const { watch, told } = watching(Promise.resolve(offer('A')), slow, Promise.resolve(offer()));
  await watch.look();
  // Not awaited on purpose: `look` takes its turn and its answer before it first waits, so this is
  // turn 2 and gets `slow`. Turn 3 ends first, and turn 2 is dropped when it ends at last;
  // otherwise the old A would be told as joining, or the failure as a lost server.
  const overtaken = watch.look();
  await watch.look();
  end(late());
  await overtaken;
  expect(told).toEqual(['Вас убрали из группы «A»']);
});

test('whoever deletes a skill doesn’t hear that somebody took it away, but of the next one that goes', async () => {
  const skills = (...names: string[]) => Promise.resolve({ groups: [], skills: names });
  const { watch, told } = watching(skills('a', 'b', 'c'), skills('a', 'b', 'c'), skills('b', 'c'), skills('c'));
  await watch.look();
  const before = watch.look();
  // The look in progress is turn 2, and its answer still lists "a", so the mark has to outlast it.
  // Turn 3 is the first begun after the change: it passes over the loss of "a" and clears the
  // mark. Turn 4 then tells of "b".
  watch.skillsChangedHere();
  await before;
  await watch.look();
  expect(told).toEqual([]);
  await watch.look();
  expect(told).toEqual(['Навык «b» больше вам не доступен']);
});

/** Groups by the letters of their names, and that many skills. */
const state = (groups: string, skills: number, reachable = true): BoxState => ({
  groups: [...groups].map((name) => ({ id: name.toLowerCase(), name })),
  skills: Array.from({ length: skills }, (_, index) => `s${index}`),
  reachable,
});
const away = (groups: string, skills: number) => state(groups, skills, false);

// Each row gives a label, the state before, the state after and the notices as "title | body". A
// change of reachability hides other changes, and a loss of skills has a notice of its own only
// when no group was left or joined. The counts 11 and 21 are there for Russian plurals: 21 takes
// the singular form, 11 doesn't. In "another name of a group", A and a share the id "a", so
// nothing is told.
test.each<[string, BoxState | null, BoxState, string[]]>([
  ['the first look', null, state('A', 1), []],
  ['a first look without an answer', null, away('', 0), []],
  ['the server goes', state('A', 1), away('A', 1), ['Сервер не отвечает | Чат подождёт связи.']],
  ['the server stays away', away('A', 1), away('A', 1), []],
  ['the server returns, changed', away('A', 1), state('B', 0), ['Связь с сервером вернулась | Можно продолжать.']],
  ['another name of a group', state('A', 1), state('a', 1), []],
  ['more skills', state('A', 1), state('A', 3), []],
  ['one group less', state('AB', 1), state('A', 1), ['Вас убрали из группы «B» | Набор навыков не изменился.']],
  ['two groups less', state('AB', 1), state('', 0), ['Вас убрали из групп «A», «B» | 1 навык больше недоступен.']],
  ['11 skills less', state('A', 11), state('', 0), ['Вас убрали из группы «A» | 11 навыков больше недоступны.']],
  ['21 skills less', state('A', 21), state('', 0), ['Вас убрали из группы «A» | 21 навык больше недоступен.']],
  ['a group more', state('A', 1), state('AC', 1), ['Вас добавили в группу «C» | Новых навыков это не добавило.']],
  ['two groups more', state('', 1), state('AB', 4), ['Вас добавили в группы «A», «B» | Появилось 3 навыка.']],
  [
    'another group',
    state('A', 2),
    state('B', 0),
    [
      'Вас убрали из группы «A» | 2 навыка больше недоступны.',
      'Вас добавили в группу «B» | Новых навыков это не добавило.',
    ],
  ],
  [
    'a skill less',
    state('A', 2),
    state('A', 1),
    [
      'Навык «s1» больше вам не доступен | Это изменилось не по вашей воле. Если навык нужен — спросите администратора.',
    ],
  ],
  [
    'three skills less',
    state('A', 3),
    state('A', 0),
    ['3 навыка больше вам не доступны | Это изменилось не по вашей воле. Если навык нужен — спросите администратора.'],
  ],
])('%s', (_, before, after, expected) => {
  expect(stateNotices(before, after).map(({ title, body }) => `${title} | ${body}`)).toEqual(expected);
});
