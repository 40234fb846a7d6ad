/*
 * Checks how rows, a query and a filter turn into the lines of the skill list, and what may be
 * done with a row, why a list is empty, where a jump leads and which name a copy gets. Everything
 * under test is a plain function, so no page is drawn. Small builders make the rows, and one
 * helper flattens the view into strings that the expectations compare.
 */
import { expect, test } from 'vitest';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { rowActions, rowState } from '../row-state.ts';
import { freeCopyName } from './copy-to-self.ts';
import { jumpPlans } from './jump-plans.ts';
import { emptyReason, type SkillFilter, screenView } from './screen-view.ts';

/**
 * The last spread wins, so a test names only the fields that matter to it.
 */
const row = (id: string, more: Partial<SkillRow> = {}): SkillRow => ({
  ...{ id, name: id, description: null, folder: null, enabled: true, updatedAt: null, scope: null },
  ...{ author: null, ownId: null, mark: null },
  ...more,
});
const folder = (id: string, name: string, scopeKey: string | null) => ({ id, name, scopeKey });
const sales = { key: 'group:1', name: 'Продажи' };
const box = { key: 'box', name: null };
const personal = { key: 'personal', name: null };

/** What stands on the screen, line by line. */
function lines(rows: readonly SkillRow[], query = '', filter: SkillFilter = 'all') {
  // A section line reads: folder name, area label, enabled/total, found. A dash stands for null,
  // so "-" at the end means no search, which differs from a count of 0.
  return screenView(rows, query, filter).groups.flatMap(({ kind, total, titled, sections }) => [
    ...(titled ? [`${kind} ${total}`] : []),
    ...sections.flatMap(({ folder, skills, total, enabled, found, areaLabel }) => [
      `[${folder?.name ?? ''}] ${areaLabel ?? '-'} ${enabled}/${total} ${found ?? '-'}`,
      ...skills.map(({ id }) => id),
    ]),
  ]);
}

test('an overridden skill offers nothing, and stays the person’s own', () => {
  // The row keeps the default `enabled: true`, yet the list counts it as 0/1: the counts go by
  // `working`, which an overridden skill fails.
  const beaten = row('a', { mark: 'shadowed-by-nearer', scope: personal });
  expect(rowState(beaten)).toBe('blocked');
  expect(rowActions(beaten)).toEqual({ canToggle: false, canCopy: false, canDelete: false, hasMenu: false });
  expect(lines([beaten, row('b')], '', 'mine')).toEqual(['[] - 0/1 -', 'a']);
});

test('folders of one name tell where they live, and count what a filter or a search hides', () => {
  const rows = [
    row('mail', { folder: folder('2', 'Письма', 'box'), scope: box }),
    row('loose', { description: 'Письмо' }),
    row('offer', { folder: folder('1', 'Письма', 'group:1'), scope: sales }),
    row('reply', { folder: folder('1', 'Письма', 'group:1'), scope: sales, enabled: false }),
    row('own', { folder: folder('3', 'Письма', 'personal'), scope: personal, ownId: 'own' }),
    row('nameless', { folder: folder('0', '', null) }),
    row('deal', { folder: folder('4', 'Ёлки', null) }),
  ];
  // Blank words are no search, hence the dashes at the end. "reply" is hidden but still counts in
  // 1/2, and the folder "own" has no label since names are compared only inside its group.
  expect(lines(rows, '  ', 'enabled')).toEqual([
    ...['mine 1', '[Письма] - 1/1 -', 'own', 'rest 5'],
    ...['[Ёлки] - 1/1 -', 'deal', '[Письма] отдел «Продажи» 1/2 -', 'offer', '[Письма] общая 1/1 -', 'mail'],
    ...['[] - 1/1 -', 'nameless', '[] - 1/1 -', 'loose'],
  ]);
  expect(lines(rows, ' ПИСЬМО')).toEqual(['[] - 1/1 1', 'loose']);
  // One folder is left on the screen, but it keeps its label, as the label depends on all folders
  // of the group.
  expect(lines(rows, 'repl')).toEqual(['[Письма] отдел «Продажи» 1/2 1', 'reply']);
});

test.each([
  ['', 'enabled', 0, 'Среди включённых навыков пусто.'],
  [' q ', 'mine', 2, 'По запросу «q» среди ваших совпадений нет. Среди всех — 2.'],
  ['q', 'all', 0, 'По запросу «q» совпадений нет.'],
  ['q', 'enabled', 0, 'По запросу «q» совпадений нет.'],
] as const)('an empty list says why: %j among %s', (query, filter, elsewhere, reason) => {
  expect(emptyReason(query, filter, elsewhere)).toBe(reason);
});

test('a skill leads to the one that it overrides, and back, out of a closed folder and a search', () => {
  const letters = folder('f', 'Письма', 'box');
  const rows = [
    row('own', { name: 'mail', mark: 'shadows', ownId: 'own', description: 'Моё' }),
    row('shared', { name: 'mail', mark: 'shadowed-by-mine', folder: letters }),
    row('lonely', { mark: 'shadowed-by-nearer' }),
  ];
  // "shared" is not the person's own and has no "моё" in it, so the way there clears both the
  // filter and the search. The way back clears neither. "lonely" has a mark but no twin, and so
  // gets no plan.
  const plans = jumpPlans(rows, { query: 'моё', filter: 'mine' });
  expect(Object.fromEntries(plans)).toEqual({
    own: { targetId: 'shared', highlight: ['own', 'shared'], openFolder: 'f', clearFilter: true, clearQuery: true },
    shared: { targetId: 'own', highlight: ['own', 'shared'], openFolder: null, clearFilter: false, clearQuery: false },
  });
});

test.each([
  [[], ['report'], 'report'],
  [['report'], ['report', 'report-2'], 'report-3'],
  [['report', 'report-2'], [], 'report-3'],
])('a copy of "report" beside %j and %j is %s', (own, all, name) => {
  expect(freeCopyName('report', own, all)).toBe(name);
});
