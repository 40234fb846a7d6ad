/*
 * Follows one member through a test server, from real requests to the notices that `StateWatch`
 * announces. An administrator puts the member into a group that has a skill and takes them out
 * again, then two requests are made to fail in turn. The order of looks matters, since each notice
 * comes from comparing a look with what was known before it.
 */
import { expect, test } from 'vitest';
import type { StateNotice } from '../../../shared/state-notice.ts';
import { askBox } from '../box-fetch.ts';
import { boxSkillsReader } from '../skills/box-skills-reader.ts';
import { addSkill, administer } from '../test-administration.ts';
import { startTestBox } from '../test-box.ts';
import { createTestLog } from '../test-log.ts';
import { readBoxState } from './read-box-state.ts';
import { StateWatch } from './state-watch.ts';

test('a person hears at the next look that they were taken out of a group, and that the server is away', async () => {
  const { box, signIn } = await startTestBox();
  const [admin, member] = [await signIn('admin'), await signIn()];
  const session = { request: () => askBox(member, { path: '/v1/me' }) };
  const me = await session.request();
  const userId = me.outcome === 'response' ? (me.body as { user: { id: string } }).user.id : '';
  const group = (await administer(admin, { operation: 'groupCreate', body: { name: 'Продажи' } })) as { id: string };
  const params = { id: group.id, userId };
  await administer(admin, { operation: 'groupMemberSet', params, body: { userId, level: 'member' } });
  await addSkill(admin, 'offer', { scope: { kind: 'group', groupId: group.id } });

  const notices: StateNotice[] = [];
  const reader = boxSkillsReader(member, createTestLog().logger);
  const watch = new StateWatch({
    read: () => readBoxState(session, reader),
    announce: (notice) => void notices.push(notice),
  });
  // This look has to come before the removal: it records the group and its skill, without which
  // their loss couldn't be noticed.
  await watch.look();
  await administer(admin, { operation: 'groupMemberRemove', params });
  await watch.look();
  expect(notices.splice(0)).toEqual([
    { kind: 'groups-left', title: 'Вас убрали из группы «Продажи»', body: '1 навык больше недоступен.' },
  ]);

  // An unanswered catalogue counts as a lost server even while `me` still answers. Mending it
  // gives the return, so that the failure of `me` is told as a new loss.
  const mend = box.fail('GET /v1/skills', { status: 500 });
  await watch.look();
  mend();
  await watch.look();
  box.fail('GET /v1/me', { status: 503 });
  await watch.look();
  expect(notices.map(({ kind }) => kind)).toEqual(['box-lost', 'box-back', 'box-lost']);
});
