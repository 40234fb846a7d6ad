/*
 * Takes the group routes through their whole life against a test box, asked by an administrator
 * and by an ordinary member. One test follows a group from its creation to the loss of its last
 * member, and the other shows what keeps a group from being deleted. The steps of each build on
 * one another, so their order matters.
 */
import { expect, test } from 'vitest';
import { openTestBox } from '../open-test-box.ts';

const GROUPS = '/v1/admin/groups';

test('a group that an administrator fills shows at its members, and who added them', async () => {
  const { signIn } = await openTestBox();
  const [admin, member] = await Promise.all([signIn('admin'), signIn('member')]);
  const user = (await member('GET /v1/me')).body.user;
  const { status, body: group } = await admin(`POST ${GROUPS}`, { name: ' Маркетинг ' });
  expect([status, group.name]).toEqual([201, 'Маркетинг']);
  // The first name was stored without its spaces, so the bare name collides with it.
  expect((await admin(`POST ${GROUPS}`, { name: 'Маркетинг' })).body).toEqual({ error: 'conflict' });
  expect((await member(`GET ${GROUPS}`)).status).toBe(403);

  const members = `${GROUPS}/${group.id}/members`;
  expect((await admin(`PUT ${members}`, { userId: 'nobody', level: 'member' })).body.error).toBe('unknown_subject');
  await admin(`PUT ${members}`, { userId: user.id, level: 'member' });
  // The second PUT for the same person changes the level in the existing row, so one member comes
  // back and not two.
  expect((await admin(`PUT ${members}`, { userId: user.id, level: 'manager' })).body.members).toEqual([
    expect.objectContaining({ userId: user.id, level: 'manager', grantedByLabel: 'Павел Лебедев' }),
  ]);
  await admin(`PATCH ${GROUPS}/${group.id}`, { name: 'Реклама' });
  // The new name shows at once, because groupsOf joins the groups each time it is asked.
  expect((await member('GET /v1/me')).body.groups).toEqual([{ id: group.id, name: 'Реклама', level: 'manager' }]);
  expect((await admin(`GET ${GROUPS}`)).body.groups).toEqual([{ id: group.id, name: 'Реклама', members: 1 }]);

  expect((await admin(`DELETE ${members}/${user.id}`)).body).toEqual({ members: [] });
  expect((await member('GET /v1/me')).body.groups).toEqual([]);
});

test('a group goes only when nothing of the catalogue lives in it', async () => {
  const { signIn } = await openTestBox();
  const admin = await signIn('admin');
  const { id } = (await admin(`POST ${GROUPS}`, { name: 'Аналитика' })).body;
  const folder = await admin('POST /v1/admin/skill-folders', { name: 'Отчёты', scope: { kind: 'group', groupId: id } });
  expect(folder.status).toBeLessThan(300);
  // The folder made above is the one record counted here; once it is deleted, the same request
  // succeeds.
  expect(await admin(`DELETE ${GROUPS}/${id}`)).toEqual({
    status: 409,
    body: { error: 'group_not_empty', details: { records: 1 } },
  });
  await admin(`DELETE /v1/admin/skill-folders/${folder.body.id}`);
  expect((await admin(`DELETE ${GROUPS}/${id}`)).status).toBeLessThan(300);
  expect((await admin(`GET ${GROUPS}`)).body.groups).toEqual([]);
});
