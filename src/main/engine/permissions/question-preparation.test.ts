/*
 * Drives QuestionPreparation with permission questions and checks what it adds to their metadata,
 * when it delivers them and when it drops them. Events passed to route tell it of running calls,
 * parent sessions and endings; prepare then gives the completed question, or null once nobody
 * waits for it. Messages, address checks and waits are faked, while files are real ones in a
 * temporary folder.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { temporaryFolder } from '../test-engine.ts';
import { QuestionPreparation } from './question-preparation.ts';

/**
 * Questions and tool parts carry the same two ids, which tie a question to its call.
 */
const CALL = { messageID: 'msg_1', callID: 'call_1' };

function ask(permission: string, metadata: JsonObject = {}, id = 'per_1'): RelayedEvent {
  const properties = { id, permission, metadata: { resolvedDirectory: '/chat', ...metadata }, tool: CALL };
  return { type: 'permission.asked', sessionID: 'ses_1', directory: '/chat', properties };
}

const event = (type: string, properties: JsonObject): RelayedEvent => ({
  ...{ type, properties },
  sessionID: 'ses_1',
  directory: '/chat',
});
const toolPart = (tool: string, state: unknown) => ({ type: 'tool', tool, sessionID: 'ses_1', ...CALL, state });
const running = (input: unknown) => ({ status: 'running', input });

/** Messages in which the call reaches one state after the other, one each time they are read. */
function messagesWith(tool: string, ...states: unknown[]) {
  // The last state stays in place, so later reads go on seeing it, however often the messages are
  // asked for.
  return vi.fn(async () => {
    const state = states.length > 1 ? states.shift() : states[0];
    if (state === 'unreadable') throw new Error('the engine is busy');
    // A decoy that comes first, with the same tool and message but another call id: a search that
    // ignored the call id would return its input { no: 1 }.
    const other = { ...toolPart(tool, running({ no: 1 })), callID: 'call_0' };
    return [
      { info: {}, parts: [{ type: 'text' }, other] },
      { info: {}, parts: [toolPart(tool, state)] },
    ];
  });
}

/**
 * By default the messages hold the call without a state, so its input can come from an event
 * alone.
 */
const preparation = (readMessages: ReturnType<typeof messagesWith> = messagesWith('none')) =>
  new QuestionPreparation({
    readMessages,
    addressReach: async (address) => (address === 'http://127.0.0.1/' ? 'closed' : 'open'),
    // Retries cost no time here, yet each still yields to other work, as a real wait would.
    wait: async () => {},
  });

/** What is added to a question while the engine runs this call. */
async function added(question: RelayedEvent, tool: string, input: JsonObject): Promise<unknown> {
  const questions = preparation();
  // The event has to come before the question, since these messages never yield an input.
  questions.route(event('message.part.updated', { part: toolPart(tool, running(input)) }), () => {});
  const prepared = await questions.prepare(question);
  // Name and value are joined, so a label whose text was replaced counts as added, too. Objects
  // all turn into the same text, so one that stays under its name counts as unchanged.
  const before = new Set(
    Object.entries(asJsonObject(question.properties.metadata)).map(([name, value]) => name + value),
  );
  const after = Object.entries(asJsonObject(prepared?.properties.metadata));
  return Object.fromEntries(after.filter(([name, value]) => !before.has(name + value)));
}

// The call's name comes from the permission, or for call_tool from the input. Arguments left out
// become an empty object, but an array or an empty name gives no call at all. When the input never
// gets complete, a name in the permission is still shown, marked with argumentsMissing; call_tool
// then has no name to show.
test.each<[permission: string, state: unknown, connectorCall: unknown]>([
  ['orvanta_crm-create', running({ title: 'Отчёт' }), { name: 'crm-create', arguments: { title: 'Отчёт' } }],
  [
    'orvanta_call_tool',
    running({ name: 'crm-create', arguments: { title: 'Отчёт' } }),
    { name: 'crm-create', arguments: { title: 'Отчёт' } },
  ],
  ['orvanta_call_tool', running({ name: 'crm-list' }), { name: 'crm-list', arguments: {} }],
  ['orvanta_call_tool', running({ name: '' }), undefined],
  ['orvanta_call_tool', running({ name: 'crm-list', arguments: [] }), undefined],
  ['orvanta_crm-create', { status: 'pending' }, { name: 'crm-create', arguments: {}, argumentsMissing: true }],
  ['orvanta_call_tool', { status: 'pending' }, undefined],
])('%s shows the call that its input names', async (permission, state, connectorCall) => {
  const prepared = await preparation(messagesWith(permission, state)).prepare(ask(permission));
  const metadata = { resolvedDirectory: '/chat', ...(connectorCall !== undefined && { connectorCall }) };
  expect(prepared?.properties).toEqual({ ...ask(permission).properties, metadata });
});

/**
 * Made while the file loads, because the table below needs these paths before any test runs.
 */
const folder = temporaryFolder();
const report = join(folder, 'report.md');
writeFileSync(report, 'text');

// Tool and place decide together: write replaces a file that is there and creates one that isn't.
// A path below a file can't exist, so it counts as nothing there. The name constructor is
// inherited by plain objects and must not pass for a known tool.
test.each<[tool: string, input: JsonObject, path: string, deed: string | undefined]>([
  ['read', {}, report, 'read'],
  ['read', {}, folder, 'search'],
  ['grep', {}, folder, 'search'],
  ['grep', {}, report, 'read'],
  ['write', {}, report, 'replace'],
  ['write', {}, join(folder, 'new/report.md'), 'create'],
  ['write', {}, join(report, 'below-a-file'), 'create'],
  ['edit', { oldString: 'a' }, report, 'change'],
  ['edit', { oldString: '' }, report, 'replace'],
  ['edit', { oldString: '' }, join(folder, 'new.md'), 'create'],
  ['constructor', {}, report, undefined],
])('the call %s %j of %s is told as %s', async (tool, input, path, deed) => {
  const labels = deed === undefined ? {} : { resolvedDeed: deed };
  expect(await added(ask('external_directory', { resolvedPath: path }), tool, input)).toEqual(labels);
});

// Without a resolvedPath the place is unknown, so write is told as the graver replace, not as
// create. For doom_loop the call comes from the running event, unless the question's own metadata
// names a connector's tool: there call_tool wins over the event's other.
test.each<[question: RelayedEvent, tool: string, input: JsonObject, labels: JsonObject]>([
  // Nobody looks at a path that was not followed.
  [ask('write', { filepath: '\\\\server\\docs\\x' }), 'write', {}, { resolvedDeed: 'replace' }],
  [ask('webfetch', { url: 'http://127.0.0.1/' }), 'webfetch', {}, { resolvedAddress: 'closed' }],
  [ask('doom_loop'), 'list', { path: '.' }, { repeatedCall: { tool: 'list', input: { path: '.' } } }],
  [
    ask('doom_loop', { tool: 'orvanta_call_tool', input: { name: 'crm-list' } }),
    'other',
    {},
    { connectorCall: { name: 'crm-list', arguments: {} } },
  ],
])('%j, asked by %s, tells more', async (question, tool, input, labels) => {
  expect(await added(question, tool, input)).toEqual(labels);
});

test('of the storage a chat may read what was too long for an answer of its own', async () => {
  // Such an answer names a path in its output and gives the span of time in which the file must
  // have come into being.
  const answer = (path: string, start: number, end: number) => {
    const state = { status: 'completed', input: {}, output: `The rest is in ${path}.`, time: { start, end } };
    return [{ info: {}, parts: [toolPart('grep', state)] }];
  };
  const [own, foreign] = ['own', 'foreign'].map((name) => join(folder, 'storage', name));
  mkdirSync(join(folder, 'storage'));
  // Taken before the files are written, so that their birth lies between start and the end passed
  // below.
  const start = Date.now();
  for (const path of [own!, foreign!]) writeFileSync(path, 'secret');
  const areaOf = async (path: string, history: ReturnType<typeof answer>) => {
    const questions = new QuestionPreparation({
      // The history belongs to the parent chat while the question comes from ses_1, so the answer
      // is found only by way of the parentID in session.created.
      readMessages: async (session) => (session === 'ses_chat' ? history : []),
      addressReach: async () => 'open',
      wait: async () => {},
    });
    const info = { id: 'ses_1', parentID: 'ses_chat' };
    questions.route(event('session.created', { info }), () => {});
    const labels = { resolvedPath: path, resolvedArea: 'engine-storage' };
    const prepared = await questions.prepare(ask('external_directory', labels));
    return asJsonObject(prepared?.properties.metadata).resolvedArea;
  };
  expect(await areaOf(own!, answer(own!, start, Date.now()))).toBe('engine-reading');
  expect(await areaOf(foreign!, answer(own!, start, Date.now()))).toBe('engine-storage');
  // A page names the file of another chat.
  expect(await areaOf(foreign!, answer(foreign!, start + 60_000, start + 61_000))).toBe('engine-storage');
  // The wide span rules out time as the reason: the answer names just the folder above, and what
  // is asked for is a folder itself, not a file.
  expect(await areaOf(join(folder, 'storage'), answer(folder, start - 60_000, start + 60_000))).toBe('engine-storage');
});

test('a question waits for its call, other events do not wait for the question', async () => {
  // The first read throws, the second finds the call pending and the third has its input, so the
  // question takes three reads.
  const readMessages = messagesWith('orvanta_crm-create', 'unreadable', { status: 'pending' }, running({ title: 'x' }));
  const questions = preparation(readMessages);
  const others = ['bash', 'orvanta_search_tools', 'orvanta_'].map((permission) => ask(permission));
  const shown: unknown[] = [];
  for (const each of [ask('orvanta_crm-create'), ...others]) {
    questions.route(each, ({ properties }) => shown.push(properties.permission));
  }
  // The question routed first is shown last, and the others keep their order. They don't need
  // their call, hence no reads beyond those three.
  await expect.poll(() => shown).toEqual(['bash', 'orvanta_search_tools', 'orvanta_', 'orvanta_crm-create']);
  expect(readMessages.mock.calls).toEqual(Array(3).fill(['ses_1', '/chat']));
});

test.each<[name: string, end: (questions: QuestionPreparation) => void]>([
  ['answered', (questions) => questions.route(event('permission.replied', { requestID: 'per_1' }), () => {})],
  ['left with its turn', (questions) => questions.route(event('session.idle', {}), () => {})],
  ['lost with the engine', (questions) => questions.reset()],
])('a question that was %s while it was prepared is never shown', async (_, end) => {
  // The second read would find the input, so a null below comes from the ending and not from a
  // call that was never found.
  const questions = preparation(messagesWith('write', { status: 'pending' }, running({})));
  // Two preparations share one id, and the ending has to reach both.
  const prepared = [1, 2].map(() => questions.prepare(ask('write')));
  // An answer to another question must leave these two alone, but this alone would not show it,
  // since end follows at once.
  questions.route(event('permission.replied', { requestID: 'per_2' }), () => {});
  end(questions);
  expect(await Promise.all(prepared)).toEqual([null, null]);
  // An ending counts for preparations under way; the same id asked anew is prepared again.
  expect(await questions.prepare(ask('write'))).not.toBeNull();
});
