/*
 * These tests act on a real browser page through its inputs and check what arrives in the site and
 * what the page tells back. One local server and one browser serve all tests, while each test
 * begins with a new page and emptied records. The served page writes the state of its fields and
 * the events it has heard into its title every 30 ms, also from within a frame, and told reads
 * them there. News of the view is gathered by the listener in openPage. Inputs return nothing to
 * wait for, so nearly every check is repeated by until.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { HeldKeys, WebControl, WebInput, WebViewNews } from '../../messages/web-view.ts';
import type { OwnedWebPages } from '../create-web-pages.ts';
import { createTestWebPages, TEST_GUARD } from '../test-web-pages.ts';
import type { WebBrowser, WebFileRequest, WebPage } from '../web-pages.ts';

const NO_KEYS: HeldKeys = { alt: false, control: false, meta: false, shift: false };

/** Each field lies at a place of its own. What it holds and what it has heard becomes the page's title. */
const FIELDS = `<!doctype html><meta charset=utf-8>
<style>* { position: absolute; margin: 0; box-sizing: border-box; height: 20px; width: 200px; left: 10px }
html, body { width: 100%; height: 3000px; left: 0; font: 14px monospace } style, script, datalist, meta, head { display: none }</style>
<select id=list style="top:10px"><option>Раз<optgroup label=Ещё><option>Два<option disabled>Три</optgroup></select>
<input id=date type=date value=2027-01-02 min=2027-01-01 style="top:40px">
<input id=words list=known style="top:70px"><datalist id=known><option value=Москва><option value=Минск><option value=Тверь></datalist>
<input id=text style="top:100px"><a id=link href="/there" title="Подсказка" style="top:130px">Ссылка</a>
<div id=rich contenteditable style="top:160px"></div>
<input id=file type=file accept=".pdf,image/*" multiple style="top:190px">
<div id=drop style="top:220px"></div>
<img src="/drawing" style="top:280px">
<input id=number type=number value=10 style="top:310px"><div id=map style="top:340px"></div>
<button id=copy style="top:250px" onclick="navigator.clipboard.writeText('от сайта')">Скопировать</button>
<script>
const heard = [], places = [];
const hear = (event) => heard.push(event.type + ' ' + event.target.id + ' ' + (event.key ?? event.target.value ?? ''));
for (const type of ['change', 'keydown', 'cancel', 'dragend']) addEventListener(type, hear, true);
addEventListener('scroll', () => places.push(scrollY));
let isReached = false;
addEventListener('mousemove', () => { isReached = true; });
drop.ondragover = (event) => { event.preventDefault(); heard.push('dragover'); };
drop.ondrop = async (event) => { event.preventDefault(); heard.push((await event.dataTransfer.files[0]?.text()) ?? 'dropped'); };
map.onwheel = (event) => { event.preventDefault(); heard.push(event.deltaY); };
addEventListener('message', ({ data }) => { document.title = data; });
setInterval(() => top.postMessage(JSON.stringify({
  list: list.value, date: date.value, words: words.value, text: text.value, number: number.value, rich: rich.innerHTML,
  file: file.files[0]?.name ?? '', heard, places, isReached,
}), '*'), 30);
</script>`;

/**
 * The report that the title holds as JSON. Numbers in heard are steps of the wheel over the map
 * field, strings are everything else.
 */
interface Told {
  readonly heard: readonly (string | number)[];
  readonly places: readonly number[];
  readonly [field: string]: unknown;
}

/** Each is larger than the one before: the same picture would not be told twice. */
let drawings = 0;
const server = createServer(({ url, headers }, response) => {
  const isDrawing = url === '/drawing';
  response.setHeader('Content-Type', isDrawing ? 'image/svg+xml' : 'text/html; charset=utf-8');
  const other = `http://localhost:${headers.host?.split(':')[1]}/`;
  const around = `<!doctype html><iframe src="${other}" style="position:absolute;left:300px;top:200px;border:0;width:400px;height:350px"></iframe>
    <script>addEventListener('message', ({ data }) => { document.title = data; });</script>`;
  // Counted before the width is made, so the first picture is 9 + 1 = 10 wide and the next 11.
  if (isDrawing) drawings += 1;
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${9 + drawings}" height="9"><circle r="9"/></svg>`;
  response.end(isDrawing ? drawing : url === '/around' ? around : FIELDS);
});

let folder: string;
let site: string;
let webPages: OwnedWebPages;
let browser: WebBrowser;
let page: WebPage;
let news: WebViewNews[];
let touched: string[];
let askedFiles: WebFileRequest[];
let chosenFiles: readonly string[] | null;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'hands-'));
  await writeFile(join(folder, 'файл.txt'), 'содержимое');
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  server.listen(0);
  await once(server, 'listening');
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  webPages = createTestWebPages();
  browser = webPages.openBrowser({
    profile: join(folder, 'profile'),
    languages: ['ru'],
    guard: {
      ...TEST_GUARD,
      // Reads chosenFiles at the moment of asking, so a test sets it before it clicks. Null stands
      // for a person who cancels.
      async chooseFiles(_page, request) {
        askedFiles.push(request);
        return chosenFiles;
      },
    },
  });
});
afterAll(async () => {
  // The browser has to end before the folder is removed, since its profile lies in there.
  await webPages.closeAll();
  server.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 5 });
});

beforeEach(() => {
  news = [];
  touched = [];
  askedFiles = [];
  chosenFiles = null;
  page = openPage();
});
afterEach(() => page.close());

/**
 * The listener pushes to whatever arrays news and touched hold at the time, so a page opened in
 * the middle of a test adds to the same records.
 */
function openPage(): WebPage {
  const opened = browser.openPage();
  opened.onEvent((event) => {
    if (event.kind === 'view') news.push(event.news);
    else if (event.kind === 'touched') touched.push(event.how);
  });
  opened.show({ width: 900, height: 700 });
  // Without the focus no copy would be told: leftAt starts at minus infinity, which makes each
  // copy of an unfocused page count as late.
  opened.input({ kind: 'focus', focused: true });
  return opened;
}

async function load(path: string): Promise<void> {
  page.load(site + path);
  // Chromium drops what is done to a page, or a frame in it, that it has never painted.
  await until(() => {
    // Right of all fields, which end at 210. In the framed page, the frame begins at 300, 200, so
    // the point is 250, 250 within it and the move proves that the frame itself hears the pointer.
    point('move', 550, 450);
    expect(told()).toMatchObject({ heard: [], isReached: true });
  });
}

/**
 * Tries again whenever the check throws or rejects, for ten seconds at most, and gives back what
 * the check found.
 */
const until = <Found>(check: () => Found) => vi.waitFor(check, 10_000);
/**
 * Throws while the title is not yet a report, so it belongs inside until, or after one that has
 * passed.
 */
const told = () => JSON.parse(page.state.title) as Told;

function point(type: 'down' | 'move' | 'up', x: number, y: number, button = 0): void {
  // The mask of held buttons numbers them otherwise than button does: 0, 1 and 2 (left, middle,
  // right) become 1, 4 and 2. Moves and releases hold none.
  const buttons = type === 'down' ? [1, 4, 2][button]! : 0;
  page.input({ ...NO_KEYS, kind: 'pointer', type, x, y, button, buttons, clicks: 1 });
}

function click(x: number, y: number, button = 0): void {
  point('move', x, y);
  point('down', x, y, button);
  point('up', x, y, button);
}

/**
 * The code comes from keyCode alone, so 86 gives KeyV whatever letter is typed. Down and up need
 * the same code, by which createHands remembers pressed keys.
 */
const keyInput = (type: 'down' | 'up', key: string, keyCode: number, held: Partial<HeldKeys> = {}): WebInput => {
  const code = `Key${String.fromCharCode(keyCode)}`;
  return { ...NO_KEYS, ...held, kind: 'key', type, key, code, keyCode, location: 0, repeat: false };
};

/**
 * Modifiers are only flags on the key; no key of their own goes down for them.
 */
function press(key: string, keyCode: number, held: Partial<HeldKeys> = {}): void {
  page.input(keyInput('down', key, keyCode, held));
  page.input(keyInput('up', key, keyCode, held));
}

/** The newest that the page has asked to draw. */
const drawn = (type: WebControl['type']) =>
  until(() => {
    // Only the newest control counts, so a list told earlier can't pass for the date that is
    // awaited.
    const latest = news.findLast((one) => one.kind === 'control')?.control;
    expect(latest?.type).toBe(type);
    return latest as WebControl;
  });

test.each([
  ['', '/', 0, 0],
  [', in a frame of another site', '/around', 300, 200],
])('a list, a date and suggestions are drawn by others%s', async (_where, path, left, top) => {
  // The steps are the same for both pages. Clicks and the expected box are shifted by the frame's
  // corner, as boxes are told in coordinates of the whole view: the list at 10, 10 is expected at
  // 310, 210 when framed.
  await load(path);
  click(left + 20, top + 20);
  const list = await drawn('list');
  expect(list).toMatchObject({
    box: { x: left + 10, y: top + 10, width: 200, height: 20 },
    value: '0',
    options: [
      { value: '0', label: 'Раз', group: null, disabled: false },
      { value: '1', label: 'Два', group: 'Ещё', disabled: false },
      { value: '2', label: 'Три', disabled: true },
    ],
  });
  // Options are known by their position, not by their text: '1' selects the second one, and the
  // field then holds its label.
  page.input({ kind: 'control', id: list.id, value: '1' });
  // Near the right end of the field, which spans 10 to 210, where Chromium has the button that
  // opens the calendar.
  click(left + 200, top + 50);
  const date = await drawn('date');
  expect(date).toMatchObject({ value: '2027-01-02', min: '2027-01-01' });
  page.input({ kind: 'control', id: date.id, value: '2027-03-04' });
  click(left + 20, top + 80);
  press('М', 86);
  // Suggestions may be told before the letter has narrowed them, so this waits until the one that
  // doesn't begin with it is gone.
  const words = await until(async () => {
    const found = await drawn('suggestions');
    expect(found).toMatchObject({ options: [{ value: 'Москва' }, { value: 'Минск' }] });
    return found;
  });
  page.input({ kind: 'control', id: words.id, value: 'Минск' });
  await until(() => expect(told()).toMatchObject({ list: 'Два', date: '2027-03-04', words: 'Минск' }));
  // Compared as a whole, so each choice must cause exactly one change event, and in this order.
  expect(told().heard).toEqual([
    ...['change list Два', 'change date 2027-03-04'],
    ...['keydown words М', 'change words Минск'],
  ]);
});

test('what is typed right after a press into a frame of another site arrives there', async () => {
  await load('/around');
  for (const text of ['Да', 'ДаДа']) {
    // Gives the keyboard back to the outer page first, so that each round has to move it into the
    // frame again. Letters that overtook the second press would end up outside.
    click(20, 20);
    // Within the frame this is 190, 110: the right end of the text field, so the second round
    // types behind what is there.
    click(490, 310);
    for (const letter of 'Да') press(letter, 68);
    await until(() => expect(told().text).toBe(text));
  }
});

test('letters, input methods, the clipboard and files arrive', async () => {
  await load('/');
  click(20, 110);
  for (const letter of 'Да') press(letter, 68);
  page.input({ kind: 'composition', text: 'n', start: 1, end: 1 });
  // Replaces the composition before it, and the text that follows replaces this one in turn, so
  // neither leaves anything behind in the field.
  page.input({ kind: 'composition', text: '你', start: 1, end: 1 });
  page.input({ kind: 'text', text: '你' });
  page.input({ kind: 'text', text: '👋' });
  await until(() => expect(told().text).toBe('Да你👋'));

  press('a', 65, { control: true });
  press('c', 67, { control: true });
  const copied = () => news.filter((one) => one.kind === 'copied');
  await until(() => expect(copied()).toEqual([{ kind: 'copied', text: 'Да你👋', html: '', image: null }]));

  click(20, 170);
  const html = '<table style="color: red"><tr><td>1</td><td><b>2</b></td></tr></table>';
  // The key comes before the contents. createHands keeps it back until the clipboard has been
  // written; the release and the exclamation mark queue up meanwhile, which is why the mark must
  // come out behind the 2.
  page.input(keyInput('down', 'v', 86, { control: true }));
  page.input({ kind: 'paste', text: '1 2', html, image: null });
  page.input(keyInput('up', 'v', 86, { control: true }));
  press('!', 49, { shift: true });
  await until(() => expect(told().rich).toMatch(/<td.*1.*<b.*2.*!/));

  click(20, 260);
  await until(() => expect(copied()).toHaveLength(2));
  expect(copied()[1]).toMatchObject({ text: 'от сайта' });
  // What a site copies by itself while the person types elsewhere stays with the site.
  page.input({ kind: 'focus', focused: false });
  // The text equals the last copy told, so without the focus it is dropped even within the second
  // of grace. The count at the end of the test is still two.
  click(20, 260);

  click(20, 200);
  // Ends in a space because the value of the field is empty: with chosenFiles null, the site hears
  // a cancel and gets no file.
  await until(() => expect(told().heard).toContain('cancel file '));
  expect(askedFiles).toEqual([{ pick: 'files', accept: ['pdf', 'image/*'] }]);
  chosenFiles = [join(folder, 'файл.txt')];
  click(20, 200);
  await until(() => expect(told().file).toBe('файл.txt'));

  const files = { kind: 'files', x: 20, y: 230 } as const;
  // The paths are known only with the drop. Until then createHands names the null device, so that
  // the site sees that files are coming.
  page.input({ ...files, type: 'enter', paths: [] });
  page.input({ ...files, type: 'over', paths: [] });
  page.input({ ...files, type: 'drop', paths: chosenFiles });
  await until(() => expect(told().heard).toContain('содержимое'));
  expect(copied()).toHaveLength(2);
});

test('copies are told again after the processes of all pages have died', async () => {
  await load('/');
  // The folder has a random name and is part of the command line, so only renderers of this test's
  // browser match.
  const found = execFileSync('pgrep', ['-f', `type=renderer.*${folder}`], { encoding: 'utf8' });
  for (const pid of found.trim().split('\n')) process.kill(Number(pid), 'SIGKILL');
  await until(() => expect(page.gone).toBe(true));
  // Chromium may put the next page into a process that is dead already, or end with them all.
  await until(() => {
    if (page.gone) {
      // Put into the shared variable, so that the helpers act on the new page and afterEach closes
      // it.
      page = openPage();
      page.load(`${site}/`);
    }
    expect(page.state.title).not.toBe('');
  });
  await load('/');
  await until(() => {
    // Presses again at each try. The page has the focus, so even a text equal to the last copy is
    // told.
    click(20, 260);
    expect(news).toContainEqual(expect.objectContaining({ kind: 'copied', text: 'от сайта' }));
  });
});

test.each([
  ['', '/', 0, 0],
  [' in a frame of another site', '/around', 300, 200],
])('a picture%s is copied by its menu', async (_where, path, left, top) => {
  await load(path);
  click(left + 20, top + 290, 2);
  // The copy concerns the picture under the menu, so the menu has to be there first.
  await until(() => expect(news).toContainEqual(expect.objectContaining({ kind: 'menu', picture: true })));
  page.input({ kind: 'copy-picture' });
  // Only the beginning is compared, since the size of the picture differs with each request.
  const png = expect.stringMatching(/^iVBOR/);
  await until(() => expect(news).toContainEqual({ kind: 'copied', text: '', html: '', image: png }));
});

test('Escape ends a drag', async () => {
  await load('/');
  // Says that the left button is held, which point never does for a move; without it nothing would
  // be dragged.
  const held = { ...NO_KEYS, kind: 'pointer', type: 'move', x: 20, button: 0, buttons: 1, clicks: 0 } as const;
  const dragOverDrop = async () => {
    // Counts only what is heard from here on, or the second drag would pass on the first one's
    // events.
    const before = told().heard.length;
    point('move', 20, 140);
    point('down', 20, 140);
    // Six pixels on and still within the link, which is enough to begin the drag.
    page.input({ ...held, y: 146 });
    let y = 230;
    await until(() => {
      // Goes to and fro between two heights within the drop field, so that each try is a real
      // move.
      y = y === 230 ? 231 : 230;
      page.input({ ...held, y });
      expect(told().heard.slice(before)).toContain('dragover');
    });
  };
  await dragOverDrop();
  press('Escape', 27);
  await until(() => expect(String(told().heard)).toContain('dragend'));
  // After Escape this release must not drop anything; the single 'dropped' at the end proves it.
  point('up', 20, 230);
  await dragOverDrop();
  point('up', 20, 230);
  await until(() => expect(told().heard).toContain('dropped'));
  expect(told().heard.filter((one) => one === 'dropped')).toHaveLength(1);
});

test('the pointer has the shape of what lies under it, with its tooltip and its menu', async () => {
  await load('/');
  point('move', 20, 140);
  point('move', 22, 140);
  await until(() => expect(news).toContainEqual({ kind: 'pointer-shape', shape: 'pointer' }));
  await until(() => expect(news).toContainEqual({ kind: 'tooltip', x: 22, y: 140, text: 'Подсказка' }));
  point('move', 20, 110);
  await until(() => expect(news).toContainEqual({ kind: 'pointer-shape', shape: 'text' }));
  // Leaving the link takes the tooltip back, told as null at 0, 0.
  expect(news).toContainEqual({ kind: 'tooltip', x: 0, y: 0, text: null });
  click(20, 140, 2);
  const menu = {
    kind: 'menu',
    x: 20,
    y: 140,
    editable: false,
    selection: false,
    picture: false,
    link: `${site}/there`,
  };
  await until(() => expect(news).toContainEqual(menu));
});

test('a notch of the wheel scrolls smoothly, and is one step for a number and for a site that takes it', async () => {
  await load('/');
  const turn = (x: number, y: number, deltaY: number) => {
    point('move', x, y);
    page.input({ ...NO_KEYS, kind: 'wheel', x, y, deltaX: 0, deltaY });
  };
  const turned = () => told().heard.filter((one) => typeof one === 'number');
  turn(20, 350, 120);
  // One notch may reach the site in several parts, so their sum is checked. Once the site has
  // taken the wheel, the next notch has to come as a single step of 120.
  await until(() => expect(turned().reduce((sum, part) => sum + part, 0)).toBe(120));
  turn(20, 350, 120);
  await until(() => expect(turned().at(-1)).toBe(120));
  click(20, 320);
  // The field has the focus by the click before; a notch upwards counts 10 up to 11.
  turn(20, 320, -120);
  await until(() => expect(told().number).toBe('11'));
  turn(400, 300, 120);
  await until(() => expect(told().places.at(-1)).toBe(120));
  turn(400, 300, 120);
  await until(() => expect(told().places.at(-1)).toBe(240));
  // Two notches in two jumps would leave just two places; more of them show that the page passed
  // through others between.
  expect(told().places.length).toBeGreaterThan(2);
  // Moves of the pointer are no touches, though the test makes many.
  expect(new Set(touched)).toEqual(new Set(['wheel', 'press']));
});
