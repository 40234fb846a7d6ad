/*
 * Checks how skills are gathered into areas and folders, searched and counted, and how a stored
 * choice of areas is read back. The tests share one set of seven skills, whose areas are worked
 * out once by `areasOf` itself.
 */
import { expect, test } from 'vitest';
import type { RecordScope } from '../../organisation/catalogue-records.ts';
import { areasOf, buildShelf, readSelection, restoreSelection } from './catalogue-shelf.ts';

/**
 * The name serves as the id too, so expectations can be read by name.
 */
const skill = (name: string, scope: RecordScope, folderId: string | null = null, description = '') => ({
  ...{ id: name, name, description, enabled: true, scope, folderId },
});
const of = (groupId: string): RecordScope => ({ kind: 'group', groupId });
const own = (ownerUserId: string): RecordScope => ({ kind: 'personal', ownerUserId });

const SKILLS = [
  skill('letter', of('sales'), 'b'),
  skill('claim', of('sales')),
  skill('deal', of('sales'), 'a', 'Готовит СДЕЛКУ'),
  skill('mine', own('anna')),
  skill('yours', own('pavel')),
  skill('minutes', { kind: 'box' }),
  skill('lost', of('gone')),
];
const FOLDERS = [
  { id: 'a', name: 'Яблоки', scope: of('sales') },
  { id: 'b', name: 'Груши', scope: of('sales') },
];
const AREAS = areasOf(SKILLS, [{ id: 'sales', name: 'Продажи', members: 1 }]);

/**
 * Flattens the shelf into rows of a folder's name and its skills, followed by the count from
 * elsewhere. A row that starts with undefined holds skills that lie in no folder.
 */
const found = (chosen: readonly string[], query = '') => {
  const { sections, elsewhere } = buildShelf({ skills: SKILLS, folders: FOLDERS, areas: AREAS, chosen, query });
  const groups = sections.flatMap((section) => section.groups);
  return [groups.map(({ folder, skills }) => [folder?.name, ...skills.map(({ name }) => name)]), elsewhere];
};

test('areas are those that hold skills, the company’s first', () => {
  expect(AREAS.map(({ name, count }) => `${name} ${count}`)).toEqual([
    'Общее для компании 1',
    'Личные полки 2',
    'Отдел не из списка 1',
    'Продажи 3',
  ]);
});

// Of the seven, four are in the chosen areas; the two personal ones and the one of the unlisted
// department make up the 3.
test('skills stand by area and folder, and those elsewhere are counted', () => {
  expect(found(['sales', 'box'])).toEqual([
    [
      [undefined, 'minutes'],
      [undefined, 'claim'],
      ['Груши', 'letter'],
      ['Яблоки', 'deal'],
    ],
    3,
  ]);
  expect(found(['sales'], ' сделку ')).toEqual([[['Яблоки', 'deal']], 0]);
  expect(found([])).toEqual([[], SKILLS.length]);
});

// The last case loses 7 as it isn't text and "dissolved" as it is no area, which leaves "sales".
test.each([
  [null, 4],
  ['no list', 4],
  ['["dissolved"]', 4],
  ['["sales","dissolved",7]', 1],
])('of the areas chosen at an earlier visit, %s, there are %i left', (stored, count) => {
  expect(restoreSelection(readSelection(stored), AREAS)).toHaveLength(count);
});
