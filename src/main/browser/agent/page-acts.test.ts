/*
 * Runs a real Chromium against a small local server to check how the agent's acts and the person's
 * input share one page. A test opens its page through `visit`, which returns the hands of both
 * sides: `act` sends cursor steps through the agent's link, `input` gives what the person does.
 * Results come back on two ways: the page's title, and the requests that have reached the server.
 * Server, browser and log are shared by the tests, while each visit gets a chat of its own.
 */
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { findChromium } from '../../../platform/find-chromium.mjs';
import type { WebInput } from '../../../platform/messages/web-view.ts';
import type { CursorStep } from '../../../shared/cursor-step.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { createTestLog } from '../../server/test-log.ts';
import type { BrowserTabs } from '../browser-tabs.ts';
import { createCursorBorder } from '../cursor-border.ts';
import { openTestTabs } from './test-tabs.ts';

const BOUNDS = { x: 0, y: 0, width: 800, height: 600 };
/**
 * The fixed layout lets tests press by coordinates: in `/form` the form begins at x 20 and its
 * button at y 60, so (60, 80) hits it, and (60, 220) lies in `#rich`.
 */
const HEAD = `<!doctype html><meta charset=utf-8><style>* { box-sizing: border-box; margin: 0 }
  body > * { position: absolute; left: 20px; width: 300px; height: 40px }</style>`;
/** What each page has heard, it tells by its title. */
const PAGES: Readonly<Record<string, string>> = {
  '/form': `${HEAD}<title>Форма</title><form action="/sent" method="post">
    <input id="name" name="name"><button id="send" style="position:absolute;left:0;top:60px">Отправить</button></form>
    <textarea id="plain" style="top:150px"></textarea><div id="rich" contenteditable style="top:200px"></div>
    <script>addEventListener('input', () => {
      document.title = JSON.stringify([plain.value, rich.innerText, document.querySelector('#name').value]);
    });</script>`,
  '/drag': `${HEAD}<title>…</title><div id="knob" style="top:100px;background:#ccc"></div><script>
    const heard = [];
    const hear = ({ type, buttons }) => {
      if (heard.at(-1) !== type + buttons) heard.push(type + buttons);
      document.title = heard.join(' ');
    };
    for (const type of ['mousedown', 'mousemove', 'mouseup']) addEventListener(type, hear);
  </script>`,
  '/chat': `${HEAD}<title>Чат</title><button id="post" onclick="post()">Отправить</button>
    <a id="away" href="/form" target="_blank" style="top:100px">Форма</a><script>
    const post = () => new Promise((later) => setTimeout(later, 1000))
      .then(() => fetch('/message', { method: 'POST', body: 'привет' }))
      .then(() => { document.title = 'Ушло'; }, () => { document.title = 'Не ушло'; });
  </script>`,
  '/eager': `${HEAD}<title>…</title><script>
    fetch('/content', { method: 'POST' }).then(() => { document.title = 'Здесь'; }, () => { document.title = 'Пусто'; });
  </script>`,
};

/** Sends by its service worker, which takes over as soon as it is there. */
const RELAY = PAGES['/chat']?.replace(
  '</script>',
  `
  navigator.serviceWorker.register('/relay.js').catch(({ message }) => { document.title = message; });
  navigator.serviceWorker.oncontrollerchange = () => { document.title = 'Служба'; };
</script>`,
);
/**
 * `clients.claim()` makes the worker take over the page that registered it without a reload, which
 * fires `controllerchange`. From then on the worker fetches again whatever the page asks for, so a
 * POST leaves from the worker and not from the page.
 */
const RELAY_WORKER = `addEventListener('activate', (event) => event.waitUntil(clients.claim()));
  addEventListener('fetch', (event) => event.respondWith(fetch(event.request)));`;

/**
 * Holds a line such as `POST /sent` for each request that arrives, so a write that was stopped in
 * the browser leaves no trace here.
 */
const asked: string[] = [];
/**
 * A path without a page of its own, such as `/sent` or `/message`, gets the title «Принято». The
 * worker's script needs its own content type, because browsers refuse to register one served as
 * HTML.
 */
const server = createServer(({ url = '', method }, response) => {
  asked.push(`${method} ${url}`);
  const isScript = url === '/relay.js';
  response.writeHead(200, { 'content-type': `text/${isScript ? 'javascript' : 'html'}; charset=utf-8` });
  response.end(isScript ? RELAY_WORKER : ({ ...PAGES, '/relay': RELAY }[url] ?? '<title>Принято</title>'));
});
const { lines, logger } = createTestLog();
let origin = '';
let browser: ReturnType<typeof openTestTabs>;
let tabs: BrowserTabs;

beforeAll(async () => {
  const outside = Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .find(({ family, internal }) => family === 'IPv4' && !internal);
  // Port 0 lets the system choose a free one, which is known only once the server listens;
  // `origin` can't be put together before that.
  server.listen(0, outside?.address);
  await once(server, 'listening');
  origin = `http://${outside?.address}:${(server.address() as AddressInfo).port}`;
  const dataFolder = temporaryFolder();
  // Service workers come from safe sites alone.
  const program = join(dataFolder, 'chromium');
  // The flag has to name the very origin of the pages, port included. Plain http on an address
  // other than loopback doesn't count as secure without it.
  const flag = `--unsafely-treat-insecure-origin-as-secure=${origin}`;
  // `exec` puts Chromium in the place of the shell, so that signals to the started process reach
  // the browser itself, and `"$@"` hands on its arguments unchanged. The mode makes the script
  // executable.
  writeFileSync(program, `#!/bin/sh\nexec '${findChromium()}' ${flag} "$@"\n`, { mode: 0o700 });
  vi.stubEnv('CHROMIUM', program);
  browser = openTestTabs({ dataFolder, logger });
  tabs = browser.tabs;
});
afterAll(async () => {
  await browser.close();
  vi.unstubAllEnvs();
  // Connections that are still open would keep the server from closing.
  server.closeAllConnections();
  server.close();
});
beforeEach(() => {
  // Emptied in place, as the server's handler writes to this same array. A POST of an earlier test
  // would otherwise count in the next one.
  asked.length = 0;
});

/**
 * Tries again as long as the check throws, so a check has to use `expect`: one that merely returns
 * false would pass at once.
 */
const until = (check: () => unknown) => vi.waitFor(check, 15_000);

let chats = 0;

/** A page that the person has opened and sees. */
async function visit(path: string, title: string) {
  chats += 1;
  const chat = `chat-${chats}`;
  tabs.place(chat, BOUNDS);
  await tabs.open(chat, origin + path, {});
  const now = async () => (await tabs.thread(chat))!;
  await until(async () => expect((await now()).tabs[0]).toMatchObject({ title, loading: false }));
  const { id } = (await now()).tabs[0]!;
  const link = tabs.agent.link(chat, id)!;
  // `idle()` keeps the act open until the input that the steps asked for is with the page. The
  // signal is looked at after that, so an act which the person broke off in the meantime rejects
  // instead of giving its results.
  const act = (steps: readonly CursorStep[]) =>
    tabs.agent.actOn(chat, id, async ({ idle }, signal) => {
      const results = await link.bridge('run', { steps, stop: false });
      await idle();
      signal.throwIfAborted();
      return results;
    });
  const input = (...inputs: WebInput[]) => tabs.input(chat, id, inputs);
  // A string need only be part of the title, but case counts: «Ушло» isn't found in «Не ушло».
  const says = (text: string | RegExp) => until(async () => expect((await now()).tabs[0]?.title).toMatch(text));
  return { chat, id, now, link, act, input, says };
}

/**
 * Only `down` has a button held, so a `move` made here is a hover and never a drag.
 */
const pointer = (type: 'down' | 'move' | 'up', x: number, y: number): WebInput => ({
  ...{ kind: 'pointer', type, x, y, button: 0, buttons: type === 'down' ? 1 : 0, clicks: 1 },
  ...{ alt: false, control: false, meta: false, shift: false },
});

test('a text arrives as it was written, and a form waits for the person', async () => {
  const { act, input, says } = await visit('/form', 'Форма');
  // The line break must not turn into a key that sends something, and the waving hand with its
  // skin tone is two code points, or four UTF-16 units, that have to stay together.
  const text = 'Раз\nдва 👋🏽 три';
  await act([
    { primitive: 'type', target: '#plain', params: { text } },
    { primitive: 'type', target: '#rich', params: { text } },
    { primitive: 'type', target: '#name', params: { text: 'Анна' } },
    { primitive: 'key', params: { key: 'Enter' } },
    { primitive: 'click', target: '#send' },
  ]);
  await says(JSON.stringify([text, text, 'Анна']));
  // Both Enter in the name field and the click on the button would send this form; neither has
  // reached the server.
  expect(asked.filter((line) => line.startsWith('POST'))).toEqual([]);
  input(pointer('move', 60, 80), pointer('down', 60, 80), pointer('up', 60, 80));
  await says('Принято');
  expect(asked.filter((line) => line.startsWith('POST'))).toEqual(['POST /sent']);
}, 60_000);

test('whoever presses in the middle of a drag drags nothing on', async () => {
  const { act, input, says } = await visit('/drag', '…');
  const dragging = act([{ primitive: 'drag', target: { x: 50, y: 120 }, params: { to: { x: 700, y: 500 } } }]);
  // The act may reject while the test still waits for the title. Without a handler by then it
  // would count as an unhandled rejection.
  dragging.catch(() => {});
  await says(/mousedown1 mousemove1/);
  input(pointer('down', 400, 400), pointer('up', 400, 400), pointer('move', 10, 10));
  await expect(dragging).rejects.toThrow('The person took over the tab');
  // The page leaves out repeats, so many moves show as one `mousemove1`. The agent's button comes
  // up before the person's goes down, and the last move has none held. A bare move may or may not
  // come between the two, hence the optional part.
  await says(/mousedown1 mousemove1 mouseup0 (mousemove0 )?mousedown1 mouseup0 mousemove0$/);
}, 60_000);

test.each([
  ['/chat', 'Чат'],
  ['/relay', 'Служба'],
])(
  'what %s sends after the act of the agent stays here until the person acts',
  async (path, title) => {
    const { act, input, says } = await visit(path, title);
    await act([{ primitive: 'click', target: '#post' }]);
    // Turning the wheel doesn't count as acting: the page sends a second after the agent's click,
    // and that is still stopped.
    input({ ...pointer('move', 60, 20), kind: 'wheel', deltaX: 0, deltaY: 10 } as WebInput);
    await says('Не ушло');
    expect(lines).toContainEqual(expect.stringContaining('Stopped a data write'));
    input(pointer('down', 60, 20), pointer('up', 60, 20));
    await says('Ушло');
    expect(asked.filter((line) => line.startsWith('POST'))).toEqual(['POST /message']);
  },
  60_000,
);

// `/eager` posts while it loads, in the same tab where the agent has just typed. A stop that
// outlived the old page would show as «Пусто».
test('a page that the person goes to after the agent has acted may ask for its content as it likes', async () => {
  const { chat, id, act, says } = await visit('/form', 'Форма');
  await act([{ primitive: 'type', target: '#name', params: { text: 'Анна' } }]);
  await tabs.open(chat, `${origin}/eager`, { tabId: id });
  await says('Здесь');
}, 60_000);

test('the answer to a form is loaded anew for the person, not for the agent', async () => {
  const { chat, id, act, input, says } = await visit('/form', 'Форма');
  input(pointer('down', 60, 80), pointer('up', 60, 80));
  await says('Принято');
  tabs.turns.started(chat);
  await act([{ primitive: 'click', target: { x: 300, y: 300 } }]);
  // The page shown is the answer to a POST, so loading it again would send the form twice. The
  // agent is refused and the count stays at 1; the person's own reload below brings it to 2.
  expect(await tabs.agent.navigateForAgent(chat, id, { move: 'reload' })).toBe('resends-form');
  const sent = () => asked.filter((line) => line === 'POST /sent');
  expect(sent()).toHaveLength(1);
  await tabs.navigate(chat, id, 'reload');
  await until(() => expect(sent()).toHaveLength(2));
}, 60_000);

test('a link that opens a window does so for the agent, too', async () => {
  const { id, act, now } = await visit('/chat', 'Чат');
  await act([{ primitive: 'click', target: '#away' }]);
  await until(async () => expect((await now()).tabs).toHaveLength(2));
  expect((await now()).activeTabId).not.toBe(id);
}, 60_000);

test('the cursor goes over into the window, and back', async () => {
  const { act } = await visit('/form', 'Форма');
  const entered = vi.fn();
  // With a zoom of 1.25 the page's right edge at 800 lies at 640 in the window, and a height of
  // 240 there is 300 in the page. The first call gives null because no act has put the cursor in
  // the page yet.
  const border = createCursorBorder({ tabs, appZoom: () => 1.25, showInWindow: entered, logger });
  expect(await border.outOfPage({ x: 900, y: 300 })).toBeNull();
  await act([{ primitive: 'click', target: { x: 300, y: 300 } }]);
  const crossing = await border.outOfPage({ x: 900, y: 240 });
  // A precision of -1 allows a difference of less than 5.
  expect(crossing).toEqual({
    left: { x: expect.closeTo(800, -1), y: expect.closeTo(300, -1) },
    entered: { x: expect.closeTo(640, -1), y: expect.closeTo(240, -1) },
  });
  expect(entered).toHaveBeenCalledWith(crossing?.entered);
  expect(await border.intoPage({ x: 700, y: 240 })).toBeNull();
  expect(await border.intoPage(crossing?.entered)).toEqual(crossing?.left);
}, 60_000);

test('a button that is left to the person keeps the tab theirs until they have decided', async () => {
  const { chat, id, act, link, input, says, now } = await visit('/form', 'Форма');
  await act([{ primitive: 'type', target: '#name', params: { text: 'Анна' } }]);
  const handover = async () => (await now()).tabs[0]?.handover;
  // Not awaited, because the test goes on to play the person whom this step leaves the button to.
  void link.bridge('run', { steps: [{ primitive: 'handoff', target: '#send' }], stop: false }, 60_000).catch(() => {});
  await until(async () => expect(await handover()).toBe('save'));
  expect(link.handoff.pending).toBe('Отправить');

  const decided = tabs.agent.holdTab(chat, id, (signal) => link.handoff.decided(signal, 20_000));
  // Typing elsewhere in the page is no decision: the tab stays handed over and the wait goes on
  // until the button itself is pressed.
  input(pointer('down', 60, 220), pointer('up', 60, 220), { kind: 'text', text: 'ещё' });
  await says('ещё');
  expect([await handover(), asked.filter((line) => line.startsWith('POST'))]).toEqual(['save', []]);
  input(pointer('down', 60, 80), pointer('up', 60, 80));
  expect(await decided).toBe(true);
  await says('Принято');
  expect([await handover(), asked.filter((line) => line.startsWith('POST'))]).toEqual([null, ['POST /sent']]);
  expect([link.handoff.take(), link.handoff.take()]).toEqual(['👤 человек нажал «Отправить»', '']);
}, 60_000);
