/*
 * Compares pairs of successive states and checks which notices, in which order, come of each. A
 * row gives the state before, the state after and the expected texts. The two helpers build states
 * in which a group's id is its letter in lower case and the skills are numbered from s0.
 */
import { expect, test } from 'vitest';
import { type BoxState, stateNotices } from './state-notices.ts';

/** Groups by the letters of their names, and that many skills. */
const state = (groups: string, skills: number, reachable = true): BoxState => ({
  groups: [...groups].map((name) => ({ id: name.toLowerCase(), name })),
  skills: Array.from({ length: skills }, (_, index) => `s${index}`),
  reachable,
});
/**
 * Keeps an offer beside the lost connection, as StateWatch does when a read fails and it carries
 * the last known one on.
 */
const away = (groups: string, skills: number) => state(groups, skills, false);

// 'A' and 'a' share the id 'a', so that row is a renaming and tells nothing. Going from two skills
// to one loses s1, as s0 stays. 11 and 21 are both here because Russian counts them differently:
// 21 takes the singular form, 11 the plural one.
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
  // Title and body are joined to keep a row on one line; the kind of a notice is not compared.
  expect(stateNotices(before, after).map(({ title, body }) => `${title} | ${body}`)).toEqual(expected);
});
