/*
 * Drives real Chromium pages through the web pages layer and checks what comes out: state, events,
 * frames, and the requests that the guard is asked about. A local server hands out small scripted
 * pages that report through their titles, so a test loads a path, presses the middle of the view
 * and waits for a title or an event. One server, one browser profile and one theme object serve
 * the whole run, which makes cookies and theme carry over from test to test. The guard is made
 * anew before each test and may be swapped in the middle of one.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { access, mkdir, mkdtemp, readFile, readlink, rm, writeFile } from 'node:fs/promises';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { findChromium } from '../find-chromium.mjs';
import { createListeners } from '../listeners.ts';
import type { Page } from '../page.ts';
import { NO_PROXY } from '../system/proxy-settings.ts';
import { outputOf } from '../system/run-program.ts';
import { createWebPages, type OwnedWebPages } from './create-web-pages.ts';
import { createWebNetwork } from './network/web-network.ts';
import { PageTimedOut } from './page-tools.ts';
import { TEST_GUARD } from './test-web-pages.ts';
import type { WebBrowser, WebDownload, WebGuard, WebPage, WebPageEvent, WebRequest } from './web-pages.ts';

/** Each page tells what it knows by its title; a press anywhere calls its `pressed`. */
const page = (script: string) => `<!doctype html><title>…</title><body style="height:100vh"><script>
  const say = (text) => { document.title = text; };
  addEventListener('click', () => pressed());
  ${script}</script>`;

/**
 * Keys are the exact request paths. Scripts declare `pressed` with `var` because the click
 * listener in the shared part looks it up as a global when the click comes. A page that says
 * nothing at first keeps the title "…", which is what its test then waits for.
 */
const PAGES: Readonly<Record<string, string>> = {
  '/': page(`say('Готово'); var pressed = () => say('Нажато');`),
  '/opener': page(
    `addEventListener('message', ({ data }) => say(data)); let presses = 0;
    var pressed = () => { open('/guest', '', 'width=300'); say(++presses); };`,
  ),
  '/guest': page(`opener.postMessage('Гость был'); close();`),
  '/link': `<!doctype html><title>Ссылка</title><a href="/there?a=1#b" style="position:fixed;inset:0">там</a>`,
  '/seen': page(
    `const tell = () => say(document.visibilityState); tell(); document.onvisibilitychange = tell; var pressed;`,
  ),
  '/window': page(`var pressed = () => open('/seen', '', 'width=300,height=200');`),
  '/tab': page(`var pressed = () => open('/seen');`),
  '/written': page(`var pressed = () => open('').document.write('<title>Записка</title>');`),
  '/size': page(`var pressed = () => say(innerWidth);`),
  '/dialogs': page(`var pressed = () => say([confirm('Да?'), prompt('Имя?')].join());`),
  '/leaves': page(`var pressed = () => { setTimeout(() => {}, 0); alert('Постой'); };`),
  '/asks': page(`say('Готово'); var pressed = async () => {
    const printed = new Promise((yes) => addEventListener('afterprint', () => yes()));
    const whole = document.body.requestFullscreen();
    print();
    const answer = (asked) => asked.then(() => 'да', ({ name }) => name);
    const { mediaDevices } = navigator;
    const place = new Promise((yes, no) => navigator.geolocation.getCurrentPosition(yes, () => no({ name: 'Place' })));
    mediaDevices.getUserMedia({ audio: true }).catch(() => {});
    say((await Promise.all([mediaDevices.getDisplayMedia(), place, whole, printed].map(answer))).join());
  };`),
  '/video': page(`const drawn = document.createElement('canvas'); const seen = document.createElement('video');
    drawn.getContext('2d').fillRect(0, 0, 9, 9); seen.srcObject = drawn.captureStream(); document.body.append(seen);
    seen.onloadedmetadata = () => say('Готово'); seen.onleavepictureinpicture = () => say('Вернулось');
    var pressed = () => seen.requestPictureInPicture();`),
  '/around': page(`const inner = document.createElement('iframe');
    inner.src = location.href.replace('127.0.0.1', 'localhost').replace('around', 'inner');
    inner.onload = () => say('Готово'); document.body.append(inner); var pressed;`),
  '/inner': `<!doctype html><title>Внутри</title><button onclick="">Нажми</button>`,
  '/hangs': page(`say('Готово'); var pressed = () => { for (;;); };`),
  '/goes': page(`say('Готово'); var pressed = () => { location = '/silent'; setTimeout(() => { for (;;); }, 100); };`),
  '/unloads': page(`say('Готово'); var pressed; onbeforeunload = () => { for (;;); };`),
  '/traps': page(`const stay = () => history.pushState(0, '', '#' + history.length); var pressed;
    onpopstate = stay; onload = () => setTimeout(() => { stay(); say('Попались'); });`),
  '/mail': page(`say('Готово'); var pressed = () => { location = 'mailto:a@example.org'; };`),
  '/sends': page(`const worker = new Worker('/sender.js');
    fetch('/').then(() => say('Готово'));
    var pressed = () => fetch('/', { method: 'patch' }).catch(() => worker.postMessage(''));
    worker.onmessage = () => {
      const form = document.createElement('form');
      form.method = 'post'; document.body.append(form); form.submit();
    };`),
  '/uploads': page(`say('Готово'); var pressed = () => {
    const form = document.createElement('form'); const field = document.createElement('input');
    const files = new DataTransfer(); files.items.add(new File([new Uint8Array(150e6)], 'a'));
    Object.assign(form, { method: 'post', action: '/taken', enctype: 'multipart/form-data' });
    Object.assign(field, { type: 'file', name: 'a', files: files.files });
    form.append(field); document.body.append(form); form.submit();
  };`),
  '/taken': page(`say('Принято'); var pressed;`),
  '/sender.js': `onmessage = () => fetch('/', { method: 'PUT' }).catch(() => postMessage(''));`,
  '/worker': page(`new Worker('/worker.js').onmessage = ({ data }) => say(data); var pressed;`),
  '/worker.js': `postMessage('Работает')`,
  '/theme': page(`const dark = matchMedia('(prefers-color-scheme: dark)');
    const calm = matchMedia('(prefers-reduced-motion: reduce)');
    const tell = () => say((dark.matches ? 'Тёмная' : 'Светлая') + (calm.matches ? ', спокойная' : ''));
    dark.onchange = calm.onchange = tell; tell(); var pressed;`),
  '/login': page(`document.cookie = 'who=anna; max-age=9999'; say('Вошла'); var pressed;`),
  '/who': page(`say(document.cookie || 'никто'); var pressed;`),
};

/**
 * Paths that are neither special nor in `PAGES` get an empty document with status 200, so the
 * target of a link such as `/there?a=1` needs no entry. `/silent` is left open without an answer,
 * which keeps a load pending for as long as a test wants.
 */
const answer: RequestListener = (request, response) => {
  const { url = '', headers } = request;
  if (url === '/file') {
    // The length counts bytes, not letters: "при" is three Cyrillic letters of two bytes each in
    // UTF-8, hence 6.
    response
      .writeHead(200, { 'content-disposition': 'attachment; filename="../a b.txt"', 'content-length': 6 })
      .end('привет'.slice(0, 3));
  } else if (url === '/broken') {
    // Promises 99,999 bytes, sends 20,000 and cuts the connection after 100 ms, so the browser can
    // tell that the file is incomplete.
    response.writeHead(200, { 'content-disposition': 'attachment; filename=b.txt', 'content-length': 99_999 });
    response.write('x'.repeat(20_000));
    setTimeout(() => response.destroy(), 100);
  } else if (url === '/silent') {
    // The site takes its time.
  } else if (url === '/headers') {
    // Sends the request's own headers back as a title, where `says` can read them.
    response.writeHead(200, { 'content-type': 'text/html' });
    response.end(`<title>${headers['accept-language']} ${headers['user-agent']}</title>`);
  } else {
    // The ending is what follows the first dot: `/worker.js` gives "js" and its script type, while
    // `/who` has no dot, finds no type and is served as HTML.
    const type = { js: 'text/javascript', pdf: 'application/pdf' }[url.split('.')[1] ?? ''];
    response.setHeader('Content-Type', type ?? 'text/html; charset=utf-8');
    if (url === '/private') response.writeHead(401, { 'www-authenticate': 'Basic realm="a"' });
    // The answer waits for the end of the request's body, and `end` comes only once the body has
    // been consumed; without `resume` a POST would stay unanswered.
    request.resume().once('end', () => response.end(PAGES[url] ?? ''));
  }
};
const server = createServer(answer);
/**
 * A signal that doesn't abort, for calls of `nextFrame` that should wait as long as it takes.
 */
const nobody = new AbortController().signal;
const log = vi.fn();

/**
 * The listeners behind `theme.onChanged`. Changing `theme` alone tells nobody; a test has to call
 * `tell` afterwards.
 */
const themeChanges = createListeners();
const theme = { dark: true, reducedMotion: false, onChanged: themeChanges.add };

/** Of the program, in which the person looks at the pages. */
const window = {
  zoomLevel: 0,
  // Gives the same pair whatever it is asked. The test of the headers depends on this browser name
  // and expects it with "Chrome" in place of "HeadlessChrome".
  evaluate: async () => [1, 'Mozilla/5.0 (X11; Linux x86_64) HeadlessChrome/156.0.0.0'],
} as Partial<Page> as Page;

let folder: string;
let site: string;
let webPages: OwnedWebPages;
let browser: WebBrowser;
/**
 * What the guard proxies of all browsers read at this moment. Tests replace the whole object
 * instead of changing it.
 */
let guard: WebGuard;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'web-pages-'));
  // Port 0 lets the system choose a free one, which is known only after "listening"; that is why
  // `site` is put together after the wait.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const network = createWebNetwork({ system: { proxySettings: async () => NO_PROXY }, environment: {}, log });
  webPages = createWebPages({ openPages: () => [window], network, theme, log });
  // Nearly all tests share this profile. Several expect `/who` to find no cookie, so nothing may
  // visit `/login` with this browser; the test of logins has a profile of its own.
  browser = openBrowser('profile');
});

afterAll(async () => {
  // The pages go first, while their server and the folder with their profiles still exist.
  // Removing the folder is tried again if files in it are still busy.
  await webPages.closeAll();
  server.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 5 });
});

beforeEach(() => {
  // Permissive where tests commonly need it: windows open and boxes are confirmed. Starting from a
  // new object keeps the changes of one test out of the next.
  guard = { ...TEST_GUARD, mayOpenWindow: () => true, answerDialog: async () => true };
});

function openBrowser(profile: string): WebBrowser {
  // Each test has its own.
  const asked = new Proxy({} as WebGuard, { get: (_, name) => Reflect.get(guard, name) });
  // The browser gets the proxy instead of the guard itself, so assigning `guard` later also takes
  // effect in browsers that are already open.
  return webPages.openBrowser({ profile: join(folder, profile), languages: ['ru-RU', 'ru', 'en'], guard: asked });
}

interface Visit {
  readonly page: WebPage;
  /**
   * Live: it goes on growing after `visit` has returned, so tests can search it for what happens
   * later.
   */
  readonly events: WebPageEvent[];
}

/** A page as the person sees it, once it says so. */
async function visit(path: string, title: string, by = browser): Promise<Visit> {
  // The listener is attached before the load, so the events of the first document are recorded
  // too, and the view is set first so that the page is laid out at 600 by 400.
  const opened = by.openPage();
  const events: WebPageEvent[] = [];
  opened.onEvent((event) => events.push(event));
  opened.show({ width: 600, height: 400 });
  opened.load(site + path);
  // A script sets the title while the document may still be loading, so the title alone doesn't
  // show that the load is over. Both are awaited before a test goes on.
  await says(opened, title);
  await vi.waitFor(() => expect(opened.state.loading).toBe(false));
  return { page: opened, events };
}

/**
 * Looks at once and then again until 20 seconds are over. A title that the page already had
 * satisfies it, so a test needs a different one to notice a change.
 */
const says = (shown: WebPage, title: string) =>
  vi.waitFor(() => expect(shown.state.title).toBe(title), { timeout: 20_000 });
/**
 * Searches everything recorded so far, also what came before the call, and compares only the
 * fields that are given.
 */
const happened = (events: readonly WebPageEvent[], event: object) =>
  vi.waitFor(() => expect(events).toContainEqual(expect.objectContaining(event)), { timeout: 10_000 });

/**
 * Presses at 300, 200, the middle of the view that `visit` sets, where the link of `/link` and the
 * body of the other pages lie.
 */
function press({ page: pressed }: Pick<Visit, 'page'>, control = false): void {
  const input = {
    kind: 'pointer',
    x: 300,
    y: 200,
    button: 0,
    clicks: 1,
    alt: false,
    control,
    meta: false,
    shift: false,
  } as const;
  // `buttons` tells what is held after the event: 1 once the button is down, 0 once it is up. Only
  // the two together make a click.
  pressed.input({ ...input, type: 'down', buttons: 1 });
  pressed.input({ ...input, type: 'up', buttons: 0 });
}

/**
 * Throws while there is no such event, which lets `vi.waitFor` call it again until the window is
 * there. With several windows it gives the first.
 */
function openedBy({ events }: Visit): WebPage {
  const opened = events.find((event) => event.kind === 'opened');
  if (!opened) throw new Error('It has opened nothing');
  return opened.page;
}

test('a page that was asked for an address loads until it is there', async () => {
  const lulls = await Promise.all(
    Array.from({ length: 12 }, async () => {
      // Twelve pages at once vary the timing, so that a short moment between creating a page and
      // starting its load has more chances to show.
      const opened = browser.openPage();
      const seen: string[] = [];
      opened.onEvent(() => {
        // Notes the address at each event where the page claims to be at rest. An empty one would
        // mean that it did so before it had got anywhere.
        if (!opened.state.loading) seen.push(opened.state.address);
      });
      opened.load(`${site}/`);
      await says(opened, 'Готово');
      opened.close();
      return seen.filter((address) => address === '');
    }),
  );
  expect(lulls.flat()).toEqual([]);
});

test('a site is as dark and as calm as the program, also when that changes', async () => {
  const { page: shown } = await visit('/theme', 'Тёмная');
  // Changes the object in place, since `webPages` was given this very object, and only then tells
  // the listeners. Later tests run with the light, calm theme.
  Object.assign(theme, { dark: false, reducedMotion: true });
  themeChanges.tell();
  await says(shown, 'Светлая, спокойная');
});

test('a page is painted until nothing changes any more, and takes a press', async () => {
  const shown = await visit('/', 'Готово');
  press(shown);
  await says(shown.page, 'Нажато');
  let last = await shown.page.nextFrame(0, nobody);
  // Asks for a frame newer than the last one and gives up after 1.5 seconds. The null that then
  // comes ends the loop below, while `last` keeps the final frame.
  const rest = async () => {
    const frame = await shown.page.nextFrame(last?.number ?? 0, AbortSignal.timeout(1500));
    if (frame) last = frame;
    return frame;
  };
  while (await rest());
  // Text is sharp then.
  expect(last?.contentType).toBe('image/png');
  shown.page.close();
});

test('a page has the size of its view, also when that changes while a picture is taken', async () => {
  const shown = await visit('/size', '…');
  const picture = shown.page.capture(50);
  // The picture isn't awaited yet: these 5 ms let it begin, so that the new size arrives in the
  // middle of it. A width of 700 afterwards shows that taking the picture didn't bring the old
  // size back.
  await new Promise((begun) => setTimeout(begun, 5));
  shown.page.show({ width: 700, height: 400 });
  await picture;
  press(shown);
  await says(shown.page, '700');
  shown.page.close();
});

test('a window talks to its opener and closes itself, and a refused one opens nothing', async () => {
  const shown = await visit('/opener', '…');
  const loads: boolean[] = [];
  // Reads the state inside the event, because the guest closes itself soon after and its state
  // would be another by then.
  shown.page.onEvent((event) => event.kind === 'opened' && loads.push(event.page.state.loading));
  press(shown);
  await says(shown.page, 'Гость был');
  expect(loads).toEqual([true]);
  expect(shown.events).toContainEqual(expect.objectContaining({ kind: 'opened', address: `${site}/guest` }));
  await vi.waitFor(() => expect(openedBy(shown).gone).toBe(true));
  guard = { ...guard, mayOpenWindow: () => false };
  // The first press has already raised the page's counter to 1, so the refused ones count from 2
  // to 8.
  const before = shown.events.filter(({ kind }) => kind === 'opened').length;
  for (const presses of ['2', '3', '4', '5', '6', '7', '8']) {
    press(shown);
    // A refused guest that runs after all would write over it.
    await says(shown.page, presses);
  }
  guard = { ...guard, mayOpenWindow: () => true };
  press(shown);
  // Exactly one more than before: this also catches a refused window that is reported late.
  await vi.waitFor(() => expect(shown.events.filter(({ kind }) => kind === 'opened')).toHaveLength(before + 1));
  shown.page.close();
});

test('a window that its opener has written has its title', async () => {
  const shown = await visit('/written', '…');
  press(shown);
  const written = await vi.waitFor(() => openedBy(shown), 5000);
  await says(written, 'Записка');
  // `open('')` asks the server for nothing, so no answer could end a load; the window has to count
  // as loaded without one.
  expect(written.state.loading).toBe(false);
  shown.page.close();
});

test('a link pressed with Ctrl is told, and the page stays', async () => {
  const shown = await visit('/link', 'Ссылка');
  press(shown, true);
  await happened(shown.events, { kind: 'link', address: `${site}/there?a=1#b` });
  expect(shown.page.state.address).toBe(`${site}/link`);
  shown.page.close();
});

// Three ways for a page to come about: loaded by the program, opened with a size, and opened
// without one. The last two get their first view here, not from `visit`.
test.each(['/seen', '/window', '/tab'])('a page knows whether somebody sees it: %s', async (path) => {
  const shown = await visit(path, path === '/seen' ? 'visible' : '…');
  if (path !== '/seen') press(shown);
  const seen = path === '/seen' ? shown.page : await vi.waitFor(() => openedBy(shown), 5000);
  seen.show(null);
  await says(seen, 'hidden');
  seen.show({ width: 600, height: 400 });
  await says(seen, 'visible');
  // Being told that it is visible isn't enough: after the hiding the page has to deliver frames
  // again too.
  expect(await seen.nextFrame(0, nobody)).not.toBeNull();
  seen.close();
  shown.page.close();
});

test('a page gets answers to its boxes, but none to a question for text', async () => {
  const shown = await visit('/dialogs', '…');
  press(shown);
  // The page joins both answers: `true` from `confirm` and `null` from `prompt`. `join` turns null
  // into nothing, so [true, null] becomes "true,".
  await says(shown.page, 'true,');
  expect(shown.events).toContainEqual({ kind: 'permission-refused', permission: 'prompt' });
  shown.page.close();
});

test('a box goes away with its page', async () => {
  const asked = new Promise<AbortSignal>((resolve) => {
    // Hands the signal to the test and leaves the answer open for good, so that only the page's
    // leaving can take the box away.
    guard = { ...guard, answerDialog: (_page, _dialog, signal) => new Promise(() => resolve(signal)) };
  });
  const shown = await visit('/leaves', '…');
  press(shown);
  const signal = await asked;
  shown.page.load(`${site}/`);
  await vi.waitFor(() => expect(signal.aborted).toBe(true));
  await says(shown.page, 'Готово');
  shown.page.close();
});

test('what Chromium refuses by itself is answered at once and told', async () => {
  const shown = await visit('/asks', 'Готово');
  press(shown);
  // In the order of the page's list: screen sharing, location, fullscreen and printing. Printing
  // yields "да" because `afterprint` comes all the same. The microphone's error is swallowed by
  // the page and shows only as an event below.
  await says(shown.page, 'NotAllowedError,Place,TypeError,да');
  for (const permission of ['microphone', 'display-capture', 'geolocation', 'fullscreen', 'print']) {
    await happened(shown.events, { kind: 'permission-refused', permission });
  }
  shown.page.close();
});

test('a video that would play where nobody sees it comes back to its page', async () => {
  const shown = await visit('/video', 'Готово');
  press(shown);
  // The page writes this title on `leavepictureinpicture`, so the video must have gone out and
  // come back.
  await says(shown.page, 'Вернулось');
  await happened(shown.events, { kind: 'permission-refused', permission: 'picture-in-picture' });
  shown.page.close();
});

test('a PDF has the name of its file', async () => {
  // The path is the percent-encoded "отчёт 1.pdf". The server sends an empty body for it, so the
  // title can come only from the address.
  const shown = await visit('/%D0%BE%D1%82%D1%87%D1%91%D1%82%201.pdf', 'отчёт 1.pdf');
  shown.page.close();
});

test('a page starts its workers, but no program', async () => {
  (await visit('/worker', 'Работает')).page.close();
  const shown = await visit('/mail', 'Готово');
  press(shown);
  await happened(shown.events, { kind: 'permission-refused', permission: 'external-app' });
  shown.page.close();
});

test('a document that fails, is refused or replaced is told for what it is', async () => {
  // Opened only to learn a free port. Once it is closed nobody listens there, and a connection is
  // refused at once. The address has to be read before closing.
  const closed = createServer().listen(0, '127.0.0.1');
  await once(closed, 'listening');
  const dead = `http://127.0.0.1:${(closed.address() as AddressInfo).port}/`;
  closed.close();
  const asked: WebRequest[] = [];
  guard = {
    ...guard,
    async refusalOf(request) {
      asked.push(request);
      // Refuses by the end of the address and records every request, so that the shape of one can
      // be checked below.
      return request.address.endsWith('/closed') ? 'closed' : null;
    },
  };
  const shown = await visit('/', 'Готово');
  shown.page.load(dead);
  await happened(shown.events, { kind: 'failed', address: dead, error: 'ERR_CONNECTION_REFUSED' });
  shown.page.load(`${site}/closed`);
  await happened(shown.events, { kind: 'refused', address: `${site}/closed`, refusal: 'closed' });
  shown.page.load(`${site}/private`);
  await happened(shown.events, { kind: 'failed', error: 'ERR_INVALID_AUTH_CREDENTIALS' });
  // Eight million characters are more than Chromium accepts as an address.
  shown.page.load(`${site}/${'x'.repeat(8_000_000)}`);
  await happened(shown.events, { kind: 'failed', error: 'ERR_INVALID_URL' });
  // Each load replaces the one before. The replaced ones must not count as failures, so three
  // remain: the dead port, the failed sign-in and the overlong address. The refused address has an
  // event of its own kind.
  for (const path of ['/who', '/', '/']) shown.page.load(site + path);
  await says(shown.page, 'Готово');
  expect(shown.events.filter(({ kind }) => kind === 'failed')).toHaveLength(3);
  expect(asked).toContainEqual({
    address: `${site}/`,
    method: 'GET',
    type: 'Document',
    mainFrame: true,
    page: shown.page,
  });
  shown.page.goBack();
  await vi.waitFor(() => expect(shown.page.state.canGoForward).toBe(true), 10_000);
  shown.page.close();
});

test('the way back leads past what a page has put there by itself, but not past where somebody did something', async () => {
  const shown = await visit('/link', 'Ссылка');
  // This press is what makes `/link` a place where somebody did something. On `/traps` nobody
  // presses, and that page adds an entry on loading and another whenever it is gone back to.
  press(shown);
  await vi.waitFor(() => expect(shown.page.state.address).toBe(`${site}/there?a=1#b`), 5000);
  shown.page.load(`${site}/traps`);
  await says(shown.page, 'Попались');
  // One step back has to leave `/traps` with all its entries; the second then reaches the page
  // with the link.
  for (const before of ['/there?a=1#b', '/link']) {
    shown.page.goBack();
    await vi.waitFor(() => expect(shown.page.state.address).toBe(site + before), 5000);
  }
  shown.page.close();
});

test('what scripts send is held back while data are judged, also by workers that ran before', async () => {
  const asked: WebRequest[] = [];
  let judgesData = false;
  guard = {
    ...guard,
    judgesData: () => judgesData,
    async refusalOf(request) {
      asked.push(request);
      // Matches PATCH and PUT but not POST, so the form at the end of the chain gets through.
      return /^P[AU]/.test(request.method) ? 'stopped' : null;
    },
  };
  const shown = await visit('/sends', 'Готово');
  // The page has already fetched `/` and started its worker, yet only the document was asked
  // about, as data aren't judged so far.
  expect(asked.map(({ type }) => type)).toEqual(['Document']);
  judgesData = true;
  // Without this wait the press could send its request before the browser has begun to hold such
  // requests back.
  await shown.page.guarded();
  press(shown);
  // The page gets here step by step: its PATCH fails, so it wakes the worker, whose PUT fails, so
  // the page submits the form. The arrival by POST therefore proves both refusals.
  await happened(shown.events, { kind: 'arrived', method: 'POST' });
  expect(asked).toContainEqual(expect.objectContaining({ method: 'PATCH', sender: `${site}/sends`, page: shown.page }));
  expect(asked).toContainEqual(expect.objectContaining({ method: 'PUT', page: shown.page }));
  shown.page.close();
});

test('a page can send a large file that it has made itself', async () => {
  const shown = await visit('/uploads', 'Готово');
  press(shown);
  // The server answers only after it has read all 150 million bytes, so this title means that the
  // whole file went through.
  await says(shown.page, 'Принято');
  expect(shown.events).toContainEqual(expect.objectContaining({ kind: 'arrived', method: 'POST' }));
  shown.page.close();
});

test('a download arrives whole, is removed when nobody wants it, and fails when it breaks off', async () => {
  const downloads: WebDownload[] = [];
  guard = { ...guard, onDownload: (download) => void downloads.push(download) };
  const shown = await visit('/', 'Готово');
  shown.page.load(`${site}/file`);
  await vi.waitFor(() => expect(downloads).toHaveLength(1), 5000);
  const [download] = downloads;
  expect(download).toMatchObject({ page: shown.page, address: `${site}/file` });
  // `file` settles with the path once the download is complete, so it can be read right away.
  const path = (await download?.file) ?? '';
  expect(await readFile(path, 'utf8')).toBe('при');
  // Cancelling also works after the file has arrived, and then deletes it.
  download?.cancel();
  await vi.waitFor(() => expect(access(path)).rejects.toThrow());
  shown.page.load(`${site}/broken`);
  await vi.waitFor(() => expect(downloads).toHaveLength(2), 5000);
  await expect(downloads[1]?.file).rejects.toThrow();
  shown.page.close();
});

test('tools work in all frames of a page, through all its documents, unseen by it', async () => {
  const shown = await visit('/around', 'Готово');
  const told: string[] = [];
  const tools = shown.page.openTools({
    world: 'tools',
    binding: 'tellTools',
    source: 'globalThis.place = () => document.title; tellTools(location.pathname);',
    onTold: (text) => told.push(text),
  });
  const placesOf = async () => Promise.all((await tools.frames()).map((run) => run('place()')));
  expect(await placesOf()).toEqual(['Готово', 'Внутри']);
  expect(await tools.frameIds()).toHaveLength(1);
  // Sorted, since the frames may tell in either order.
  expect(told.toSorted()).toEqual(['/around', '/inner']);

  shown.page.load(`${site}/inner`);
  await says(shown.page, 'Внутри');
  // Works only if `source` has run again in the new document, because `place` went away with the
  // old one.
  expect(await placesOf()).toEqual(['Внутри']);
  const { root } = await tools.send('DOM.getDocument', { depth: 0 });
  const nodeOf = async (selector: string) =>
    (await tools.send('DOM.querySelectorAll', { nodeId: root.nodeId, selector })).nodeIds[0] ?? 0;
  // An empty `onclick` still counts as a listener, while the body has none.
  expect(await tools.hearsClicks(await nodeOf('button'))).toBe(true);
  expect(await tools.hearsClicks(await nodeOf('body'))).toBe(false);

  // Two ways not to finish: a script that keeps the page busy, and a promise that stays open. Both
  // have to fail after 300 ms, and the line after them shows that the tools still work in the same
  // document.
  await expect(tools.run('for (;;);', 300)).rejects.toThrow();
  await expect(tools.run('new Promise(() => {})', 300)).rejects.toThrow(PageTimedOut);
  expect(await tools.run('typeof place + typeof tellTools')).toBe('functionfunction');
  shown.page.close();
  await expect(tools.run('1')).rejects.toThrow();
});

test('a page that nobody has seen has a picture, and the person sees none of what is hidden for it', async () => {
  const hidden = browser.openPage();
  // The page is never shown; this alone gives it a size and makes it count as visible.
  hidden.keepAwake({ width: 1000, height: 500 });
  hidden.load(`${site}/seen`);
  await says(hidden, 'visible');
  const scripts = { world: 'tools', binding: 'tellTools', source: '', onTold() {} };
  // The view of 1000 by 500 is scaled down to the allowed width of 500, so the height becomes 250.
  // `viewport` keeps the real size.
  const { jpeg, ...picture } = await hidden.openTools(scripts).capture({ quality: 50, maxWidth: 500 });
  expect(picture).toEqual({ width: 500, height: 250, viewport: { width: 1000, height: 500 } });
  const bytes = Buffer.from(jpeg);
  // Finds the JPEG's frame header by its marker. Two bytes of marker, two of length and one of
  // precision come before the height, which the width follows; hence the 5, and the 2 added for
  // the width.
  const frameHeader = bytes.indexOf(Buffer.from([0xff, 0xc0])) + 5;
  expect([bytes.readUInt16BE(frameHeader + 2), bytes.readUInt16BE(frameHeader)]).toEqual([500, 250]);
  hidden.keepAwake(null);
  await says(hidden, 'hidden');
  hidden.close();

  const shown = await visit('/', 'Готово');
  // Follows the frames until none comes for a second, and returns the number of the last one.
  const newest = async (last = 0): Promise<number> => {
    const frame = await shown.page.nextFrame(last, AbortSignal.timeout(1000));
    return frame ? newest(frame.number) : last;
  };
  const before = await newest();
  const tools = shown.page.openTools(scripts);
  const release = tools.holdPicture();
  await tools.run('document.body.style.background = "red"');
  await tools.capture({ quality: 50, maxWidth: 300 });
  // Neither the red background nor the smaller capture may reach the person while the picture is
  // held.
  expect(await newest(before)).toBe(before);
  release();
  // The next number follows directly, so what was held back used up none.
  expect((await shown.page.nextFrame(before, nobody))?.number).toBe(before + 1);
  shown.page.close();
});

test('a page that hangs says so to whoever wants another there, can be closed, and its neighbours never notice', async () => {
  const [hanging, other] = [await visit('/hangs', 'Готово'), await visit('/', 'Готово')];
  const [unloading, waiting] = [await visit('/unloads', 'Готово'), await visit('/', 'Готово')];
  const leaving = await visit('/who', 'никто');
  // Gives `leaving` an entry to go back to, which is `/who`.
  leaving.page.load(`${site}/goes`);
  await says(leaving.page, 'Готово');
  // The page heads for `/silent`, which doesn't answer, and starts its endless loop 100 ms later,
  // so it hangs with a load of its own under way.
  press(leaving);
  // The counterexample: here the site is slow and the page is well, which must not be reported as
  // hanging.
  waiting.page.load(`${site}/silent`);
  unloading.page.load(`${site}/who`);
  press(hanging);
  press(other);
  await says(other.page, 'Нажато');
  await expect(hanging.page.capture(50)).rejects.toThrow('hangs');
  hanging.page.load(`${site}/who`);
  leaving.page.goBack();
  await happened(hanging.events, { kind: 'hangs', next: `${site}/who` });
  await happened(unloading.events, { kind: 'hangs', next: `${site}/who` });
  await happened(leaving.events, { kind: 'hangs', next: `${site}/who` });
  // Checked after the three others have been reported, so a wrong report had time to come.
  expect(waiting.events).not.toContainEqual(expect.objectContaining({ kind: 'hangs' }));
  for (const { page: open } of [hanging, other, unloading, waiting, leaving]) open.close();
});

test('sites are asked in the languages of the person, by a browser that has a window', async () => {
  // The languages given to `openBrowser` in their order, each after the first with a weight 0.1
  // lower, then the browser name from `window` without "Headless".
  const asked = 'ru-RU,ru;q=0.9,en;q=0.8 Mozilla/5.0 (X11; Linux x86_64) Chrome/156.0.0.0';
  const shown = await visit('/headers', asked);
  const file = await browser.read(`${site}/headers`, { maxBytes: 1000, timeoutMs: 5000 });
  expect(String(file?.bytes)).toContain(asked);
  shown.page.close();
  // The page is longer than 10 bytes, so the status arrives and the bytes are null.
  expect(await browser.read(`${site}/`, { maxBytes: 10, timeoutMs: 5000 })).toMatchObject({ status: 200, bytes: null });
});

test('pages outlive the process that loads them, and end with their own: the next one starts it anew', async () => {
  const shown = await visit('/', 'Готово');
  // Chromium's lock is a symbolic link to the host's name and the process number. The host may
  // contain dashes itself, so the number is what follows the last one: "my-host-4242" gives 4242.
  const lock = await readlink(join(folder, 'profile', 'SingletonLock'));
  const browserPid = lock.slice(lock.lastIndexOf('-') + 1);
  // Picks the child of this browser whose command line names the network service, and kills it
  // alone.
  process.kill(Number(await outputOf('pgrep', ['-P', browserPid, '-f', 'network.mojom'])), 'SIGKILL');
  await wait(500);
  shown.page.load(`${site}/who`);
  await says(shown.page, 'никто');
  process.kill(Number(browserPid), 'SIGKILL');
  await happened(shown.events, { kind: 'gone', closed: false });
  expect(await shown.page.nextFrame(0, nobody)).toBeNull();
  // The same `browser` object is used again after its process has died; this visit has to start a
  // new one.
  (await visit('/', 'Готово')).page.close();
});

test('logins outlive the process, also one that is in the way, until all sites are forgotten', async () => {
  const first = openBrowser('logins');
  (await visit('/login', 'Вошла', first)).page.close();
  // Ending in an orderly way gets the cookie to disk. It has a `max-age`, so it isn't dropped with
  // the session.
  await first.end();

  // As a program that was killed while its browser hung would leave it.
  const profile = join(folder, 'logins');
  const halfAFile = join(`${profile}-downloads`, 'half a file');
  await mkdir(dirname(halfAFile));
  await writeFile(halfAFile, 'при');
  const flags = [
    '--headless=new',
    '--no-sandbox',
    '--disable-gpu',
    '--password-store=basic',
    `--user-data-dir=${profile}`,
  ];
  const hung = spawn(findChromium() ?? '', flags, { stdio: 'ignore' });
  // Once the lock exists, the process has taken the profile; stopping it earlier would leave
  // nothing in the way.
  await vi.waitFor(() => readlink(join(profile, 'SingletonLock')), 10_000);
  // A stopped process keeps its lock but reacts to nothing. Of the signals meant to end it, only
  // SIGKILL works without waking it first.
  hung.kill('SIGSTOP');

  const second = openBrowser('logins');
  // Listens before the page is opened, as that is what starts the second browser, and the exit
  // could otherwise be missed.
  const ended = once(hung, 'exit');
  second.openPage();
  await ended;
  // Starting also clears away what the earlier run had left among the downloads.
  await expect(access(halfAFile)).rejects.toThrow();
  const shown = await visit('/who', 'who=anna', second);
  await second.forgetSites();
  // Forgetting the sites ends the pages from outside, so `closed` is false. The same browser can
  // then be used again and finds no cookie.
  expect(shown.events.at(-1)).toEqual({ kind: 'gone', closed: false });
  await visit('/who', 'никто', second);
  await second.end();
}, 60_000);
