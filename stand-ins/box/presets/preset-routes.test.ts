/*
 * Takes two presets from creation to removal and checks what a member sees on the way. The box
 * starts without examples, so no skill or connector exists, and the first attempt is refused for
 * that reason.
 */
import { expect, test } from 'vitest';
import { openTestBox } from '../open-test-box.ts';

/**
 * The message calls a skill that the box doesn't have. More can add or replace top-level fields.
 */
const document = (title: string, more: object = {}) => ({
  title,
  icon: 'sparkles',
  hero: { title, subtitle: 'Подзаголовок' },
  groups: [{ icon: 'folder', title: 'Группа', prompts: [{ title: 'Письмо', message: '/letter Составь письмо' }] }],
  ...more,
});

test('a preset shows for everybody once it is switched on, in the order that administrators chose', async () => {
  const { signIn } = await openTestBox();
  const [admin, anna] = [await signIn('admin'), await signIn('member')];
  const add = (title: string, more?: object) => admin('POST /v1/admin/presets', { document: document(title, more) });
  const titles = async () =>
    (await anna('GET /v1/presets')).body.presets.map(
      (preset: { document: { title: string } }) => preset.document.title,
    );

  expect((await add('А', { skills: ['letter'], connectors: ['crm'] })).body).toEqual({
    error: 'preset_references_unavailable',
    references: [
      { kind: 'skill', name: 'letter' },
      { kind: 'connector', slug: 'crm' },
    ],
  });
  const first = (await add('А')).body;
  // A missing skill in the lists stops the saving, but one that is only called in a message gives
  // a warning. Both indexes count from 0.
  expect(first).toMatchObject({ enabled: false, warnings: [{ group: 0, prompt: 0, skill: 'letter' }] });
  const second = (await add('Б')).body;
  expect(await titles()).toEqual([]);
  for (const { id } of [first, second]) await admin(`PATCH /v1/admin/presets/${id}`, { enabled: true });
  expect(await titles()).toEqual(['А', 'Б']);

  const order = (...ids: string[]) => admin('PUT /v1/admin/presets/order', { ids });
  // One id for two stored presets doesn't match, so the order stays as it was.
  expect((await order(second.id)).body).toEqual({ error: 'preset_order_mismatch' });
  await order(second.id, first.id);
  expect(await titles()).toEqual(['Б', 'А']);
  await admin(`DELETE /v1/admin/presets/${second.id}`);
  expect(await titles()).toEqual(['А']);
});
