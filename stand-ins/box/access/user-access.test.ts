/*
 * Checks the access answer against the example data, then changes how the member reaches one skill
 * and reads the answer again. Two sessions are used throughout: the administrator asks and
 * changes, the member is the one asked about.
 */
import { expect, test } from 'vitest';
import { openTestBox } from '../open-test-box.ts';

test('an administrator sees what somebody can use, and why', async () => {
  const { signIn } = await openTestBox({ examples: true });
  const [admin, anna] = [await signIn('admin'), await signIn('member')];
  const { user, groups } = (await anna('GET /v1/me')).body;
  const [group] = groups;
  // A function, not a value, because the answer is fetched anew after the grant and the removal.
  const access = async () => (await admin(`GET /v1/admin/users/${user.id}/access`)).body;
  expect(await access()).toMatchObject({
    user: { id: user.id, role: 'member', banned: false },
    groups: [{ id: group.id, level: 'member' }],
    skills: expect.arrayContaining([
      expect.objectContaining({ name: 'document-summary', shadowed: true, sources: [{ kind: 'box' }] }),
      expect.objectContaining({ name: 'document-summary', shadowed: false, sources: [{ kind: 'personal' }] }),
      expect.objectContaining({ name: 'press-release', sources: [{ kind: 'group', groupId: group.id }] }),
    ]),
    models: expect.arrayContaining([
      expect.objectContaining({ id: 'practice', kind: 'chat' }),
      expect.objectContaining({ name: 'Большая модель партнёра', blocked: 'provider_off' }),
    ]),
    connectors: expect.arrayContaining([expect.objectContaining({ name: 'Сделки', sources: [{ kind: 'box' }] })]),
  });
  expect((await anna('GET /v1/presets')).body.presets).toHaveLength(3);

  const { skills } = await access();
  const { id } = skills.find(({ name }: { name: string }) => name === 'press-release');
  await admin(`POST /v1/admin/skills/${id}/grants`, { subjectUserId: user.id });
  // With the membership gone, the group no longer gives the skill. The match below also compares
  // the array's length, so the grant must be the only source left.
  await admin(`DELETE /v1/admin/groups/${group.id}/members/${user.id}`);
  expect((await access()).skills.find((skill: { id: string }) => skill.id === id).sources).toMatchObject([
    { kind: 'grant', via: 'user', grantedByLabel: 'Павел Лебедев' },
  ]);
  // Even asking about oneself is refused without the administrator's role.
  expect((await anna(`GET /v1/admin/users/${user.id}/access`)).status).toBe(403);
});
