/*
 * Checks how shelf records become rows: which record of a name comes first, how each is marked,
 * how names are sorted, and where the folder and scope come from. Records are built from one
 * template, so each case spells out just the fields it is about.
 */
import { expect, test } from 'vitest';
import { type SwitchedRecord, shelfRows } from './shelf-rows.ts';

/**
 * The name is the same by default, so records fall into one group unless a case renames them.
 */
const record = (id: string, more: Partial<SwitchedRecord> = {}): SwitchedRecord => ({
  id,
  name: 'report',
  description: null,
  folderId: null,
  updatedAt: null,
  enabled: true,
  ...more,
});
const shadowed = true;
const mine = true;

// Each expected triple is id, mark and ownId, in row order. ownId is filled only for the person's
// own record while it is in force.
test.each<[string, SwitchedRecord[], [string, string | null, string | null][]]>([
  ['one record', [record('a', { mine })], [['a', null, 'a']]],
  [
    'the own record over a shared one',
    [record('shared', { shadowed }), record('own', { mine })],
    [
      ['own', 'shadows', 'own'],
      ['shared', 'shadowed-by-mine', null],
    ],
  ],
  [
    'a nearer record over the own one',
    [record('own', { mine, shadowed }), record('near')],
    [
      ['near', null, null],
      ['own', 'shadowed-by-nearer', null],
    ],
  ],
  [
    'nothing in force',
    [record('a', { shadowed }), record('b', { shadowed })],
    [
      ['a', 'shadowed-by-nearer', null],
      ['b', 'shadowed-by-nearer', null],
    ],
  ],
])('%s', (_, records, expected) => {
  const rows = shelfRows(records, () => null);
  expect(rows.map(({ id, mark, ownId }) => [id, mark, ownId])).toEqual(expected);
});

test('names stand in the order of a Russian dictionary', () => {
  // Plain code point order would put the Latin names first and ёлка after ящик.
  const names = ['ящик', 'a1', 'ёлка', 'a_b', 'жук'];
  const rows = shelfRows(
    names.map((name) => record(name, { name })),
    () => null,
  );
  expect(rows.map(({ name }) => name)).toEqual(['ёлка', 'жук', 'ящик', 'a_b', 'a1']);
});

test('a row says where its record lives', () => {
  const own = { id: 'f1', name: 'Отчёты', scopeKey: 'group:g1' };
  // Three sources in turn: a folder carried by the record, one named through the lookup, and an id
  // that the lookup doesn't know.
  const rows = shelfRows(
    [
      record('a', { folderId: 'f1', folder: own, scopeKey: 'group:g1', scopeName: 'Продажи' }),
      record('b', { folderId: 'f2', scopeKey: 'box' }),
      record('c', { folderId: 'unknown' }),
    ],
    (id) => (id === 'f2' ? 'Письма' : null),
  );
  expect(rows.map(({ folder, scope }) => ({ folder, scope }))).toEqual([
    { folder: own, scope: { key: 'group:g1', name: 'Продажи' } },
    { folder: { id: 'f2', name: 'Письма', scopeKey: null }, scope: { key: 'box', name: null } },
    { folder: null, scope: null },
  ]);
});
