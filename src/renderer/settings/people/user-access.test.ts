/*
 * Checks how an answer of the server becomes the words for why somebody has access. Sources go
 * through `readAccess` first and `sourceLabel` after, so reading and wording are tested as one
 * path. The second test covers an unreadable answer and the search.
 */
import { expect, test } from 'vitest';
import { readUsers } from '../../organisation/catalogue-records.ts';
import { matching, readAccess, sourceLabel } from './user-access.ts';

/**
 * 'boss' is found among the users and told as «Ольга». The 'x' of another case isn't, so the label
 * sent with the grant is used.
 */
const GRANTED = { grantedBy: 'boss', grantedAt: '2026-03-05T09:00:00Z' };

test.each([
  [{ kind: 'box' }, 'Общее для компании'],
  [{ kind: 'group', groupId: 'sales' }, 'Отдел «Продажи»'],
  [{ kind: 'group', groupId: 'gone' }, 'Отдел «отдел не из списка»'],
  [{ kind: 'group' }, 'Источник не распознан'],
  [{ kind: 'grant', via: 'user' }, 'Выдано лично'],
  [{ kind: 'grant', via: 'user', ...GRANTED }, 'Выдано лично · Ольга, 05.03.2026'],
  [
    { kind: 'grant', via: 'group', groupId: 'sales', grantedBy: 'x', grantedByLabel: 'Пётр' },
    'Выдано отделу «Продажи» · Пётр',
  ],
  [{ kind: 'grant', via: 'group' }, 'Источник не распознан'],
  [{ kind: 'grant', via: 'user', grantedAt: 'soon' }, 'Выдано лично'],
])('an access through %j is told as «%s»', (source, label) => {
  // The second skill has no name. It has to be left out without spoiling the first, hence the
  // length of 1 below.
  const access = readAccess({
    user: { id: 'anna' },
    groups: [{ id: 'sales', name: 'Продажи', level: 'chief' }],
    skills: [{ id: '1', name: 'Отчёт', sources: [source] }, { id: '2' }],
  });
  const users = readUsers({ users: [{ id: 'boss', name: 'Ольга' }] });
  const [entry] = access?.skills[0]?.sources ?? [];
  expect(access?.skills).toHaveLength(1);
  expect(entry && sourceLabel(entry, access?.groups ?? [], users)).toBe(label);
});

test('an access view of nobody can’t be read, and a search finds names by any part of them', () => {
  // A user without an id makes the whole answer unreadable, even with a valid list beside it.
  expect(readAccess({ user: {}, skills: [] })).toBeNull();
  const skills = readAccess({ user: { id: '1' }, skills: [{ id: '1', name: 'Отчёт' }] })?.skills ?? [];
  // Spaces around the text and its case don't matter, and a blank search finds everything.
  expect([' ', ' ЧЁТ ', 'план'].map((search) => matching(skills, search).length)).toEqual([1, 1, 0]);
});
