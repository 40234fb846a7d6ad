/*
 * Pins down how a page talks to the main process: the channel a method speaks on, the shape its
 * argument has when sent, and what a listener gets to hear. Each test builds its own bridge over
 * the transport of a fake main process, so no state passes between tests. Requests are judged by
 * the calls that the fake records, while the listener tests push payloads the other way. Many
 * inputs break the declared types on purpose, because the bridge has to convert, drop or refuse
 * them.
 */
import { expect, test, vi } from 'vitest';
import { type Bridge, createBridge } from './bridge.ts';
import { IPC_CHANNELS, type PushKey } from './channels.ts';
import { createFakeMainProcess } from './fake-main-process.ts';

/**
 * Methods whose channel can't be derived from their name, keyed by group and method. By the rule,
 * `files.remove` would speak on `orvanta:files:remove`.
 */
const OWN_NAMES: Readonly<Record<string, string>> = {
  'files.remove': 'orvanta:files:delete',
  'bugReport.saveToFile': 'orvanta:bug-report:save',
  'update.reportTurns': 'orvanta:update:turns',
};

/**
 * Requests are answered with null, so these tests look at what was sent and not at the answer.
 */
const answering = (zoomFactor = 1) => createFakeMainProcess({ answerTo: () => () => null, zoomFactor });

/**
 * Turns `bugReport` into `bug-report`. A capital at the start would give a leading hyphen, so the
 * first letter must be small already.
 */
const hyphenated = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

test('there is one method for each channel, and it speaks on the channel of its name', () => {
  const { transport, calls } = answering();
  const reached: string[] = [];
  // The walk takes the groups and methods from the bridge itself, so a new method is checked
  // without being listed here.
  for (const [group, methods] of Object.entries(createBridge(transport))) {
    for (const [name, method] of Object.entries(methods)) {
      // Every method can read this.
      const argument = Object.assign([], { sites: [], ids: [], images: [], inputs: [], bounds: null });
      (method as (...args: unknown[]) => unknown)(argument, {});
      // A method that sends nothing leaves the previous method's call at the end, whose channel
      // then doesn't fit the name.
      const { channel = '' } = calls.at(-1) ?? {};
      // Subscriptions drop their `on`: `onAgentOpened` becomes `agentOpened`, and its channel ends
      // in `agent-opened`.
      const ownName = name.replace(/^on([A-Z])/, (_, letter: string) => letter.toLowerCase());
      expect(channel, `${group}.${name}`).toBe(
        OWN_NAMES[`${group}.${name}`] ?? `orvanta:${hyphenated(group)}:${hyphenated(ownName)}`,
      );
      reached.push(channel);
    }
  }
  // Compared as sorted lists, not as sets: a channel without a method fails, and so does one that
  // two methods share.
  expect(reached.toSorted()).toEqual(Object.values(IPC_CHANNELS).toSorted());
});

const TAB = { sessionID: 'chat', tabId: 'tab' };
const SESSION = { sessionID: 'chat', directory: '/chat' };

/** Pages aren't held to the types: these pass what only a careless one would. */
// biome-ignore lint/suspicious/noExplicitAny: see above
const careless = (value: unknown) => value as any;

// Each row calls one method and names the single argument that must arrive. Numbers and texts are
// converted, so a limit of '20' arrives as 20, but a switch is on only for `true` itself: 1 and
// 'true' both arrive as false. Where a method takes several arguments, they travel together in one
// record.
test.for<[name: string, call: (bridge: Bridge) => unknown, sent: unknown]>([
  ['texts', ({ auth }) => auth.login(careless({ email: 1, password: 2, more: 3 })), { email: '1', password: '2' }],
  ['a text', ({ auth }) => auth.setServerAddress(careless(5)), '5'],
  ['nothing, whatever is given', ({ auth }) => careless(auth.logout)({ type: 'click' }), undefined],
  [
    'an unchanged argument',
    ({ chat }) => chat.loadMessages(careless({ ...SESSION, more: 1 })),
    { ...SESSION, more: 1 },
  ],
  ['no query', ({ files }) => files.list(), undefined],
  ['a new chat', ({ chat }) => chat.createSession(null), { workingDirectory: null, temporary: false }],
  [
    'a new chat of a workplace',
    ({ chat }) => chat.createSession('/w', careless({ temporary: 1, preset: { id: 'p', sites: [] } })),
    { workingDirectory: '/w', temporary: false, preset: { id: 'p', sites: [] } },
  ],
  [
    'a whole copy',
    ({ chat }) => chat.forkSession(careless({ ...SESSION, workingDirectory: null, browserRead: 'yes' })),
    { ...SESSION, workingDirectory: null },
  ],
  [
    'a copy up to a message',
    ({ chat }) => chat.forkSession({ ...SESSION, workingDirectory: '/w', messageID: 'm', browserRead: true }),
    { ...SESSION, workingDirectory: '/w', messageID: 'm', browserRead: true },
  ],
  ['two arguments', ({ chat }) => chat.patchThread('t', { pinned: true }), { id: 't', patch: { pinned: true } }],
  ['an order', ({ chat }) => chat.reorderThreadGroups(['b', 'a']), { ids: ['b', 'a'] }],
  ['no limit', ({ chat }) => chat.artifacts(), null],
  ['a limit', ({ chat }) => chat.artifacts(careless('20')), 20],
  [
    'a dashboard that the server lacks',
    ({ chat }) => chat.saveDashboardHtml(careless({ spec: { a: 1 }, version: '2', artifactId: null, mode: 'rows' })),
    { spec: { a: 1 }, version: 2, artifactId: null, mode: 'rows' },
  ],
  [
    'truth values',
    ({ chat }) => chat.setSkillsEnabled(careless({ ids: [7], enabled: 1 })),
    { ids: ['7'], enabled: true },
  ],
  ['only true', ({ word }) => word.setEnabled(careless('true')), false],
  ['an application', ({ office }) => office.setEnabled('excel', careless(1)), { application: 'excel', enabled: false }],
  ['a key', ({ connectors }) => connectors.submitKey('crm', { key: 'k' }), { id: 'crm', values: { key: 'k' } }],
  [
    'a report without a message',
    ({ bugReport }) =>
      bugReport.submit({
        kind: 'wish',
        images: [careless({ mime: 'image/png', bytes: new Uint8Array(1), name: 'a' })],
      }),
    { kind: 'wish', images: [{ mime: 'image/png', bytes: new Uint8Array(1) }] },
  ],
  [
    'an unknown level',
    ({ log }) => log.record(careless({ level: 'info', message: 1, fields: {} })),
    { level: 'error', message: '1', fields: {} },
  ],
  [
    'a warning',
    ({ log }) => log.record({ level: 'warn', message: 'm', fields: { a: 1 } }),
    { level: 'warn', message: 'm', fields: { a: 1 } },
  ],
  [
    'an address for a new tab',
    ({ browser }) => browser.open({ sessionID: 'chat', url: 'u' }),
    { sessionID: 'chat', url: 'u' },
  ],
  ['an address for a tab', ({ browser }) => browser.open({ ...TAB, url: 'u' }), { ...TAB, url: 'u' }],
  ['sites of all chats', ({ browser }) => browser.recentSites(null), null],
])('sends %s', ([, call, sent]) => {
  const { transport, calls } = answering();
  call(createBridge(transport));
  // The list has one element, so a second call would fail too. The strict comparison also tells a
  // missing key from one set to undefined: a `browserRead` of 'yes' must be left out altogether.
  expect(calls.map(({ argument }) => argument)).toStrictEqual([sent]);
});

// Position and size are multiplied by the zoom and the scale is divided by it: at 1.25, x goes
// from 100 to 125 and the scale from 2.5 to 2, so their product stays 250. A zoom of 0 or NaN
// counts as 1.
test.for([
  [1.25, { x: 125, y: 50, width: 1000, height: 750, scale: 2 }],
  [1, { x: 100, y: 40, width: 800, height: 600, scale: 2.5 }],
  [0, { x: 100, y: 40, width: 800, height: 600, scale: 2.5 }],
  [Number.NaN, { x: 100, y: 40, width: 800, height: 600, scale: 2.5 }],
] as const)('at zoom %d a page of the browser is placed by the pixels of the window', async ([zoom, bounds]) => {
  const { transport, received } = answering(zoom);
  const { browser } = createBridge(transport);
  await browser.place({ sessionID: 'chat', bounds: { x: 100, y: 40, width: 800, height: 600, scale: 2.5 } });
  await browser.place({ sessionID: null, bounds: null });
  expect(received('browserPlace')).toEqual([
    { sessionID: 'chat', bounds },
    { sessionID: null, bounds: null },
  ]);
});

test('a record that lacks what must be read fails in the page', () => {
  const { transport, calls } = answering();
  // The error must be thrown at the call itself, before anything is sent; a rejected promise
  // wouldn't satisfy `toThrow`.
  expect(() => createBridge(transport).browser.openPresetSites(careless({ sessionID: 'chat' }))).toThrow(TypeError);
  expect(calls).toEqual([]);
});

// `heard` holds one list of arguments for each call of the listener. An unfit payload is mostly
// dropped, as 'quit' and 5 are for the menu, but an unknown theme such as 'sepia' arrives as
// 'system'. `onTaskOpen` passes no argument on, whatever was pushed.
test.for<
  [key: PushKey, on: (bridge: Bridge) => (listener: () => void) => () => void, pushed: unknown[], heard: unknown[]]
>([
  ['menuCommand', ({ menu }) => menu.onCommand, ['quit', 5, 'settings'], [['settings']]],
  ['browserAgentOpened', ({ browser }) => browser.onAgentOpened, [null, 'chat'], [['chat']]],
  ['filesLinked', ({ files }) => files.onLinked, [{}, 'thread'], [['thread']]],
  ['appThemeChanged', ({ app }) => app.onThemeChanged, ['dark', 'sepia'], [['dark'], ['system']]],
  ['chatTaskOpen', ({ chat }) => chat.onTaskOpen, ['anything'], [[]]],
])('a listener of %s hears only what it may, until it is detached', ([key, on, pushed, heard]) => {
  const { transport, push } = answering();
  const [first, second] = [vi.fn(), vi.fn()];
  // The method is called apart from its group, so it must work without `this`.
  const subscribe = on(createBridge(transport));
  const stop = subscribe(first);
  subscribe(second);
  for (const payload of pushed) push(key, careless(payload));
  stop();
  // The last payload of a row must be one that listeners hear, since this repeat has to reach the
  // second listener, and the first no longer.
  push(key, careless(pushed.at(-1)));
  expect(first.mock.calls).toEqual(heard);
  expect(second.mock.calls).toEqual([...heard, heard.at(-1)]);
});
