/*
 * Drives the skill settings against a test server, with a real reader and real storage of the
 * choices; the engine alone is replaced by callbacks. A switch goes from the controller to the
 * stored choices and on to the server, then comes back as rows and as the names the engine must
 * drop, which land in `offline.names`. Each test calls `start` for itself and gets a new temporary
 * folder, so stored choices don't carry over.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Result } from '../../../shared/result.ts';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { addSkill, startTestBox } from '../test-box.ts';
import { createTestLog } from '../test-log.ts';
import { boxSkillsReader } from './box-skills-reader.ts';
import { boxSkillPrefs, SkillPrefsStore, SkillPrefsSync } from './skill-prefs.ts';
import { SkillSettingsController } from './skill-settings-controller.ts';

async function start(reprovision = async () => {}) {
  const { box, signIn } = await startTestBox();
  const member = await signIn();
  const { logger, lines } = createTestLog();
  const store = new SkillPrefsStore(join(mkdtempSync(join(tmpdir(), 'skills-')), 'skill-prefs.json'), logger);
  // The callback below replaces the whole list, so tests hold this object and look up `names`
  // late; the list itself, taken at the start, would stay empty.
  const offline = { names: [] as readonly string[] };
  const settings = new SkillSettingsController({
    reader: boxSkillsReader(member, logger),
    prefs: new SkillPrefsSync(store, boxSkillPrefs(member), logger),
    offline: {
      set(names) {
        offline.names = names;
      },
    },
    reprovision,
    logger,
  });
  return { box, admin: await signIn('admin'), member, settings, offline, lines };
}

const switches = (rows: Result<readonly SkillRow[]>) =>
  rows.ok ? rows.value.map(({ id, enabled }) => [id, enabled]) : rows.reason;

test('the engine goes without a skill once every record of its name is off', async () => {
  const { admin, member, settings, offline } = await start();
  const shared = await addSkill(admin, 'offer');
  const own = await addSkill(member, 'offer', { scope: { kind: 'personal' } });
  const other = await addSkill(admin, 'report');

  const rows = await settings.setEnabled({ id: own, enabled: false });
  expect(switches(rows)).toEqual([
    [own, false],
    [shared, true],
    [other, true],
  ]);
  // The shared record still keeps the name "offer" on, so the engine loses nothing yet.
  expect(offline.names).toEqual([]);
  await settings.setManyEnabled({ ids: [shared, own], enabled: false });
  expect(offline.names).toEqual(['offer']);
  // Ids that a call leaves out keep their state: the choices shrink from both "offer" records to
  // `own` alone, and the shared one being on is enough to bring the name back.
  await settings.setManyEnabled({ ids: [shared, other], enabled: true });
  expect(offline.names).toEqual([]);
  expect(switches(await settings.placements())).toContainEqual([own, false]);
});

test('while the choices do not reach the server, the rows show them all the same', async () => {
  const { box, admin, settings, offline } = await start();
  const id = await addSkill(admin, 'offer');
  box.fail('* /v1/me/skill-prefs', 'break');
  expect(switches(await settings.setEnabled({ id, enabled: false }))).toEqual([[id, false]]);
  // The switch above has filled the controller's kept rows. From here `list` refuses and leaves
  // the engine's names alone, while the next switch is applied to those kept rows; without them it
  // would be refused too.
  box.fail('GET /v1/me/skills', { status: 502 });
  expect(await settings.list()).toEqual({ ok: false, reason: 'Own shelf answered with status 502' });
  expect(offline.names).toEqual(['offer']);

  expect(switches(await settings.setEnabled({ id, enabled: true }))).toEqual([[id, true]]);
  expect(offline.names).toEqual([]);
});

test('a skill without content says so', async () => {
  const { settings } = await start();
  expect(await settings.bundleOf('missing')).toEqual({ ok: false, reason: 'У этого навыка нет содержимого' });
  expect(await settings.bundleById('missing')).toEqual({ ok: false, reason: 'У этой записи нет содержимого' });
});

test('choices that do not reach the engine are told', async () => {
  const { settings, lines } = await start(() => Promise.reject(new Error('Engine did not restart')));
  expect(await settings.apply()).toEqual({ ok: false, reason: 'Engine did not restart' });
  expect(lines).toEqual(['Could not re-provision skills: Engine did not restart']);
});
