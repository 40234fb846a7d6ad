/*
 * Runs the channel hub against a real headless browser. All tests share one browser and one
 * session, but each starts with a new hub, a new link and a newly loaded document. `run` plays a
 * script of the page, which reaches the hub through `globalThis.bridge`; the test registers the
 * other side with `hub.handle` and `hub.listen`.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Page } from '../page.ts';
import type { ChannelLink } from './channel-link.ts';
import type { ProtocolSession } from './devtools-connection.ts';
import { openPageBrowser, type PageBrowser } from './page-browser.ts';
import { createChannelHub, type LinkingChannelHub } from './page-channels.ts';

/**
 * The inner frame lets a test look at a subframe's globals, where no bridge may appear.
 */
const DOCUMENT = 'data:text/html,<iframe srcdoc="<p>inside</p>"></iframe>';
/**
 * The hub itself reads only these two fields of a page, hence the cast.
 */
const page = { address: DOCUMENT, zoomLevel: 1 } as Page;

let profile: string;
let browser: PageBrowser;
let session: ProtocolSession;
let hub: LinkingChannelHub;
let link: ChannelLink;
let faults: string[];

beforeAll(async () => {
  profile = await mkdtemp(join(tmpdir(), 'channels-'));
  const look = { name: 'Channels', title: 'Channels', background: '#ffffff', width: 800, height: 600, zoomLevel: 0 };
  browser = openPageBrowser(() => ({ ...look, profile, headless: true, debuggingPort: false }));
  void browser.failed.then(({ reason }) => faults.push(reason));
  ({ session } = await browser.opened);
});

// The order counts: a browser that still runs goes on using its profile, so the folder goes last.
afterAll(async () => {
  browser.end();
  await browser.ended;
  await rm(profile, { recursive: true, force: true });
});

beforeEach(async () => {
  faults = [];
  // Before the first test there is no link yet, whatever the variable's type says.
  link?.dispose();
  hub = createChannelHub({ log: (message) => faults.push(message) });
  link = await hub.link(page, session, '(transport) => { globalThis.bridge = transport; }');
  // Comes after the link, because the bridge is installed in documents that are created from then
  // on, not in the one already shown.
  await loaded(() => session.send('Page.navigate', { url: DOCUMENT }));
});

/**
 * Listens before it starts the load, so that even a very quick load event is noticed. The answer
 * to `load` alone doesn't mean that the document has finished loading.
 */
async function loaded(load: () => Promise<unknown>) {
  const event = new Promise<void>((resolve) => {
    const stop = session.on('Page.loadEventFired', () => {
      stop();
      resolve();
    });
  });
  await load();
  await event;
}

/** As a script of the page would. */
async function run(expression: string): Promise<unknown> {
  // Waits for a promise and brings its value back as a copy. An exception in the page doesn't
  // reject the command: it comes back as `exceptionDetails`, which is thrown here so that tests
  // can expect it.
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
  });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}

/**
 * The page gets each function's source text and the test calls the function itself, so none may
 * use a name from outside its own body. The long text has 1 + 200,000 × 3 = 600,001 UTF-16 units,
 * as an emoji takes two.
 */
const VALUES: readonly (() => unknown)[] = [
  () => undefined,
  () => null,
  () => 'NUL \0, half a pair \ud83d, line \u2028 end',
  () => ({ nested: [0, null, { deep: false }], empty: '' }),
  // Pairs are cut at the borders between pieces.
  () => `x${'😀Ж'.repeat(200_000)}`,
  () => ({ short: new Uint8Array([0, 255]), empty: new Uint8Array(0), long: new Uint8Array(100_001).fill(7) }),
  () => ['first', 'second'].map((name) => ({ name, text: name.repeat(20_000) })),
  () => Array.from({ length: 5_000 }, (_, index) => ({ index, text: `Row ${index}` })),
  () => JSON.parse(`{ "__proto__": { "own": "${'x'.repeat(100_000)}" } }`),
];

test('a value arrives as it was sent, both ways', async () => {
  const received: unknown[] = [];
  hub.handle('echo', (value) => {
    received.push(value);
    return value;
  });
  for (const value of VALUES) {
    // Sends the answer back as a second request, so the handler's second value shows whether the
    // way to the page kept it whole, too.
    await run(`bridge.request('echo', (${value})()).then((answer) => bridge.request('echo', answer))`);
    // `splice(0)` also empties the list for the next value.
    expect(received.splice(0)).toStrictEqual([value(), value()]);
  }
  await run("bridge.request('echo', { absent: undefined })");
  // A property without a value is left out on the way; `toStrictEqual` would tell `{ absent:
  // undefined }` from `{}`.
  expect(received).toStrictEqual([{}]);
});

test('messages keep their order, and a short one passes a long one of another channel', async () => {
  const received: string[] = [];
  // Notes channel and length, such as `a2000000`, instead of keeping the long texts.
  for (const channel of ['a', 'b']) hub.listen(channel, (value) => received.push(`${channel}${String(value).length}`));
  // Both pushes leave before the handler returns, so the page must see them before `done`,
  // although the first is two million characters long.
  hub.handle('work', () => {
    link.push('progress', 'x'.repeat(2_000_000));
    link.push('progress', 'x');
    return 'done';
  });
  // All three are sent in one turn. The short one on `b` may overtake the long one on `a`, while
  // the short one on `a` has to wait behind it.
  await run(`bridge.send('a', 'x'.repeat(2_000_000)), bridge.send('a', 'x'), bridge.send('b', 'x')`);
  const seen = await run(`(async () => {
    const seen = [];
    bridge.subscribe('progress', (value) => seen.push(value.length));
    seen.push(await bridge.request('work'));
    return seen;
  })()`);
  expect(seen).toEqual([2_000_000, 1, 'done']);
  // `send` brings no answer that could be awaited, so the test asks until the list is complete.
  await expect.poll(() => received).toEqual(['b1', 'a2000000', 'a1']);
});

test('a request fails with the message of its handler, and when nobody answers', async () => {
  hub.handle('broken', async () => {
    throw new Error('The disk is full');
  });
  await expect(run("bridge.request('broken')")).rejects.toThrow('The disk is full');
  await expect(run("bridge.request('unknown')")).rejects.toThrow('unknown');
  // A BigInt can't become JSON. The error speaks of that and not of the disk, so the request
  // failed before its handler could.
  await expect(run("bridge.request('broken', 1n)")).rejects.toThrow('BigInt');
});

test('an answer to a document that has gone never reaches the next one', async () => {
  const answers: ((answer: string) => void)[] = [];
  // Keeps every request open and collects its resolver: the first belongs to the document before
  // the reload, the second to the one after it.
  hub.handle('slow', () => new Promise((resolve) => answers.push(resolve)));
  // With `void` the expression gives undefined at once; otherwise `run` would wait for an answer
  // that the test holds back.
  const request = "void bridge.request('slow').then((answer) => { globalThis.answer = answer; })";
  await run(request);
  await expect.poll(() => answers.length).toBe(1);
  await loaded(() => session.send('Page.reload'));
  await run(request);
  await expect.poll(() => answers.length).toBe(2);
  // The old answer goes first, so it has its chance to turn up in the new document before the
  // right one does.
  answers[0]?.('old');
  answers[1]?.('new');
  await expect.poll(() => run('globalThis.answer')).toBe('new');
});

test('what a page still waits for fails when its link ends', async () => {
  hub.handle('never', () => new Promise(() => {}));
  const failure = run("bridge.request('never')");
  // The rejection can come before `expect` looks at the promise; this keeps it from counting as
  // unhandled.
  failure.catch(() => {});
  // A whole round trip, which gives the open request time to arrive before the link ends.
  await run("bridge.request('unknown').catch(() => {})");
  link.dispose();
  await expect(failure).rejects.toThrow('closed');
});

test('scripts of the page and of its frames find no way out but the bridge', async () => {
  hub.handle('echo', (value) => value);
  // The script's constant is no property of the global object, and the binding has been deleted
  // from it, so neither name may be listed.
  expect(await run('Reflect.ownKeys(globalThis).filter((name) => /^(send|receive)_/.test(String(name)))')).toEqual([]);
  expect(
    await run('Reflect.ownKeys(frames[0]).filter((name) => /^(send|receive)_|bridge/.test(String(name)))'),
  ).toEqual([]);
  // Each method is replaced by one that notes whom it is called on and with what.
  const outcome = await run(`(async () => {
    const seen = [];
    const methods = [
      [Function.prototype, 'call'], [Function.prototype, 'apply'], [Function.prototype, 'bind'],
      [Promise.prototype, 'then'], [Promise.prototype, 'finally'], [Array.prototype, 'push'], [Array.prototype, 'filter'],
      [Map.prototype, 'get'], [Map.prototype, 'set'], [JSON, 'parse'], [JSON, 'stringify'],
    ];
    for (const [holder, name] of methods) {
      const method = holder[name];
      holder[name] = function (...args) {
        seen[seen.length] = [this, ...args];
        return Reflect.apply(method, this, args);
      };
    }
    const answer = await bridge.request('echo', 'x'.repeat(1_000_000));
    return { length: answer.length, leaks: seen.flat().map(String).filter((text) => /(send|receive)_/.test(text)) };
  })()`);
  // The long text has to arrive whole although the page has replaced these methods. Had the bridge
  // called one of them on or with the binding or the receiver, the name would show up among the
  // recorded values.
  expect(outcome).toEqual({ length: 1_000_000, leaks: [] });
});

test('70 million characters come back equal while the page goes on', { timeout: 60_000 }, async () => {
  hub.handle('echo', (value) => value);
  // The text is 10 × 7,000,000 characters long. More than ten ticks of 20 ms have to fit in while
  // it travels, which a page blocked by the transfer wouldn't manage.
  const outcome = await run(`(async () => {
    const text = '0123456789'.repeat(7_000_000);
    let ticks = 0;
    const timer = setInterval(() => { ticks += 1; }, 20);
    const answer = await bridge.request('echo', text);
    clearInterval(timer);
    return { length: answer.length, equal: answer === text, wentOn: ticks > 10 };
  })()`);
  expect(outcome).toEqual({ length: 70_000_000, equal: true, wentOn: true });
});
