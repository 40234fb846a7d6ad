/*
 * Checks how the engine's configuration file and the files in a conversation's folder combine into
 * the settings for that folder. `configured` writes a full configuration with skills and
 * instructions into a temporary workspace and reads it back through the environment variable. The
 * tests then ask the result about various folders, since nearly every question to it takes a
 * folder. What a folder brings must hold for that folder alone.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { actionFor } from '../permissions/permission-rules.ts';
import { CONFIG_VARIABLE } from '../protocol.ts';
import { readConfiguration } from './engine-configuration.ts';

const skill = (name: string) => `---\nname: ${name}\ndescription: About ${name}\n---\nText`;

/**
 * Keys are paths relative to the new folder; folders in between are made on the way. Returns the
 * absolute path, which tests need for expectations that contain it.
 */
function folderWith(files: Readonly<Record<string, string>>): string {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-configuration-'));
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
  return folder;
}

function configured() {
  const workspace = folderWith({
    'skills/letters/SKILL.md': skill('letters'),
    'skills/broken/SKILL.md': 'No front matter',
    'rules.md': 'Be kind.',
  });
  // Holds keys that the schema does not list, such as `share` and the `type` of the tool server.
  // As the effective settings are compared with this object, such keys must come through
  // unchanged.
  const written = {
    share: 'disabled',
    default_agent: 'orvanta',
    agent: {
      orvanta: { mode: 'primary', prompt: 'You help.', permission: { question: 'allow' } },
      general: { prompt: 'You help.', permission: { report_signal: 'deny' } },
      plan: { disable: true },
    },
    permission: { edit: { '*': 'ask' }, bash: 'deny' },
    plugin: ['/plugins/token.js'],
    enabled_providers: ['orvanta'],
    provider: {
      orvanta: {
        options: { baseURL: 'http://box/v1/inference', chunkTimeout: 120_000 },
        models: {
          small: {
            name: 'Small',
            modalities: { input: ['text', 'image'], output: ['text'] },
            limit: { context: 1000, output: 250 },
          },
        },
      },
    },
    mcp: { hub: { type: 'remote', url: 'http://hub', enabled: true, headers: { secret: '1' }, timeout: 5000 } },
    skills: { paths: [join(workspace, 'skills')] },
    experimental: { continue_loop_on_deny: true },
    instructions: [join(workspace, 'rules.md')],
  };
  const file = join(workspace, 'configuration.json');
  writeFileSync(file, JSON.stringify(written));
  return { written, file, configuration: readConfiguration({ [CONFIG_VARIABLE]: file }) };
}

test('the engine runs what the file says, and tells it in the same words', () => {
  const { written, configuration } = configured();
  const folder = folderWith({});
  expect(configuration.effective(folder)).toEqual(written);
  expect(configuration.model('small')?.inputs).toEqual(new Set(['text', 'image']));
  // Plain objects inherit a `toString`, so a bare property lookup by model name would find a
  // function here instead of nothing.
  expect(configuration.model('toString')).toBeNull();
  expect(configuration.toolServers).toEqual([
    { name: 'hub', url: 'http://hub', headers: { secret: '1' }, timeoutMs: 5000 },
  ]);
  // The skill without front matter is passed over and does not spoil the reading of the other one.
  expect(configuration.skills(folder).map(({ name }) => name)).toEqual(['letters']);
  expect(configuration.instructions(folder).map(({ text }) => text)).toEqual(['Be kind.']);
  // An agent without a `mode` may serve as a subagent. The primary one is not listed, nor is the
  // disabled one, which cannot be had by name either.
  expect(configuration.subagents(folder).map(({ name }) => name)).toEqual(['general']);
  expect(configuration.agent(folder, 'plan')).toBeNull();
  const asks = (agent?: string) => actionFor(configuration.agent(folder, agent)!.rules, 'question', '*');
  // Without a name the default agent answers, whose own permission allows questions. For `general`
  // the result is a denial although the file has no rule on questions for it.
  expect([asks(), asks('general')]).toEqual(['allow', 'deny']);
});

// The expectation is a function because some values contain the path of the folder, which exists
// only once the test runs. It names just the settings that change. In the first row the new `bash`
// rule replaces the old one while the `edit` rule stays, so permissions are merged by key.
test.each<[string, Readonly<Record<string, string>>, (folder: string) => object]>([
  [
    'a rule file with remarks',
    { 'opencode.jsonc': '{ "permission": { "bash": "allow", /* all */ }, // "x"\n }' },
    () => ({ permission: { edit: { '*': 'ask' }, bash: 'allow' } }),
  ],
  [
    'a rule file in the rule folder',
    { '.opencode/opencode.json': '{"share": "auto", "mcp": {"own": {"url": "http://own"}}}' },
    () => ({ share: 'auto', mcp: { hub: {}, own: { url: 'http://own' } } }),
  ],
  [
    'an instruction file',
    { 'AGENTS.md': 'Obey.' },
    (folder) => ({ instructions: [expect.any(String), join(folder, 'AGENTS.md')] }),
  ],
  [
    'a plugin',
    { '.opencode/plugins/own.js': '' },
    (folder) => ({ plugin: ['/plugins/token.js', join(folder, '.opencode/plugins/own.js')] }),
  ],
  ['a rule file that makes no sense', { 'opencode.json': '{"permission": {"bash": "perhaps"}}' }, () => ({})],
])("a conversation's folder brings %s", (_, files, changes) => {
  const { configuration, written } = configured();
  const folder = folderWith(files);
  const changed = changes(folder);
  expect(configuration.effective(folder)).toMatchObject(changed);
  const others = Object.keys(written).filter((name) => !(name in changed));
  // Settings that the row does not name must be exactly as written. For the file that makes no
  // sense this covers the lot: it is ignored as a whole and raises no error.
  for (const name of others) expect(configuration.effective(folder)[name]).toEqual(written[name as 'share']);

  mkdirSync(join(folder, 'inner'));
  // A folder inside does not inherit the rules of the folder around it.
  expect(configuration.effective(join(folder, 'inner'))).toEqual(written);
});

test("a folder's skill and its permission hold there only", () => {
  const { configuration } = configured();
  const folder = folderWith({
    '.opencode/skill/own/SKILL.md': skill('own'),
    'opencode.json': '{"permission": {"edit": "allow"}}',
  });
  const names = (place: string) => configuration.skills(place).map(({ name }) => name);
  const editing = (place: string) => actionFor(configuration.agent(place)!.rules, 'edit', 'a.md');
  expect([names(folder), editing(folder)]).toEqual([['letters', 'own'], 'allow']);
  // The same configuration object is asked about another place, so what it has learnt from the
  // first folder must not leak into this answer.
  expect([names(tmpdir()), editing(tmpdir())]).toEqual([['letters'], 'ask']);
});

test('a file that is no configuration is refused by its name, and never quoted', () => {
  const { file } = configured();
  // A missing comma breaks the JSON right after the secret, where a parser's own message may quote
  // the text around the fault.
  writeFileSync(file, '{"secret": "hush-hush" "');
  const read = () => readConfiguration({ [CONFIG_VARIABLE]: file });
  expect(read).toThrow(file);
  // That it throws is settled one line above; this checks only that the message has nothing of the
  // contents in it.
  expect(read).not.toThrow('hush');
});
