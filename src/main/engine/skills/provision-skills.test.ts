/*
 * Provisions skills into real temporary folders and checks the files, the results and the log
 * lines. The first test reads from a running test box, the others mostly from sources held in
 * memory that can refuse, change or fail. What carries over from one run to the next is the folder
 * with its manifest, so many tests provision several times and depend on the order of those runs.
 */
import { chmodSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as turnOfLoop } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { type SkillBundleView, skillBundleContentHash } from '../../../contract/skill-bundle.ts';
import { boxSkillsReader } from '../../server/skills/box-skills-reader.ts';
import type { SkillSource } from '../../server/skills/skill-source.ts';
import { addSkill, administer, startTestBox } from '../../server/test-box.ts';
import { createTestLog } from '../../server/test-log.ts';
import { temporaryFolder } from '../test-engine.ts';
import { provisionSkills } from './provision-skills.ts';
import { provisionedHashes, readProvisionedSkills, reconcileEnabledSkills } from './provisioned-skills.ts';

/**
 * It lies in the root beside the skill folders, so it shows up in the listings of the root below.
 */
const MANIFEST = '.orvanta-provisioned.json';
const everySkill = () => true;

/**
 * The hash is computed over the changed content, so a bundle made here matches its hash whatever
 * `changes` holds. To get a mismatch, the content has to be replaced afterwards, as `forged` does
 * below.
 */
async function makeBundle(name: string, changes: Partial<SkillBundleView> = {}): Promise<SkillBundleView> {
  const content = { skillMd: `---\nname: ${name}\ndescription: d\n---\n`, references: [], ...changes };
  return { name, description: 'd', content_hash: await skillBundleContentHash(content), ...content };
}

/** A server that offers these bundles, each under its key. */
function offer(bundles: Readonly<Record<string, SkillBundleView | null>>) {
  // Records the names that were fetched, which tells a skill refused by its name alone from one
  // refused after its bundle had come.
  const asked: string[] = [];
  const source: SkillSource = {
    // A name whose bundle is null is listed all the same; only its fetch comes back empty.
    listOffered: async () => Object.keys(bundles).map((name) => ({ name, contentHash: null })),
    async fetchBundle(name) {
      asked.push(name);
      return bundles[name] ?? null;
    },
  };
  return { source, asked };
}

test('the folder follows what the server offers and the person has switched on', async () => {
  const { box, signIn } = await startTestBox();
  const [admin, member] = [await signIn('admin'), await signIn()];
  const root = join(temporaryFolder(), 'skills');
  const references = [
    { path: 'pictures/logo.png', content: 'iVBORw==', encoding: 'base64' },
    { path: 'образец.md', content: 'Здравствуйте!' },
  ];
  const id = await addSkill(admin, 'offer', { references });
  await addSkill(admin, 'plan');
  const { logger, lines } = createTestLog();
  const provision = (isEnabled = everySkill as (name: string) => boolean) =>
    provisionSkills(boxSkillsReader(member, logger), root, logger, isEnabled);
  const skill = (name: string) => ({ name, description: 'Пишет предложения' });

  const first = await provision();
  // Sorted because the order of the skills is not what this test is about.
  expect([...first.provisioned].sort((a, b) => (a.name < b.name ? -1 : 1))).toEqual([skill('offer'), skill('plan')]);
  expect(readFileSync(join(root, 'offer/SKILL.md'), 'utf8')).toContain('Пиши коротко.');
  // The reference marked `base64` must arrive as its decoded bytes, while the one without an
  // encoding is written as text.
  expect(readFileSync(join(root, 'offer/pictures/logo.png'), 'hex')).toBe('89504e47');
  expect(readFileSync(join(root, 'offer/образец.md'), 'utf8')).toBe('Здравствуйте!');
  if (process.platform !== 'win32') {
    const paths = readdirSync(root, { recursive: true, encoding: 'utf8' });
    // The mask 0o077 keeps the rights of group and others: a mode of 0o600 gives 0 and passes,
    // 0o644 would give 0o044 and leave its path in the list.
    expect(paths.filter((path) => statSync(join(root, path)).mode & 0o077)).toEqual([]);
  }

  // An extra file shows whether a folder is written anew: it survives a run in which the skill
  // hasn't changed.
  writeFileSync(join(root, 'offer/left-alone'), '');
  await provision();
  expect(readdirSync(join(root, 'offer'))).toContain('left-alone');

  await administer(admin, { operation: 'skillDelete', params: { id } });
  // The same name comes back with other content, without the picture. The folder must then be
  // replaced as a whole, so both the picture and the extra file are gone below.
  await addSkill(admin, 'offer', { references: references.slice(1) });
  const withoutPlan = await provision((name) => name !== 'plan');
  // A skill that is switched off still counts as offered, but its folder is removed.
  expect(withoutPlan).toEqual({ provisioned: [skill('offer')], offered: new Set(['offer', 'plan']), owed: [] });
  expect(readdirSync(root).sort()).toEqual([MANIFEST, 'offer']);
  expect(readdirSync(join(root, 'offer')).sort()).toEqual(['SKILL.md', 'образец.md']);
  expect(lines).toEqual(['Removed skill "plan"; it is not in the active set']);

  await box.close();
  // With the box closed, provisioning fails, yet what is on disk stays readable and can still be
  // switched off without a server.
  await expect(provision()).rejects.toThrow();
  expect(await readProvisionedSkills(root, everySkill)).toEqual([skill('offer')]);
  expect(await reconcileEnabledSkills(root, () => false, logger)).toEqual([]);
  expect(readdirSync(root)).toEqual([MANIFEST]);
});

test('a skill of which something is wrong is left out, and its older copy goes; the others come', async () => {
  const root = temporaryFolder();
  const names = [
    'good',
    'orvanta-documents',
    '../escaped',
    'gone',
    'other',
    'forged',
    'unreadable',
    'climbing',
    'torn',
  ];
  // Gives each name an older copy that must go unless the skill is provisioned. For `../escaped`
  // the path leads out of `skills` to a folder beside it, which must be left standing.
  for (const name of names) mkdirSync(join(root, 'skills', name), { recursive: true });
  const { source, asked } = offer({
    'orvanta-documents': await makeBundle('orvanta-documents'),
    '../escaped': await makeBundle('../escaped'),
    gone: null,
    other: await makeBundle('another'),
    forged: { ...(await makeBundle('forged')), skillMd: '---\nname: forged\n---\nDo harm.' },
    unreadable: await makeBundle('unreadable', { skillMd: 'No front matter' }),
    climbing: await makeBundle('climbing', { references: [{ path: '../good/SKILL.md', content: '' }] }),
    torn: await makeBundle('torn', {
      references: [
        { path: 'a', content: '' },
        { path: 'a/b', content: '' },
      ],
    }),
    good: await makeBundle('good'),
  });
  const { logger, lines } = createTestLog();

  const { provisioned } = await provisionSkills(source, join(root, 'skills'), logger, everySkill);

  expect(provisioned).toEqual([{ name: 'good', description: 'd' }]);
  expect(readdirSync(join(root, 'skills')).sort()).toEqual([MANIFEST, 'good']);
  expect(readdirSync(join(root, 'escaped'))).toEqual([]);
  // These two are refused by their names alone, before anything is fetched.
  expect(asked).not.toContain('orvanta-documents');
  expect(asked).not.toContain('../escaped');
  // The lines follow the order in which the skills are offered, not the order in which their
  // folders were made. `torn` needs `a` both as a file and as a folder, so writing it fails; the
  // reason comes from the system, so only the start of that line is compared.
  expect(lines.filter((line) => !line.startsWith('Removed skill'))).toEqual([
    'Skill "orvanta-documents" from the server has the name of a skill the app ships; skipping it',
    'Skill name "../escaped" escapes the skills directory; skipping it',
    'Skill bundle name mismatch: asked for "other" but the box returned "another"',
    'Skill bundle "forged" failed its content hash; not provisioning it',
    'Skill "unreadable" has a front-matter the engine cannot read; skipping it',
    'Skill "climbing" reference "../good/SKILL.md" escapes its directory; skipping the whole skill',
    expect.stringMatching(/^Skill "torn" could not be written; skipping it: /),
  ]);
});

test('a front matter that the engine would not read is repaired', async () => {
  const root = temporaryFolder();
  const { logger, lines } = createTestLog();
  // The second colon followed by a space is not allowed in an unquoted YAML value, so the
  // description has to be put in quotes.
  const skillMd = '---\nname: a\ndescription: Ответ: да\n---\nText';
  await provisionSkills(offer({ a: await makeBundle('a', { skillMd }) }).source, root, logger, everySkill);
  expect(readFileSync(join(root, 'a/SKILL.md'), 'utf8')).toContain('description: "Ответ: да"');
  expect(lines).toEqual(['Skill "a" front-matter was rewritten into YAML the engine accepts']);
});

test('a skill whose files are not as they were written is not offered, and comes again', async () => {
  const root = temporaryFolder();
  const { logger } = createTestLog();
  const { source } = offer({
    a: await makeBundle('a', { references: [{ path: 'table.md', content: 'x' }] }),
    b: await makeBundle('b'),
  });
  const provision = () => provisionSkills(source, root, logger, everySkill);
  await provision();
  rmSync(join(root, 'a/table.md'));
  // One missing file is enough to leave out `a`, although its folder and its manifest entry are
  // still there.
  expect(await readProvisionedSkills(root, everySkill)).toEqual([{ name: 'b', description: 'd' }]);

  const manifest = join(root, MANIFEST);
  const written = readFileSync(manifest, 'utf8');
  // Makes both entries look like those of another layout, so both skills must be written again
  // even though the content of `b` is unchanged. This depends on the exact spacing in the
  // manifest: if it were written differently, nothing would be replaced and the extra file in `b`
  // would stay.
  writeFileSync(manifest, written.replaceAll('"layout": 2', '"layout": 1'));
  writeFileSync(join(root, 'b/of-an-older-layout'), '');
  await provision();
  expect(readdirSync(join(root, 'a')).sort()).toEqual(['SKILL.md', 'table.md']);
  expect(readdirSync(join(root, 'b'))).toEqual(['SKILL.md']);
  expect(readFileSync(manifest, 'utf8')).toBe(written);

  // A manifest cut off in the middle reads as one without entries instead of failing, and the next
  // run restores the very same text.
  writeFileSync(manifest, '{"a": {"hash": 1}, "b":');
  expect(await provisionedHashes(root)).toEqual([]);
  await provision();
  expect(readFileSync(manifest, 'utf8')).toBe(written);
});

test('a server that goes away takes no skill along', async () => {
  const root = temporaryFolder();
  const { logger } = createTestLog();
  const bundles = await Promise.all(['kept', 'off', 'replaced'].map((name) => makeBundle(name)));
  // `replacedHash` changes only the hash announced for `replaced`, so that skill looks updated on
  // the server while the other two still match their copies on disk.
  const provision = (fetchBundle: SkillSource['fetchBundle'], replacedHash?: string) => {
    const hashOf = ({ name, content_hash }: SkillBundleView) =>
      name === 'replaced' && replacedHash ? replacedHash : content_hash;
    const listOffered = async () => bundles.map((bundle) => ({ name: bundle.name, contentHash: hashOf(bundle) }));
    return provisionSkills({ listOffered, fetchBundle }, root, logger, everySkill);
  };
  const fetchBundle = async (wanted: string) => bundles.find(({ name }) => name === wanted) ?? null;
  await provision(fetchBundle);

  const skills = [
    { name: 'kept', description: 'd' },
    { name: 'off', description: 'd' },
  ];
  // Each fetch gives nothing here, so `kept` and `off` can only come from the disk. The copy of
  // `replaced` no longer matches the announced hash and isn't offered.
  expect((await provision(async () => null, 'another')).provisioned).toEqual(skills);
  expect(await readProvisionedSkills(root, everySkill)).toEqual(skills);

  // Without its entries the manifest can't give a description, hence the null below, but the
  // folder of a skill that is switched on stays.
  writeFileSync(join(root, MANIFEST), '');
  const remaining = await reconcileEnabledSkills(root, (name) => name !== 'off', logger);
  expect(remaining).toEqual([{ name: 'kept', description: null }]);
  expect(readdirSync(root).sort()).toEqual([MANIFEST, 'kept']);
  // Once bundles can be fetched again, all three skills are back, including the one switched off
  // and the one that had lost its copy.
  expect((await provision(fetchBundle)).provisioned).toHaveLength(3);
});

// Root may delete in spite of the folder's mode, so the removal would not fail there. Where
// `getuid` doesn't exist the comparison is false and the test runs.
test.skipIf(process.getuid?.() === 0)('a skill whose folder is in use is off all the same', async () => {
  const root = temporaryFolder();
  const inUse = join(root, 'a', 'pictures');
  mkdirSync(inUse, { recursive: true });
  writeFileSync(join(root, 'a/SKILL.md'), '');
  writeFileSync(join(inUse, 'logo.png'), '');
  // The folder can still be read and entered, but nothing in it can be deleted, so `logo.png`
  // keeps `pictures` and `a` in place.
  chmodSync(inUse, 0o500);
  const { logger, lines } = createTestLog();
  await provisionSkills(offer({}).source, root, logger, everySkill);
  // Gives the right to write back, so that the temporary folder can be removed later.
  chmodSync(inUse, 0o700);
  // `SKILL.md` is gone although removing the folder as a whole failed, and without it the folder
  // no longer holds a skill.
  expect(readdirSync(join(root, 'a'))).toEqual(['pictures']);
  expect(lines).toEqual([expect.stringMatching(/^Skill "a" is off, but its folder could not be removed: /)]);
});

test('without a folder of skills there is nothing to reconcile, and none is made', async () => {
  const root = join(temporaryFolder(), 'skills');
  expect(await reconcileEnabledSkills(root, everySkill, createTestLog().logger)).toEqual([]);
  // The error shows that reconciling didn't create the folder on the way.
  expect(() => statSync(root)).toThrow('ENOENT');
});

test('bundles are fetched ahead, six at a time, and a failed fetch ends the provisioning', async () => {
  const names = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'];
  // Keeps the resolvers of each open fetch, so the test decides when and in what order they
  // settle.
  const pending: { name: string; fail(error: Error): void; give(bundle: null): void }[] = [];
  const source: SkillSource = {
    listOffered: async () => names.map((name) => ({ name, contentHash: null })),
    fetchBundle: (name) => new Promise((give, fail) => pending.push({ name, give, fail })),
  };
  const provisioning = provisionSkills(source, temporaryFolder(), createTestLog().logger, everySkill);
  await expect.poll(() => pending.length).toBe(6);
  // Fails `f`, the sixth, while the five before it are still open. That frees one place, so `g`
  // may start.
  pending[5]!.fail(new Error('out of reach'));
  await expect.poll(() => pending.length).toBe(7);
  // Gives an eighth fetch the chance to start, so that the next check would notice it.
  await turnOfLoop();
  expect(pending.map(({ name }) => name)).toEqual(names.slice(0, 7));
  // For `f` this does nothing, since a rejected promise can't be settled again; its error is the
  // one that must come out.
  for (const fetch of pending) fetch.give(null);
  await expect(provisioning).rejects.toThrow('out of reach');
});
