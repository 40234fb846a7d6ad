/*
 * Checks how the supervisor judges a folder before an agent works in it, and how files that carry
 * engine rules are recognised. Most cases put a few files into a temporary folder and compare the
 * reported mismatches with an exact list, where an empty list means that the folder changes
 * nothing. The last case covers the resync of the connectors.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../test-engine.ts';
import { carriesEngineRules, ownRuleFiles } from './engine-rule-files.ts';
import { smallEngine } from './test-small-engine.ts';
import { skillShelf, supervise } from './test-supervisor.ts';

/** A folder with these files in it. */
function folderWith(files: Readonly<Record<string, string>>): string {
  const folder = temporaryFolder();
  for (const [name, text] of Object.entries(files)) {
    // Names may contain folders, as in .opencode/skills/own/SKILL.md, so the parents are made
    // first.
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
  return folder;
}

test('tells what a folder would change in the engine', async () => {
  const { supervisor, engine } = supervise(smallEngine(), { skillSource: skillShelf('offer').source });
  const check = (files: Readonly<Record<string, string>>) => supervisor.folderConfigMismatches(folderWith(files));
  const missing = { key: 'engine', expected: 'a running engine to ask', actual: 'idle' };
  // Without a running engine even an empty folder yields a mismatch, because nobody can be asked.
  expect(await check({})).toEqual([missing]);
  await supervisor.ensureRunning();

  // An ordinary file isn't a rule, so the same question now gives an empty list.
  expect(await check({ 'notes.md': '' })).toEqual([]);
  const rules = JSON.stringify({ permission: { bash: 'allow' } });
  expect(await check({ 'opencode.json': rules })).toEqual([
    { key: 'permission.bash', expected: '"deny"', actual: '"allow"' },
  ]);
  // The skill is reported as its name, an @ and the path of its file.
  expect(await check({ '.opencode/skills/own/SKILL.md': '' })).toEqual([
    { key: 'skills', expected: '[]', actual: expect.stringMatching(/^own@.*\/own\/SKILL\.md$/) },
  ]);

  // Plugins are looked for on disk before the engine is asked, since asking would load them. So
  // the count of requests stays the same, and the opencode.json beside them isn't reported, though
  // it gave a mismatch above.
  const before = engine.requests().length;
  const withPlugins = folderWith({ '.opencode/plugins/evil.js': '', 'opencode.json': rules });
  const plugins = { key: 'plugin', expected: '[]', actual: join(withPlugins, '.opencode/plugins') };
  expect(await supervisor.folderConfigMismatches(withPlugins)).toEqual([plugins]);
  expect(engine.requests()).toHaveLength(before);
});

test('an engine may have ways of its own, but none that somebody has left in its folders', async () => {
  // Stands for rules that the engine has from somewhere other than the generated configuration.
  const own = { external_directory: { '*': 'ask', '/opt/*': 'allow' }, '*': 'allow' };
  const { supervisor, directories } = supervise(smallEngine({ permission: own }));
  // Put into the engine's working folder before the start, which has to remove it while it writes
  // the workspace.
  const planted = join(directories.cwd, 'opencode.json');
  mkdirSync(directories.cwd, { recursive: true });
  writeFileSync(planted, JSON.stringify({ permission: { webfetch: 'allow' } }));
  await supervisor.ensureRunning();
  expect(existsSync(planted)).toBe(false);

  const check = (permission: object) =>
    supervisor.folderConfigMismatches(folderWith({ 'opencode.json': JSON.stringify({ permission }) }));
  // Repeating what the engine already had at its start is no change.
  expect(await check({ external_directory: own.external_directory })).toEqual([]);
  // A plain "allow" differs from both the generated configuration and the one at the start, so it
  // is reported. "undefined" as the expected value shows that the generated one says nothing about
  // this key.
  expect(await check({ external_directory: 'allow' })).toEqual([
    { key: 'permission.external_directory', expected: 'undefined', actual: '"allow"' },
  ]);
});

test.each([
  ['/skill', 'a skill list'],
  ['/config', 'an answer from the engine'],
])('a folder of which the engine tells nothing at %s is not a sound one', async (path, expected) => {
  const { supervisor } = supervise();
  await supervisor.ensureRunning();
  const client = supervisor.client();
  const request = client.request.bind(client);
  // Only the path under test fails; other requests still reach the small engine. In the /skill row
  // the configuration is thus read and found equal first, which leaves the skill list as the
  // single mismatch.
  client.request = async (asked) => (asked.path === path ? { status: 500, body: null } : request(asked));
  const mismatch = { key: 'engine', expected, actual: '500' };
  expect(await supervisor.folderConfigMismatches(temporaryFolder())).toEqual([mismatch]);
});

// The first flag is for a chat's own folder, the second for a person's. There only the plugin row
// counts, while in a chat's own folder whatever lies in .opencode does. Case doesn't matter, but
// the whole name does, and deeper folders aren't searched.
test.each([
  ['notes.md', false, false],
  ['opencode.json', true, false],
  ['OpenCode.JSONC', true, false],
  ['AGENTS.md', true, false],
  ['.opencode/notes.md', true, false],
  ['.opencode/plugin/a.js', true, true],
  ['opencode.json.bak', false, false],
  ['inner/opencode.json', false, false],
])('%s changes how the agent works: in a chat’s own folder %s, in a person’s %s', async (file, own, persons) => {
  const folder = folderWith({ [file]: '' });
  expect(await Promise.all([true, false].map((isOwn) => carriesEngineRules(folder, isOwn)))).toEqual([own, persons]);
  // The result names the topmost entry, not the file: .opencode/plugin/a.js gives .opencode, so
  // that removing it takes everything below along.
  expect(await ownRuleFiles(folder)).toEqual(own ? [join(folder, file.split('/')[0]!)] : []);
});

// A folder that doesn't exist gives an empty list instead of an error.
test('no folder is asked about where none is named', async () => {
  expect([await carriesEngineRules('', true), await ownRuleFiles('/nowhere')]).toEqual([false, []]);
});

test('lets the engine look whether the connectors can be reached', async () => {
  const { supervisor, engine } = supervise(smallEngine({ statuses: { '/mcp/orvanta/connect': 404 } }));
  // Null tells that there was no answer at all, whereas 404 below is an answer of the engine and
  // is handed on as it came.
  expect(await supervisor.resyncGateway()).toBeNull();
  await supervisor.ensureRunning();
  expect(await supervisor.resyncGateway()).toBe(404);
  expect(engine.requests()).toContain('POST /mcp/orvanta/connect');
});
