/*
 * Checks that the list shows skills as soon as the engine names them, adds their places once the
 * server's records arrive, and keeps those places when a later request for records is refused. The
 * two functions behind this, one reading places from records and one carrying them over, are then
 * tested directly.
 */
import { expect, test } from 'vitest';
import type { Result } from '../../shared/result.ts';
import type { SkillRow } from '../../shared/skill-row.ts';
import { main } from '../testing/fake-bridge.ts';
import { createSkillList, keepPlaces, placeSkills } from './skill-list.ts';

const row = (name: string, more: Partial<SkillRow>): SkillRow => ({
  ...{ id: name, name, description: null, folder: null, enabled: true, updatedAt: null, scope: null },
  ...{ author: null, ownId: null, mark: null },
  ...more,
});
const mail = { name: 'mail', description: null };
const box = { key: 'box', name: null };
const sales = { key: 'group:1', name: 'Продажи' };
const letters = { id: 'f1', name: 'Письма', scopeKey: null };

test('a skill is known before the server has told where it lives, and stays there while it doesn’t', async () => {
  const tellPlaces: ((rows: Result<readonly SkillRow[]>) => void)[] = [];
  main.reset({
    answers: {
      chatSkills: () => ({ ok: true, value: [mail] }),
      // Each request for places is held open, in the order of the calls, so the test can look at
      // the list between the two answers.
      chatSkillPlacements: () => new Promise((resolve) => tellPlaces.push(resolve)),
    },
  });
  const list = createSkillList();
  const areas = () => list.state.skills.map(({ name, area }) => `${name} ${area}`);

  const first = list.refresh();
  // The skills are published before the places are asked for, hence a name with an undefined area.
  await expect.poll(areas).toEqual(['mail undefined']);
  tellPlaces[0]!({ ok: true, value: [row('mail', { scope: box })] });
  await first;
  expect(areas()).toEqual(['mail общий']);

  const second = list.refresh();
  // The resolver of the second request exists only once refresh has got that far; without the
  // wait, tellPlaces[1] could be undefined.
  await expect.poll(() => tellPlaces.length).toBe(2);
  // On a refusal refresh stops before placeSkills, so what remains is the area that keepPlaces
  // copied from the first round.
  tellPlaces[1]!({ ok: false, reason: 'Сервер недоступен.' });
  await second;
  expect(areas()).toEqual(['mail общий']);
});

// In the first case both records are usable and the one from "box" comes first, but it is off, so
// the enabled one gives «Продажи». Only where none is enabled does the first one count.
test.each([
  ['the record that is on', [row('mail', { enabled: false, scope: box }), row('mail', { scope: sales })], 'Продажи'],
  ['one that is off, where none is on', [row('mail', { enabled: false, scope: box })], 'общий'],
  ['no record that another one covers', [row('mail', { scope: sales, mark: 'shadowed-by-mine' })], undefined],
  ['a department without a name', [row('mail', { scope: { ...sales, name: null } })], 'отдел'],
  ['a personal one', [row('mail', { scope: { key: 'personal', name: null } })], 'личный'],
  ['one that belongs to nobody', [row('mail', {})], null],
])('a skill lives where its record does: %s', (_, rows, area) => {
  expect(placeSkills([mail], rows)[0]?.area).toBe(area);
});

test('places stay while nobody can tell them anew', () => {
  const placed = placeSkills([mail], [row('mail', { folder: letters, scope: box })]);
  const renewed = { ...mail, description: 'Пишет письма' };
  // The fresh skill is spread over the known one, so its description wins; "new" has no
  // predecessor and gets no place.
  expect(keepPlaces([renewed, { name: 'new', description: null }], placed)).toEqual([
    { ...renewed, folder: { id: 'f1', name: 'Письма' }, area: 'общий' },
    { name: 'new', description: null },
  ]);
});
