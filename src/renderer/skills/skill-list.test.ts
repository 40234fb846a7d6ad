import { expect, test } from 'vitest';
import type { Result } from '../../shared/result.ts';
import type { SkillRow } from '../../shared/skill-row.ts';
import { main } from '../testing/fake-bridge.ts';
import { createSkillList } from './skill-list.ts';

const MAIL: SkillRow = {
  ...{ id: 's1', name: 'mail', description: null, folder: null, enabled: true, updatedAt: null },
  ...{ scope: { key: 'box', name: null }, author: null, ownId: null, mark: null },
};

test('a skill is known before the server has told where it lives, and stays there while it doesn’t', async () => {
  const tellPlaces: ((rows: Result<readonly SkillRow[]>) => void)[] = [];
  main.reset({
    answers: {
      chatSkills: () => ({ ok: true, value: [{ name: 'mail', description: null }] }),
      chatSkillPlacements: () => new Promise((resolve) => tellPlaces.push(resolve)),
    },
  });
  const list = createSkillList();
  const areas = () => list.state.skills.map(({ name, area }) => `${name} ${area}`);

  const first = list.refresh();
  await expect.poll(areas).toEqual(['mail undefined']);
  tellPlaces[0]!({ ok: true, value: [MAIL] });
  await first;
  expect(areas()).toEqual(['mail общий']);

  const second = list.refresh();
  await expect.poll(() => tellPlaces.length).toBe(2);
  tellPlaces[1]!({ ok: false, reason: 'Сервер недоступен.' });
  await second;
  expect(areas()).toEqual(['mail общий']);
});
