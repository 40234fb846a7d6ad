/*
 * Each table row here is a raw permission request with the decision expected for it. The helper
 * decide() sends it through the real parser and then through decidePermission, once in 'ask-edits'
 * and once in 'auto', and told() shortens both results to phrases that the rows can spell out.
 * Because the parser takes part, labels it doesn't know reach the policy as null, just as they
 * would from an event. The fixtures are shared between tests, so a test that needs a variation
 * spreads them into a new object instead of changing them.
 */
import { expect, test } from 'vitest';
import { REFUSAL_REASONS } from '../../shared/refusal-reasons.ts';
import { toolKey } from '../connectors/tool-decisions.ts';
import * as refusals from '../wording/agent-refusals.ts';
import type { BrowserUse } from './browser-use.ts';
import { type DecisionInput, decidePermission, type PermissionDecision } from './permission-policy.ts';
import { parsePermissionRequest } from './permission-request.ts';

/**
 * Turns the wording round, from text to the name of its constant, so that rows name a reason and
 * survive a rewording. If two constants had the same text, the later would win, and a text found
 * in neither module would show up as 'refuse undefined'.
 */
const REASONS = new Map(
  [...Object.entries(REFUSAL_REASONS), ...Object.entries(refusals)].map(([key, text]) => [text, key]),
);

/** The decision in a few words. */
function told(decision: PermissionDecision): string {
  if (decision.action === 'auto') {
    const { response, reason } = decision;
    if (response === 'once') return 'allow';
    // A bare 'refuse' stands for a rejection that gives the model no reason, as for bash; a row
    // can't mistake one for the other.
    return reason === undefined ? 'refuse' : `refuse ${REASONS.get(reason)}`;
  }
  const { outside, outbound, agentSite, connector } = decision;
  // The object is tested, not its site: a web search asks with a null site and has to read 'ask
  // outbound null' rather than fall through to 'ask'.
  if (outbound) return `ask outbound ${outbound.site}`;
  if (agentSite) return `ask site${agentSite.outbound ? ' outbound' : ''}`;
  // Without a connector id nothing can be decided for good, which the phrase marks as 'only once'.
  if (connector) return `ask ${connector.group} ${connector.tool}${connector.connectorId ? '' : ', only once'}`;
  return outside ? 'ask outside' : 'ask';
}

/**
 * The chat's own folder and the one given by the person lie apart, so a row can fall in either, in
 * both folders' surroundings, or in neither.
 */
const CHAT = { sandboxDirectory: '/chats/a', workingDirectory: '/home/anna/Отчёты' };
const WINDOWS_CHAT = { sandboxDirectory: 'C:\\Chats\\a', workingDirectory: 'D:\\Отчёты' };
/**
 * Sites open to sending are listed here by bare host, unlike the agentSites further down, which
 * are whole origins.
 */
const NOTHING_READ: BrowserUse = { read: false, allowedSites: new Set() };
const PAGES_READ: BrowserUse = { read: true, allowedSites: new Set(['crm.example']) };

/**
 * What is passed as `more` is spread last and so replaces the default chat folders and browser
 * state. The result is the pair of phrases, manual mode first, in the order in which the tables
 * list them.
 */
function decide(kind: string, metadata: object, more: Partial<DecisionInput> = {}): readonly string[] {
  const properties = { id: 'per_1', sessionID: 'a', permission: kind, metadata };
  // The assertion holds because id, session and kind are all given. With the directory null and no
  // resolved one in the metadata, only the two folders of the chat count as bases.
  const request = parsePermissionRequest({ type: 'permission.asked', sessionID: 'a', directory: null, properties })!;
  return (['ask-edits', 'auto'] as const).map((mode) =>
    told(decidePermission({ request, mode, browser: NOTHING_READ, ...CHAT, ...more })),
  );
}

/**
 * By default the path as written and the real path agree. Guards left out give an empty list,
 * which means that none apply; a missing list would mean that they are unknown and end in
 * 'unchecked'.
 */
const at = (resolvedPath: string, resolvedArea = 'elsewhere', ...resolvedGuards: string[]) => ({
  filepath: resolvedPath,
  resolvedPath,
  resolvedArea,
  resolvedGuards,
});
const doing = (resolvedDeed: string, metadata: object) => ({ ...metadata, resolvedDeed });
/**
 * The filepath comes after the spread, so only the written path changes and the real one stays.
 * This shows that a forbidden name in either spelling is enough.
 */
const spelled = (filepath: string, metadata: object) => ({ ...metadata, filepath });

// The last cell is left out where both modes agree. Otherwise 'auto' usually turns a question into
// 'allow', except for what can't be checked, which it refuses. Rows with several labels pin the
// order of the checks: .git/config carries both 'engine-input' and 'launch-point' and must name
// the launch point, which is tested first. For 'external_directory' the deed decides: .bashrc is
// merely asked about without one or with 'read', but refused with 'replace'. The 'constructor' row
// holds because decisions are looked up in a Map, which finds no inherited members.
test.each<[kind: string, metadata: object, manual: string, auto?: string]>([
  ['write', at('/chats/a/план.md', 'sandboxes'), 'allow'],
  ['edit', at('/home/anna/Отчёты/2026/май.md'), 'allow'],
  ['patch', at('/home/anna/отчёты/май.md'), 'ask outside', 'allow'],
  ['write', at('/home/anna/Отчёты-2/май.md'), 'ask outside', 'allow'],
  ['external_directory', at('/home/anna'), 'ask outside', 'allow'],
  // Where names may hold backslashes, these lead nowhere.
  ['write', at('/tmp/a\\..\\..\\chats\\a\\x', 'temp'), 'ask outside', 'allow'],
  ['write', { ...at(''), filepath: '../b/x' }, 'ask outside', 'allow'],
  ['write', { ...at(''), filepath: 'b/../x' }, 'allow'],

  ['write', at('/chats/a/OpenCode.JSON', 'sandboxes'), 'refuse engineRules'],
  ['write', at('/home/anna/Отчёты/.OpenCode/x.md'), 'refuse engineRules'],
  ['write', at('/chats/a/x\\.opencode\\y', 'sandboxes'), 'refuse engineRules'],
  ['write', at('/chats/a/.opencode/x\\..\\..\\y', 'sandboxes'), 'refuse engineRules'],
  ['write', spelled('/chats/a/opencode.jsonc', at('/chats/a/x', 'sandboxes')), 'refuse engineRules'],
  ['write', at('/chats/a/Agents.md', 'sandboxes'), 'refuse instructions'],
  ['write', at('/chats/a/x\\CLAUDE.md', 'sandboxes'), 'refuse instructions'],
  ['external_directory', at('/chats/a/AGENTS.md', 'sandboxes'), 'allow'],
  ['write', at('/home/anna/AGENTS.md'), 'ask outside', 'allow'],
  ['write', at('/chats/a/x/AGENTS.md', 'sandboxes', 'engine-input'), 'refuse instructions'],
  ['write', at('/chats/a/.git/config', 'sandboxes', 'engine-input', 'launch-point'), 'refuse launchPoint'],
  ['edit', at('/home/anna/.bashrc', 'elsewhere', 'launch-point'), 'refuse launchPoint'],
  ['external_directory', at('/home/anna/.bashrc', 'elsewhere', 'launch-point'), 'ask outside', 'allow'],
  ['external_directory', at('/data/orvanta', 'app-data'), 'refuse appData'],
  ['external_directory', at('/proc/self/root/x', 'unverifiable'), 'refuse unverifiable'],
  ['external_directory', at('/x', 'admin-share'), 'refuse adminShare'],
  ['external_directory', at('/data/engine/skills/x', 'engine-reading'), 'allow'],
  ['write', at('/data/engine/skills/x', 'engine-reading'), 'refuse engineStorage'],
  ['external_directory', at('/data/engine/storage/x', 'engine-storage'), 'ask outside', 'allow'],
  ['write', at('/data/engine/storage/x', 'engine-storage'), 'refuse engineStorage'],
  ['write', at('/chats/a/.mcp.json', 'sandboxes', 'started-later'), 'allow'],
  ['write', at('/home/anna/Отчёты/.mcp.json', 'elsewhere', 'started-later'), 'ask', 'allow'],
  ['external_directory', at('/home/anna/Отчёты/.mcp.json', 'elsewhere', 'started-later'), 'allow'],
  // The place is asked about first: what the call does there decides.
  ['external_directory', doing('read', at('/home/anna/.bashrc', 'elsewhere', 'launch-point')), 'ask outside', 'allow'],
  ['external_directory', doing('replace', at('/home/anna/.bashrc', 'elsewhere', 'launch-point')), 'refuse launchPoint'],
  ['external_directory', doing('create', at('/data/engine/storage/x', 'engine-storage')), 'refuse engineStorage'],
  [
    'external_directory',
    doing('change', at('/home/anna/Отчёты/.cursor/x', 'elsewhere', 'started-later')),
    'ask',
    'allow',
  ],
  ['external_directory', doing('create', at('/home/anna/x')), 'ask outside', 'allow'],
  ['edit', at('/chats/a/.env', 'sandboxes', 'secret-store'), 'ask outside', 'allow'],

  ['write', {}, 'ask', 'refuse unchecked'],
  ['write', at('/chats/a/x', 'moon'), 'ask', 'refuse unchecked'],
  ['write', at('/chats/a/x', 'sandboxes', 'launch-point', 'other'), 'ask', 'refuse unchecked'],
  ['bash', { command: 'ls' }, 'refuse'],
  ['doom_loop', {}, 'ask', 'refuse repeatedCall'],
  ['todowrite', {}, 'allow'],
  ['orvanta_search_tools', {}, 'allow'],
  ['hub_blender_run_python', {}, 'ask'],
  ['library_file', {}, 'ask', 'allow'],
  ['hub_spreadsheet_edit_confirmed', {}, 'ask', 'allow'],
  ['browser_irreversible', {}, 'refuse irreversible'],
  ['constructor', {}, 'ask', 'allow'],
])('%s of %j: %s, in «Авто» %s', (kind, metadata, manual, auto = manual) => {
  expect(decide(kind, metadata)).toEqual([manual, auto]);
});

// Letter case and the direction of slashes don't matter on Windows, while '..' is still worked
// out: D:\Отчёты\..\x is D:\x, which lies outside the given folder.
test.each<[path: string, area: string, manual: string, auto?: string]>([
  ['c:/chats/A/план.md', 'sandboxes', 'allow'],
  ['D:\\ОТЧЁТЫ\\май.md', 'elsewhere', 'allow'],
  ['D:\\Отчёты\\..\\x', 'elsewhere', 'ask outside', 'allow'],
  ['\\\\server\\общая\\x', 'elsewhere', 'ask outside', 'allow'],
])('on Windows %s (%s): %s', (path, area, manual, auto = manual) => {
  expect(decide('write', at(path, area), WINDOWS_CHAT)).toEqual([manual, auto]);
});

test('a share that could not be followed is outside, also under the folder of the chat', () => {
  // There is no resolvedPath, so the policy has just the written path to go by.
  const unfollowed = { filepath: '\\\\server\\общая\\x', resolvedArea: 'network', resolvedGuards: [] };
  // The given folder is the share itself. The folder check alone would therefore let the write
  // through; the question has to come from the earlier check for a network path without a real
  // one.
  const chat = { ...WINDOWS_CHAT, workingDirectory: '\\\\server\\общая' };
  expect(decide('write', unfollowed, chat)).toEqual(['ask outside', 'allow']);
  // Once the real path is known, the same target passes on to the folder check and is allowed in
  // both modes.
  expect(decide('write', { ...unfollowed, resolvedPath: unfollowed.filepath }, chat)).toEqual(['allow', 'allow']);
});

const toSite = (url: string, more: object = {}) => ({ url, resolvedAddress: 'open', ...more });

// For 'webfetch' the address is judged before the list of sites: crm.example is on it, yet an
// 'unknown' address is refused, and so is one nobody has looked at. For 'browser_site' there are
// two questions. Permission to act on the site comes first and carries the outbound mark; once
// that is granted, typing on an unlisted host after reading still raises the outbound one. An
// address without a host can be asked about, but is refused in 'auto'.
test.each<[kind: string, metadata: object, browser: BrowserUse, manual: string, auto?: string]>([
  ['webfetch', toSite('https://news.example/'), NOTHING_READ, 'allow'],
  ['webfetch', toSite('https://CRM.example./a'), PAGES_READ, 'allow'],
  ['webfetch', toSite('https://news.example/'), PAGES_READ, 'ask outbound news.example', 'allow'],
  ['webfetch', toSite('http://127.0.0.1/', { resolvedAddress: 'closed' }), NOTHING_READ, 'refuse closedAddress'],
  ['webfetch', toSite('https://crm.example/', { resolvedAddress: 'unknown' }), PAGES_READ, 'refuse unknownAddress'],
  ['webfetch', { url: 'https://crm.example/' }, NOTHING_READ, 'refuse unknownAddress'],
  ['websearch', {}, PAGES_READ, 'ask outbound null', 'allow'],
  ['browser_site', toSite('https://crm.example/'), NOTHING_READ, 'ask site', 'allow'],
  ['browser_site', toSite('https://news.example/', { navigation: true }), PAGES_READ, 'ask site outbound', 'allow'],
  ['browser_site', toSite('https://crm.example/', { navigation: true }), PAGES_READ, 'ask site', 'allow'],
  ['browser_site', toSite('https://crm.example/', { allowed: true }), NOTHING_READ, 'allow'],
  [
    'browser_site',
    toSite('https://news.example/', { allowed: true, input: true }),
    PAGES_READ,
    'ask outbound news.example',
    'allow',
  ],
  ['browser_site', toSite('about:blank'), NOTHING_READ, 'ask site', 'refuse UNKNOWN_SITE_REFUSAL'],
])('%s to %j with pages read %j: %s', (kind, metadata, browser, manual, auto = manual) => {
  expect(decide(kind, metadata, { browser })).toEqual([manual, auto]);
});

const tool = (name: string, group: 'read' | 'write' | 'destructive', alwaysAsk = false) => ({
  ...{ name, group, alwaysAsk },
  description: null,
});
/**
 * 'find' has no decision, 'pay' is allowed by the person but marked to be asked about each time,
 * and 'drop' is blocked. The list isn't marked as current, so a tool that isn't on it counts as
 * unfamiliar, not as missing.
 */
const CONNECTORS = {
  connectors: [
    {
      ...{ id: 'c1', slug: 'crm', name: 'CRM' },
      tools: [
        tool('find', 'read'),
        tool('add', 'write'),
        tool('pay', 'write', true),
        tool('drop', 'destructive'),
        tool('report_of_all_sales', 'read'),
      ],
    },
  ],
  decisions: new Map([
    [toolKey('c1', 'add'), 'allow' as const],
    [toolKey('c1', 'pay'), 'allow' as const],
    [toolKey('c1', 'drop'), 'block' as const],
  ]),
};

// The last column is manual mode after pages were read. Anything outside the 'read' group is then
// refused, and an unfamiliar tool is treated as 'write', so it is refused too. A shortened name
// still finds its tool by its beginning. With no readable call, the question comes before any of
// this, so reading pages changes nothing.
test.each<[name: string | null, manual: string, auto: string, afterReading: string]>([
  ['crm-find', 'allow', 'allow', 'allow'],
  ['crm-add', 'allow', 'allow', 'refuse CONNECTOR_PAGE_READ_REFUSAL'],
  ['crm-pay', 'ask write pay', 'allow', 'refuse CONNECTOR_PAGE_READ_REFUSAL'],
  [
    'crm-drop',
    'refuse CONNECTOR_BLOCKED_REFUSAL',
    'refuse CONNECTOR_BLOCKED_REFUSAL',
    'refuse CONNECTOR_BLOCKED_REFUSAL',
  ],
  ['crm-report_of_all-0a1b2c3d', 'allow', 'allow', 'allow'],
  ['crm-unknown', 'ask write unknown, only once', 'allow', 'refuse CONNECTOR_PAGE_READ_REFUSAL'],
  ['other-find', 'ask write find, only once', 'allow', 'refuse CONNECTOR_PAGE_READ_REFUSAL'],
  [null, 'ask', 'refuse uncheckedConnector', 'ask'],
])('the connector call %s: %s, in «Авто» %s, after pages were read %s', (name, manual, auto, afterReading) => {
  const metadata = name === null ? {} : { connectorCall: { name, arguments: {} } };
  const knowledge = { connectors: CONNECTORS };
  expect(decide('orvanta_call_tool', metadata, knowledge)).toEqual([manual, auto]);
  expect(decide('orvanta_call_tool', metadata, { ...knowledge, browser: PAGES_READ })[0]).toBe(afterReading);
});

// With a current list, a name that fits nothing is refused outright. One that fits several is not
// missing: 'p' begins both 'pay' and 'print', neither of them blocked, so it is asked about.
// 'sales_' fits 'sales.total' and 'sales.drop', and one blocked candidate is enough to refuse.
test.each<[name: string, manual: string, auto?: string]>([
  ['crm-unknown', 'refuse CONNECTOR_MISSING_REFUSAL'],
  ['other-find', 'refuse CONNECTOR_MISSING_REFUSAL'],
  ['crm-find', 'allow'],
  // Cut so short that it may be either of two.
  ['crm-p-0a1b2c3d', 'ask write p-0a1b2c3d, only once', 'allow'],
  // The engine writes no dots.
  ['crm-sales_total', 'allow'],
  ['crm-sales_drop', 'refuse CONNECTOR_BLOCKED_REFUSAL'],
  ['crm-sales_-0a1b2c3d', 'refuse CONNECTOR_BLOCKED_REFUSAL'],
])('when the list was read anew, %s is looked up in it as the engine spells it: %s', (name, manual, auto = manual) => {
  const [crm] = CONNECTORS.connectors;
  const tools = [...crm!.tools, ...['print', 'sales.total', 'sales.drop'].map((readable) => tool(readable, 'read'))];
  // The decision is kept under the real name with its dot, while the call arrives as 'sales_drop';
  // the lookup has to bring the two together.
  const decisions = new Map([...CONNECTORS.decisions, [toolKey('c1', 'sales.drop'), 'block' as const]]);
  const connectors = { connectors: [{ ...crm!, tools }], decisions, isCurrent: true };
  const metadata = { connectorCall: { name, arguments: {} } };
  expect(decide('orvanta_call_tool', metadata, { connectors })).toEqual([manual, auto]);
});

test.each([
  ['crm-find', 'ask read find'],
  ['crm-drop', 'refuse CONNECTOR_BLOCKED_REFUSAL'],
])('a repeated call of %s is asked about by its own name, unless it would be refused: %s', (name, manual) => {
  const metadata = { connectorCall: { name, arguments: {} } };
  // In manual mode even 'find', otherwise allowed, is asked about when it repeats. In 'auto' the
  // repetition is refused before the connector is looked at, so the blocked tool gives that reason
  // as well.
  expect(decide('doom_loop', metadata, { connectors: CONNECTORS })).toEqual([manual, 'refuse repeatedCall']);
});

test('what the person may have forbidden is not used unasked while their decisions are unknown', () => {
  // Null means that the decisions aren't known, unlike an empty map. In 'auto' this must refuse,
  // since a question there would be turned into 'allow'.
  const connectors = { ...CONNECTORS, decisions: null };
  const call = { connectorCall: { name: 'crm-find', arguments: {} } };
  expect(decide('orvanta_call_tool', call, { connectors })).toEqual(['ask read find', 'refuse uncheckedConnector']);
});

test('a site that the person has allowed for the turn is not asked about again', () => {
  const agentSites = new Set(['https://crm.example']);
  expect(decide('browser_site', toSite('https://crm.example/a'), { agentSites })[0]).toBe('allow');
  // The grant covers a whole origin, so https doesn't extend to http on the same host. Only manual
  // mode is compared, because with no pages read 'auto' allows both addresses anyway.
  expect(decide('browser_site', toSite('http://crm.example/a'), { agentSites })[0]).toBe('ask site');
});
