/*
 * Checks that comparing the written configuration with a reported one accepts an engine's own
 * additions, names the place of a difference, and neither shows secrets nor throws on odd input.
 * `report` plays the engine: it copies the configuration, fills in extras and applies the test's
 * change. `check` then compares the result with what was written; the tests about folders also
 * pass a report from the start.
 */
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { describeMismatches } from './config-mismatch.ts';
import { GATEWAY_SECRET, PLUGIN_SECRET, testConfig } from './test-config.ts';
import { verifyEffectiveConfig } from './verify-effective-config.ts';

const config = testConfig();

// biome-ignore lint/suspicious/noExplicitAny: what an engine reports is changed at any place
type Reported = any;

const OWN_FOLDERS = { '*': 'ask', '/engine/tmp/*': 'allow' };

/** What an engine reports of the written configuration, with what it fills in itself. */
function report(change: (reported: Reported) => void = () => {}): unknown {
  // A deep copy, because the tests share `config` and the lines below write into the copy, as
  // `change` does.
  const reported: Reported = structuredClone(config);
  for (const agent of ['build', 'plan', 'explore'])
    Object.assign(reported.agent[agent], { options: {}, permission: {} });
  // Members that the application doesn't write. An empty `command` is accepted, while one that
  // holds something is a mismatch, as a case below shows.
  Object.assign(reported, { username: 'anna', mode: {}, command: {}, keybinds: { leader: 'x' } });
  // The browser plugin's folder has a space and Cyrillic letters, which a file URL
  // percent-encodes, so comparing the plain texts would find a false difference.
  reported.plugin = reported.plugin.map((path: string) => pathToFileURL(path).href);
  const { read, ...rest } = reported.permission;
  // Built anew because assigning could only append a key. 'ba*' must stand before the written
  // `bash`, where it is accepted; 'b?sh' in the table below lands after it and is a mismatch.
  reported.permission = {
    'ba*': 'allow',
    read,
    ...rest,
    '*': 'allow',
    'lsp_*': 'allow',
    external_directory: OWN_FOLDERS,
  };
  change(reported);
  // Passing through JSON gives the value the form of a parsed answer: members that are undefined
  // drop out.
  return JSON.parse(JSON.stringify(reported));
}
const check = (effective: unknown) => verifyEffectiveConfig(config, effective, [PLUGIN_SECRET]);

test('takes what an engine adds of its own accord', () => {
  expect(check(report())).toEqual([]);
});

// Each change must give exactly one mismatch, so a second one fails the case too. `constructor`
// and `toString` are names that plain objects inherit: a lookup that didn't ask for own members
// would take them for known ones.
test.each<[key: string, actual: string, change: (reported: Reported) => void]>([
  ['share', '"auto"', (it) => Object.assign(it, { share: 'auto' })],
  ['permission.bash', '"allow"', (it) => Object.assign(it.permission, { bash: 'allow' })],
  ['permission.b?sh', '{"*":"allow"}', (it) => Object.assign(it.permission, { 'b?sh': { '*': 'allow' } })],
  ['provider.orvanta.baseURL', 'undefined', (it) => Object.assign(it, { provider: { orvanta: 'x' } })],
  ['plugin', '["/x.js"]', (it) => Object.assign(it, { plugin: ['/x.js'] })],
  ['mcp', '["orvanta","hub","constructor"]', (it) => Object.assign(it.mcp, { constructor: {} })],
  ['mcp.hub', 'undefined', (it) => delete it.mcp.hub],
  ['mcp.hub.enabled', 'false', (it) => Object.assign(it.mcp.hub, { enabled: false })],
  [
    'mcp.orvanta.headers.x-orvanta-token-secret',
    '"<redacted>"',
    (it) => Object.assign(it.mcp.orvanta.headers, { 'x-orvanta-token-secret': 'other' }),
  ],
  [
    'mcp.orvanta.headers',
    '["x-orvanta-token-secret","cookie"]',
    (it) => Object.assign(it.mcp.orvanta.headers, { cookie: 'a' }),
  ],
  ['default_agent', '"build"', (it) => Object.assign(it, { default_agent: 'build' })],
  ['agent', '["toString"]', (it) => Object.assign(it.agent, { toString: {} })],
  ['agent.general', '"missing"', (it) => delete it.agent.general],
  ['agent.build', '["options"]', (it) => Object.assign(it.agent.build, { options: { a: 1 } })],
  ['agent.plan', '["disable"]', (it) => Object.assign(it.agent.plan, { disable: false })],
  ['experimental', '{"hook":{}}', (it) => Object.assign(it, { experimental: { hook: {} } })],
  ['command', '{"go":{}}', (it) => Object.assign(it, { command: { go: {} } })],
  ['skills.paths', '["/x"]', (it) => Object.assign(it, { skills: { paths: ['/x'] } })],
  ['instructions', 'undefined', (it) => delete it.instructions],
])('tells a difference in %s', (key, actual, change) => {
  expect(check(report(change))).toEqual([expect.objectContaining({ key, actual })]);
});

test.each<[key: string, added: object]>([
  ['permission.*', { '*': { '*': 'allow' } }],
  ['permission.external_directory', { external_directory: { ...OWN_FOLDERS, '/home/*': 'allow' } }],
  // Ours ask for every connector.
  ['permission.orvanta_crm_delete', { orvanta_crm_delete: 'allow' }],
])('in a folder, %s counts once it is not as it was at the start', (key, added) => {
  // The fourth argument is the report from the start, against which the folder's permissions are
  // held. A new 'ask' passes, while the additions in the table, which allow something, are told
  // of.
  const inFolder = (permission: object) =>
    verifyEffectiveConfig(
      config,
      report((it) => Object.assign(it.permission, permission)),
      [],
      report(),
    );
  expect(inFolder({ codesearch: 'ask' })).toEqual([]);
  expect(inFolder(added)).toEqual([expect.objectContaining({ key, expected: 'undefined' })]);
});

test('shows no secret, wherever somebody has copied it to', () => {
  const shown = describeMismatches(
    verifyEffectiveConfig(
      config,
      report((it) => {
        // These two values are in no list of secrets. They are hidden by the name of their member,
        // whatever its letter case and however deep it lies in arrays and objects.
        it.share = { Authorization: ['Bearer x-token'], deep: [{ cookie: 'x-cookie' }] };
        // Here the secrets stand in keys and within longer text, where only a search for the
        // secret itself finds them. The gateway's isn't passed in below: it is known from the
        // headers of the written configuration.
        it.command = { [PLUGIN_SECRET]: `say ${GATEWAY_SECRET}` };
        it.agent[`helper-${PLUGIN_SECRET}`] = {};
        it.permission[`*${PLUGIN_SECRET}`] = 'allow';
      }),
      [PLUGIN_SECRET],
      report(),
    ),
  );
  expect(shown).toMatch(
    /^share expected "disabled" but the engine reports \{.*\}; permission.*; agent expected .*; command expected/,
  );
  for (const secret of [PLUGIN_SECRET, GATEWAY_SECRET, 'x-token', 'x-cookie']) expect(shown).not.toContain(secret);
});

// `JSON.parse` makes `__proto__` an own member, which an object literal would not. The last value
// is 50_000 levels deep, enough to exhaust the stack of a function that follows it without a
// limit.
test.each([
  null,
  [],
  'text',
  { permission: [], provider: [], mcp: 7, agent: null, plugin: {}, skills: 'x', instructions: null, mode: 0 },
  JSON.parse(`{"__proto__":{"share":"disabled"},"mcp":{"__proto__":{}},"agent":{"__proto__":null}}`),
  JSON.parse(`{"permission":${'{"a":'.repeat(50_000)}1${'}'.repeat(50_000)}}`),
])('finds fault with any answer instead of failing (%#)', (effective) => {
  expect(check(effective).length).toBeGreaterThan(0);
});
