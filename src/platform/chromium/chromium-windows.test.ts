import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { mkdtemp, readdir, readlink, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { PageGone, Program } from '../application/application.ts';
import type { ContextMenuRequest, KeyPress, NavigationRequest, PageOptions } from '../page.ts';
import { createNotifications } from '../services/notifications.ts';
import type { Window } from '../window.ts';
import { createWindows, type Windows } from './chromium-windows.ts';
import type { ProtocolSession } from './devtools-connection.ts';
import type { LinkingChannelHub } from './page-channels.ts';

const ORIGIN = 'https://window.test';
/**
 * An email field gives scripts no selection positions, which makes it the harder case for the test
 * of the context menu. The ids serve as global names in the expressions below.
 */
const PAGE = `<!doctype html><title>Окно</title>
  <body><input id="field"><input id="mail" type="email" value="anna"><a id="away" href="https://example.org/away">away</a>
  <script src="page.js"></script>`;
/**
 * `keys` holds what reaches the window's listener. The field stops its presses on the way there,
 * so those are found in `last` alone.
 */
const SCRIPT = `
  globalThis.keys = [];
  globalThis.draw = async (texts) => {
    if (texts.length === 0) throw new Error('nothing to draw');
    document.body.textContent = texts.join(' ');
    return innerWidth;
  };
  addEventListener('keydown', (press) => keys.push(press.code));
  field.addEventListener('keydown', (press) => {
    globalThis.last = press;
    press.stopPropagation();
  });`;

/** Draws what is painted into the page; "forever" has no frame. */
const WORKER = `onmessage = async ({ data }) => {
  const answer = await fetch('/painted/' + encodeURIComponent(data) + '?after=3');
  const outside = await fetch('https://example.org/').catch(() => 'nothing');
  postMessage([answer.status, answer.headers.get('frame-number'), await answer.text(), outside].join(' '));
};`;

let folder: string;
let windows: Windows;
let window: Window;
/**
 * Belongs to the page that was linked last, whichever set of windows opened it. A test that opens
 * another window therefore talks to that one from then on.
 */
let session: ProtocolSession;
let options: PageOptions;
const asked: NavigationRequest[] = [];
const refused: string[] = [];
const gone: PageGone['reason'][] = [];
const awaited: string[] = [];
const forgotten: string[] = [];

/**
 * Has no channels; it is here to get hold of the session.
 */
const hub = {
  async link(_page, linked) {
    session = linked;
    return { push() {}, dispose() {} };
  },
} as Partial<LinkingChannelHub> as LinkingChannelHub;
const program = {
  name: 'Test',
  packaged: false,
  announcePage() {},
  announcePageGone: ({ reason }) => gone.push(reason),
} as Partial<Program> as Program;

const LOOK = { title: 'Test', width: 900, height: 600, background: '#141210' };
/**
 * Each set keeps its profiles in the folder given here, so two sets with different folders don't
 * share storage or locks.
 */
const windowsIn = (profileFolder: string) =>
  createWindows({ program, hub, profileFolder, headless: true, debuggingPort: false, log() {} });

/** As a script of the page would, in answer to the person. */
async function run(expression: string): Promise<unknown> {
  const { result } = await session.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  // What the expression throws is not thrown here, so an expression whose failure matters has to
  // turn it into a value, as many below do with `catch`.
  return result.value;
}

/**
 * The bit for Control in the protocol's modifiers; Alt is 1.
 */
const CONTROL = 2;

async function press(code: string, modifiers = 0): Promise<void> {
  // "KeyO" gives the key "o". The code is what the tests compare.
  const key = { code, key: code.replace('Key', '').toLowerCase(), modifiers };
  // A raw press carries no text, so the page gets the key events but no character is typed by
  // them.
  await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
}

const pressAlt = (type: 'rawKeyDown' | 'keyUp', more = {}) =>
  session.send('Input.dispatchKeyEvent', { type, key: 'Alt', code: 'AltLeft', ...more });

/**
 * Has to be called before whatever starts the load; a load that is over by then is not told again.
 */
const loaded = () => new Promise<void>((resolve) => window.page.onLoaded(resolve));

/**
 * The listener is added in the same turn as the window is opened, so the load can't be missed.
 * Replaces the shared window, which the test of crashes relies on.
 */
async function open(): Promise<void> {
  window = windows.openWindow({ ...LOOK, page: options });
  await loaded();
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'windows-'));
  await writeFile(join(folder, 'index.html'), PAGE);
  await writeFile(join(folder, 'page.js'), SCRIPT);
  await writeFile(join(folder, 'worker.js'), WORKER);
  options = {
    folder,
    origin: ORIGIN,
    contentSecurityPolicy: "default-src 'self'; img-src *",
    bridge: '() => {}',
    async painted(name, after, signal) {
      // The answer can be checked from outside: after 3 comes number 4, and the body decodes to
      // the name itself, whatever its content type says.
      if (name !== 'forever') return { number: after + 1, contentType: 'image/png', base64: btoa(name) };
      awaited.push(name);
      // Settles when the request is given up, and so tells the tests that the abort has arrived
      // here.
      await once(signal, 'abort');
      forgotten.push(name);
      return null;
    },
    guard: {
      permissions: ['clipboard-write', 'microphone', 'notifications'],
      allowsNavigation(request) {
        // Written down before it is judged, so `asked` also has the requests that are allowed.
        asked.push(request);
        return request.address.startsWith(ORIGIN);
      },
      onRefused: (what, address) => refused.push(`${what} ${address}`),
    },
  };
  windows = windowsIn(join(folder, 'profiles'));
  await open();
});
afterAll(async () => {
  // Before the folder goes, since the browsers keep their profiles in it.
  await windows.closeAll();
  await rm(folder, { recursive: true, force: true });
});
beforeEach(() => {
  // Emptied in place, because the guard and the program above hold on to these same arrays.
  for (const list of [asked, refused, gone, awaited, forgotten]) list.length = 0;
});

test('a page reaches nothing but its folder, and stays where it is', async () => {
  expect(await run('document.title')).toBe('Окно');
  expect(await run('fetch("/page.js").then((answer) => answer.text())')).toBe(SCRIPT);
  expect(await run('fetch("/nothing.js").then((answer) => answer.status)')).toBe(404);
  await run('fetch("https://example.org/data").catch(() => {})');
  await run(
    'new Promise((done) => { const image = new Image(); image.onerror = done; image.src = "https://example.org/i.png"; })',
  );
  // The two are refused at different places: the content security policy forbids the fetch, but
  // lets images come from anywhere, so the image must be stopped as a request.
  expect(refused).toEqual(['connect-src https://example.org/data', 'Image https://example.org/i.png']);

  expect(await run('open("https://example.org/window")')).toBe(null);
  await run('away.click()');
  // A click with Control asks for a new window where the plain click before it asks for a
  // navigation.
  await run('away.dispatchEvent(new MouseEvent("click", { ctrlKey: true, bubbles: true, cancelable: true }))');
  await run('location.href = "mailto:somebody@example.org"');
  // The questions arrive some time after the clicks, and in no fixed order, so they are counted
  // first and sorted for the comparison.
  await vi.waitFor(() => expect(asked).toHaveLength(4));
  expect(asked.map(({ kind, address }) => `${kind} ${address}`).sort()).toEqual([
    'navigation https://example.org/away',
    'navigation mailto:somebody@example.org',
    'new-window https://example.org/away',
    'new-window https://example.org/window',
  ]);
  // Four attempts to go elsewhere have left the first document in its place.
  expect(await run('location.href')).toBe(`${ORIGIN}/`);
});

test('workers of a page get what is painted into it, until the page is loaded anew', async () => {
  const draw = (name: string) =>
    `new Promise((done) => {
      const worker = new Worker('worker.js');
      worker.onmessage = ({ data }) => done(data);
      worker.postMessage(${JSON.stringify(name)});
    })`;
  // Status, frame number (3 + 1), the name after its way through the address and base64, and the
  // failed fetch from outside the folder.
  expect(await run(draw('a b?'))).toBe('200 4 a b? nothing');
  // Not waited for, as it gets no frame. The reload takes its document away, and the failure that
  // may follow is of no interest.
  void run(draw('forever')).catch(() => {});
  // Is answered while "forever" still waits, so one request without a frame doesn't hold up the
  // others.
  await run(draw('second'));
  await vi.waitFor(() => expect(awaited).toEqual(['forever']), 10_000);
  const reloaded = loaded();
  window.page.reload();
  await reloaded;
  // The reload has to reach the painter as an abort; otherwise it would go on working for a
  // document that is gone.
  await vi.waitFor(() => expect(forgotten).toEqual(['forever']), 10_000);
});

test('tells where the files lie that were dropped on a page, once, and never those of a script', async () => {
  // Without this the page would accept no drop, and the `drop` event would not come.
  await run("addEventListener('dragover', (drag) => drag.preventDefault())");
  await run(
    "addEventListener('drop', (drop) => { drop.preventDefault(); document.title = drop.dataTransfer.files[0].name; })",
  );
  const file = join(folder, 'page.js');
  const data = { items: [], files: [file], dragOperationsMask: 1 };
  // The three steps of a real drag, in their order, sent as input and not as events made by a
  // script.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data });
  }
  // The title changes in the page's own listener, so by now the drop has gone through the page.
  await vi.waitFor(async () => expect(await run('document.title')).toBe('page.js'));
  expect(await window.page.droppedFiles()).toEqual([file]);
  // Has the same name as the real file, but was made in the page and lies nowhere on the disk.
  const made = "const dataTransfer = new DataTransfer(); dataTransfer.items.add(new File(['a'], 'page.js'))";
  await run(`${made}; dispatchEvent(new DragEvent('drop', { dataTransfer }))`);
  // Empty for two reasons at once: the real file was handed out by the first call, and the
  // script's drop adds none.
  expect(await window.page.droppedFiles()).toEqual([]);
  // Takes the listeners and the changed title away before the next test.
  const reloaded = loaded();
  window.page.reload();
  await reloaded;
});

/** What becomes of it within a second. */
const outcomeOf = (attempt: string) =>
  run(`Promise.race([
    (async () => ${attempt})().then(() => 'done', String),
    new Promise((settle) => setTimeout(settle, 1000, 'asks the person')),
  ])`);
/**
 * The wordings for an interface that is missing, forbidden by policy or switched off. Neither
 * "done" nor "asks the person" matches, so a question that stays open fails the test after its
 * second.
 */
const REFUSED = /is not defined|disallowed by|disabled in this document|not enabled/;

// Each of these would open a chooser or ask for a permission in an ordinary browser.
test.each([
  'navigator.mediaDevices.getDisplayMedia({ video: true })',
  'showOpenFilePicker()',
  'showSaveFilePicker()',
  'showDirectoryPicker()',
  'navigator.usb.requestDevice({ filters: [] })',
  'navigator.hid.requestDevice({ filters: [] })',
  'navigator.serial.requestPort()',
  'navigator.requestMIDIAccess()',
  'new EyeDropper().open()',
  'new webkitSpeechRecognition().start()',
  "navigator.credentials.get({ otp: { transport: ['sms'] } })",
  "navigator.credentials.get({ digital: { requests: [{ protocol: 'openid4vp', data: {} }] } })",
  "Translator.create({ sourceLanguage: 'en', targetLanguage: 'ru' })",
])('a page is refused without a question: %s', async (attempt) => {
  expect(await outcomeOf(attempt)).toMatch(REFUSED);
});

test('a page may listen to the microphone where its guard says so', async () => {
  const listen = "navigator.mediaDevices.getUserMedia({ audio: true }).then(() => 'heard', ({ name }) => name)";
  // The machine may have none.
  expect(['heard', 'NotFoundError']).toContain(await run(listen));
});

test('a page saves no file by itself', async () => {
  const saved: string[] = [];
  session.on('Browser.downloadWillBegin', ({ suggestedFilename }) => saved.push(suggestedFilename));
  // Allows downloads and turns their events on, so that one which does begin is noticed. With
  // downloads forbidden here, the test would prove nothing about the page.
  await session.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: folder, eventsEnabled: true });
  await run(`Object.assign(document.createElement('a'), { href: 'data:text/plain,x', download: 'x.txt' }).click()`);
  // Nothing tells that a download has not begun, so the test gives it half a second.
  await run('new Promise((settle) => setTimeout(settle, 500))');
  expect(saved).toEqual([]);
});

test('a page finds no way to its peers, also from a frame', async () => {
  const heard: Buffer[] = [];
  // A socket on a free port of this machine plays the server that the connections are told to ask.
  // A single packet from the browser would show up in `heard`.
  const peer = createSocket('udp4', (message) => heard.push(message)).bind(0, '127.0.0.1');
  await once(peer, 'listening');
  // The frame has constructors of its own, so a restriction put on the main window alone would be
  // got round by taking the frame's. Both are tried.
  const ways = await run(`(async () => {
    const { contentWindow } = document.body.appendChild(document.createElement('iframe'));
    const ways = [];
    for (const { RTCPeerConnection } of [window, contentWindow]) {
      const connection = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${peer.address().port}' }] });
      connection.onicecandidate = ({ candidate }) => candidate?.candidate && ways.push(candidate.candidate);
      connection.createDataChannel('');
      await connection.setLocalDescription();
    }
    await new Promise((settle) => setTimeout(settle, 500));
    contentWindow.frameElement.remove();
    return ways;
  })()`);
  peer.close();
  // No address was offered to the page, and no packet has left the browser for the socket.
  expect([ways, heard]).toEqual([[], []]);
});

test('a right click asks for a menu that fits what lies under it', async () => {
  const requests: ContextMenuRequest[] = [];
  const stop = window.page.onContextMenu((request) => requests.push(request));
  const rightClick = async (element: string) => {
    // Five pixels inside the upper left corner, so that the click hits the element and not its
    // edge.
    const [x, y] = (await run(`((box) => [box.x + 5, box.y + 5])(${element}.getBoundingClientRect())`)) as number[];
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      await session.send('Input.dispatchMouseEvent', { type, x: x!, y: y!, button: 'right', clickCount: 1 });
    }
  };
  await run('mail.select()');
  await rightClick('mail');
  // An emptied field has nothing selected, while it stays editable: the second of the three
  // results.
  await run('mail.value = ""');
  await rightClick('mail');
  await rightClick('away');
  await vi.waitFor(() => expect(requests).toHaveLength(3));
  // Field with selected text, empty field, link. The order is that of the clicks.
  expect(requests.map(({ editable, selection }) => [editable, selection])).toEqual([
    [true, true],
    [true, false],
    [false, false],
  ]);
  stop();
});

test('the browser has no keys of its own, and the page never sees swallowed ones', async () => {
  const heard: KeyPress[] = [];
  const stop = window.page.onKey((key) => heard.push(key));
  // With Control alone: the same key without it must get through.
  const release = window.page.swallowKeys([{ code: 'KeyO', control: true }]);
  // Answered after the page has heard of the keys; the presses come another way.
  await window.page.evaluate('0');
  await press('KeyO', CONTROL);
  await press('KeyO');
  release();
  await window.page.evaluate('0');
  // The same press as the first, now after the release.
  await press('KeyO', CONTROL);
  // Three presses and two arrivals: the plain one and the one after the release.
  expect(await run('keys.join()')).toBe('KeyO,KeyO');

  await run('field.focus()');
  await press('KeyP', CONTROL);
  // Control and P would print in an ordinary browser, so its default is prevented even though the
  // page sees the key.
  expect(await run('last.defaultPrevented')).toBe(true);
  await press('KeyV', CONTROL);
  // Pasting is the browser's work in a field, so this default has to stay.
  expect(await run('last.defaultPrevented')).toBe(false);
  stop();
  const down = heard.filter(({ type }) => type === 'down');
  // Listeners outside the page hear the swallowed press too, hence three times "KeyO" here against
  // two in the page. They also hear the presses in the field, whose propagation the page stops.
  expect(down.map(({ code }) => code)).toEqual(['KeyO', 'KeyO', 'KeyO', 'KeyP', 'KeyV']);
});

test('Alt pressed and let go by itself is a tap, with anything in between it is none', async () => {
  let taps = 0;
  const stop = window.page.onAltTap(() => {
    taps += 1;
  });
  // The modifier 1 says that Alt is held during the click and the turn of the wheel.
  const point = { x: 5, y: 5, modifiers: 1 };
  const moveWindow = async (left: number) => {
    const { windowId } = await session.send('Browser.getWindowForTarget', {});
    await session.send('Browser.setWindowBounds', { windowId, bounds: { left } });
    // Waits until the page knows its new place; letting Alt go before that would look like an
    // undisturbed tap.
    await vi.waitFor(async () => expect(await run('screenX')).toBe(left));
  };
  // Another key, the repeat of Alt itself, a click, the wheel, a moved window: each on its own
  // must spoil the tap.
  const between: (() => Promise<unknown>)[] = [
    () => press('ShiftLeft'),
    () => pressAlt('rawKeyDown', { autoRepeat: true }),
    () => session.send('Input.dispatchMouseEvent', { ...point, type: 'mousePressed', button: 'left', clickCount: 1 }),
    () => session.send('Input.dispatchMouseEvent', { ...point, type: 'mouseWheel', deltaX: 0, deltaY: 10 }),
    // As window managers do by Alt and the mouse.
    () => moveWindow(40),
  ];
  for (const disturb of between) {
    await pressAlt('rawKeyDown');
    await disturb();
    await pressAlt('keyUp');
  }
  // Its end was lost, as when the window manager takes the key.
  await pressAlt('rawKeyDown');
  // A fresh press, not a repeat as in the list above, so it starts over and the release after it
  // counts.
  await pressAlt('rawKeyDown');
  await pressAlt('keyUp');
  // Answered after everything that the page has told.
  await window.page.evaluate('0');
  // Five disturbed presses give none, and the one after the lost release gives the single tap.
  expect(taps).toBe(1);
  stop();
});

test('what is pressed right after a tap of Alt waits for the menu', async () => {
  await pressAlt('rawKeyDown');
  await pressAlt('keyUp');
  // Removes what came before, so that the last line can show the later key alone.
  await run('keys.length = 0');
  await press('KeyM');
  // The key was held back for the menu and is handed over here instead of reaching the page.
  expect(await window.page.evaluate('pageGuard.takeTypedAhead().map(({ code }) => code).join()')).toBe('KeyM');
  // Taking the keys has ended the waiting, so this one goes to the page as usual.
  await press('KeyP');
  expect(await run('keys.join()')).toBe('KeyP');
});

test('the zoom takes any level', async () => {
  // Replaced in the same turn by the next call; the page has to end at the later level, whatever
  // it passes on the way.
  window.page.setZoomLevel(1);
  window.page.setZoomLevel(-1.5);
  // A level is a power of 1.2: -1.5 gives about 0.76, and 0 gives exactly 1.
  await vi.waitFor(async () => expect(await run('devicePixelRatio')).toBeCloseTo(1.2 ** -1.5), 3000);
  window.page.setZoomLevel(0);
  await vi.waitFor(async () => expect(await run('devicePixelRatio')).toBe(1), 3000);
});

test('a window that is closed can stay, hidden; a reload is no closing', async () => {
  let closings = 0;
  const stop = window.onClose((request) => {
    closings += 1;
    // Prevents the closing and hides the window instead, as a program does that goes on in the
    // background.
    request.prevent();
    window.hide();
  });
  const close = () => session.send('Page.close');
  const again = loaded();
  // Put off by a timer, so that the expression is answered before its document goes.
  await run('setTimeout(() => location.reload())');
  await again;
  // A reload also leaves the document, but nobody may be asked about closing for it.
  expect(closings).toBe(0);
  await close();
  // A hidden window is a minimised one, so both parts of the state change together.
  await vi.waitFor(() => expect(window.state).toMatchObject({ visible: false, minimised: true }));
  window.show();
  await vi.waitFor(() => expect(window.state).toMatchObject({ visible: true, minimised: false }));
  expect(closings).toBe(1);
  // The program's own closing asks the same listeners, at once and without the browser; this is
  // why the count can be compared in the next line.
  window.close();
  expect(closings).toBe(2);
  window.show();
  // Shown again and without the listener, so that the following tests find a window that is
  // visible and can be closed.
  stop();
});

test('a notification shown by a page that has been loaded anew can still be clicked', async () => {
  // The system offers no notifications here, so they have to be shown through the page.
  const system = { showNotification: null };
  const notifications = createNotifications({ system, openPages: () => [window.page], name: 'Test' });
  const onClick = vi.fn();
  await notifications.show({ title: 'Задача', body: 'Готово', onClick });
  const again = loaded();
  window.page.reload();
  await again;
  // Tried again until the new document holds the notification. The click is an event sent to that
  // object, as no display is there to click on.
  await vi.waitFor(async () => {
    await window.page.evaluate(
      'Object.values(globalThis).find((value) => value instanceof Notification).dispatchEvent(new Event("click"))',
    );
    expect(onClick).toHaveBeenCalledOnce();
  });
});

test('a page that crashed can be loaded again; a browser that was killed closes the window and leaves no lock', async () => {
  // Not waited for: a page that crashes may leave the command without an answer.
  session.send('Page.crash').catch(() => {});
  await vi.waitFor(() => expect(gone).toEqual(['crashed']));
  const again = loaded();
  // The same window and browser go on, and the reload alone brings the page back.
  window.page.reload();
  await again;
  expect(await run('document.title')).toBe('Окно');

  const closed = new Promise<void>((resolve) => window.onClosed(resolve));
  // Ends the whole browser this time, so the window has to close without anybody asking for it.
  session.send('Browser.crash').catch(() => {});
  await closed;
  expect(window.state.destroyed).toBe(true);
  // A call to a page that is gone must fail and not wait for an answer.
  await expect(window.page.evaluate('0')).rejects.toThrow('gone');
  // Uses the same profile folder again, where a lock left by the killed browser would be in the
  // way.
  await open();
  expect(await run('document.title')).toBe('Окно');
});

test('a hidden page has its size, draws what it is told, and prints', async () => {
  const page = windows.openHiddenPage({ ...options, width: 1046 });
  await new Promise<void>((resolve) => page.onLoaded(resolve));
  // Neither piece is JSON by itself; they have to be joined in the page before they are parsed.
  // The answer is the inner width, which is the width that was asked for.
  expect(await page.call('draw', ['["Один', '","два"]'])).toBe(1046);
  expect(await page.evaluate('document.body.textContent')).toBe('Один два');
  // An empty list makes `draw` throw, and the message has to come all the way back to the caller.
  await expect(page.call('draw', ['[]'])).rejects.toThrow('nothing to draw');
  const pdf = await page.printToPdf({ paperWidth: 100, paperHeight: 50 });
  // The sheet's size stands in the PDF in points, about 283 by 142 here. The test compares their
  // ratio, so rounding does no harm.
  const [, width, height] = /MediaBox \[0 0 (\S+) (\S+)\]/.exec(Buffer.from(pdf).toString('latin1')) ?? [];
  expect(Number(width) / Number(height)).toBeCloseTo(2, 1);
});

test('a page moves into the window that was prepared for it, and one that nobody takes ends with the others', async () => {
  const profiles = join(folder, 'prepared');
  const others = windowsIn(profiles);
  // The lock is a link that is there while a browser works in the profile, so null means that none
  // does.
  const browserOf = (host: string) => readlink(join(profiles, host, 'SingletonLock')).catch(() => null);

  await others.prepareWindow(ORIGIN, { ...LOOK, zoomLevel: 1 });
  await expect.poll(() => browserOf('window.test')).not.toBe(null);
  const opened = others.openWindow({ ...LOOK, page: options });
  await new Promise<void>((resolve) => opened.page.onLoaded(resolve));
  // One folder after preparing and opening: the window has taken the prepared browser and has not
  // started another beside it.
  expect(await readdir(profiles)).toEqual(['window.test']);

  // Prepared for an origin that no window is opened for, to see whether `closeAll` finds it.
  await others.prepareWindow('https://later.test', { ...LOOK, zoomLevel: 0 });
  await expect.poll(() => browserOf('later.test')).not.toBe(null);
  await others.closeAll();
  // Both locks are gone, that of the window in use and that of the browser nobody took.
  expect(await Promise.all(['window.test', 'later.test'].map(browserOf))).toEqual([null, null]);
});

test('a window that takes the place of a lost one finds what that one has stored, and ends with the others', async () => {
  const profiles = join(folder, 'lost');
  const others = windowsIn(profiles);
  const lose = async (lost: Window) => {
    const next = new Promise<Window>((resolve) => {
      // The next window is opened while the closing of the lost one is still being told, the
      // earliest moment at which a program could do it.
      lost.onClosed(() => resolve(others.openWindow({ ...LOOK, page: options })));
    });
    // The session is that of the window opened last, which is the one to be lost in both rounds.
    session.send('Browser.crash').catch(() => {});
    const opened = await next;
    await new Promise<void>((resolve) => opened.page.onLoaded(resolve));
    return opened;
  };

  await others.prepareWindow(ORIGIN, { ...LOOK, zoomLevel: 0 });
  const first = others.openWindow({ ...LOOK, page: options });
  await new Promise<void>((resolve) => first.page.onLoaded(resolve));
  // Twice, since the first window had a prepared browser and the second one started its own.
  const last = await lose(await lose(first));
  // A second folder would mean that a window had been given a profile without what the lost one
  // has stored.
  expect(await readdir(profiles)).toEqual(['window.test']);
  await others.closeAll();
  expect(last.state.destroyed).toBe(true);
});

test('a window whose browser can not even be started is told as lost', async () => {
  // A file stands where the folder for the profiles should be, so no profile can be made and no
  // browser starts.
  const others = windowsIn(join(folder, 'index.html'));
  const opened = others.openWindow({ ...LOOK, page: options });
  // The listener is added after opening, so the failure has to be told later and not during the
  // call.
  await new Promise<void>((resolve) => opened.onClosed(resolve));
  // The program hears the same reason as for a page that crashed, and needs no case of its own for
  // this.
  expect(gone).toEqual(['crashed']);
});
