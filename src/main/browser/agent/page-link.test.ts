/*
 * Runs openPageLink against pages that a small HTTP server in the same process makes up from the
 * request's address. The setup starts the server and a browser, then fills in the shared
 * variables, so no test can open a page before it has finished. Each test opens its own page,
 * loads an address through visit and closes the page at the end. Pictures are compared as base64
 * strings: equal strings mean equal images, which is how masking and its undoing are checked
 * without looking into the pixels.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { OwnedWebPages } from '../../../platform/web/create-web-pages.ts';
import { createTestWebPages, TEST_GUARD } from '../../../platform/web/test-web-pages.ts';
import type { WebPage } from '../../../platform/web/web-pages.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { createTestLog } from '../../server/test-log.ts';
import { openPageLink } from './page-link.ts';
import { WhoseHand } from './whose-hand.ts';

/**
 * The title changes only when a message arrives, and the frames post one to the top page. Waiting
 * for this title is thus waiting for the frame as well, which the page's own loading state
 * wouldn't tell.
 */
const READY = `<script>onmessage = () => { document.title = 'Готово'; }</script>`;
/** Secrets as they stand readable on real pages; the frame is another site's. */
const PAGES: Readonly<Record<string, (secret: string) => string>> = {
  '/empty': () => '<title>Пусто</title>',
  '/login': (secret) => `<title>Вход</title><p>Вход</p>
    <input name="password" value="${secret}">
    <label>Код из СМС <input maxlength="6" value="${secret.slice(0, 6)}"></label>
    ${Array.from(secret.slice(0, 6), (digit) => `<input maxlength="1" inputmode="numeric" size="1" value="${digit}">`).join('')}
    <iframe src="${other}/card?${secret}"></iframe>${READY}`,
  // A frame that has loaded isn't painted yet.
  '/card': (secret) => `<input name="n" autocomplete="cc-number" value="${secret}">
    <script>requestAnimationFrame(() => requestAnimationFrame(() => top.postMessage(1, '*')));</script>`,
  '/hanging': () => `<iframe src="${other}/stuck"></iframe>${READY}`,
  '/stuck': () => `<script>top.postMessage(1, '*'); setTimeout(() => { for (;;); }, 100);</script>`,
};
const LINK_NEEDS = { hand: new WhoseHand({ openedBy: 'person' }), onHandoff() {}, logger: createTestLog().logger };
const server = createServer(({ url = '' }, response) => {
  // The query is the secret itself: '/card?4111' gives the path '/card' and the secret '4111'.
  // Without a query the secret is an empty string.
  const [path = '', secret = ''] = url.split('?');
  response
    .writeHead(200, { 'content-type': 'text/html; charset=utf-8' })
    .end(`<!doctype html>${PAGES[path]?.(secret)}`);
});
let site = '';
let other = '';
let webPages: OwnedWebPages;
let open: () => WebPage;

beforeAll(async () => {
  const folder = temporaryFolder();
  // Port 0 lets the system choose a free port, so the number can be read only after 'listening'.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  site = `http://127.0.0.1:${port}`;
  // The same server under another host name, which makes a frame from here cross-site to a page
  // from 127.0.0.1.
  other = `http://localhost:${port}`;
  webPages = createTestWebPages();
  const browser = webPages.openBrowser({
    profile: join(folder, 'profile'),
    languages: ['ru'],
    guard: TEST_GUARD,
  });
  open = () => {
    const page = browser.openPage();
    page.show({ width: 700, height: 400 });
    return page;
  };
});
afterAll(async () => {
  await webPages.closeAll();
  // close() alone waits for connections that are still open, and a kept-alive one could hold it
  // up.
  server.closeAllConnections();
  server.close();
});

/**
 * The address is checked together with the title because two '/login' pages end with the same
 * title: only the secret in the query tells the second visit from the first.
 */
async function visit(page: WebPage, path: string, title: string): Promise<void> {
  page.load(site + path);
  await vi.waitFor(() => expect(page.state).toMatchObject({ title, address: site + path, loading: false }), 15_000);
}

test('the scripts of a page answer in each of its documents', async () => {
  const page = open();
  await visit(page, '/empty', 'Пусто');
  await vi.waitFor(() => expect(page.state.loading).toBe(false));
  // Opened after the page has loaded, so the first 'page-ready' comes from the document already
  // there, and the reload below is the one navigation counted.
  const link = openPageLink({ page, ...LINK_NEEDS });
  const heard: string[] = [];
  link.listen((event) => heard.push(event.kind === 'page' ? event.message.kind : event.kind));
  expect(await link.bridge('ping', {})).toBe('pong');
  page.reload();
  await vi.waitFor(() => expect(heard).toEqual(['page-ready', 'navigation', 'page-ready', 'loaded']), 10_000);
  expect(await link.bridge('ping', {})).toBe('pong');
  expect(link.navigations).toBe(1);
  page.close();
});

test('pictures that are asked for at once hide each secret, and leave the person every field as it was', async () => {
  const page = open();
  const link = openPageLink({ page, ...LINK_NEEDS });
  await visit(page, '/login?4111111111111111', 'Готово');
  const seen = async () => (await page.capture(90)).base64;
  const picture = async () => Buffer.from((await link.picture()).jpeg).toString('base64');
  // The plain view is captured before the first masking, so it can serve as the measure for what
  // must come back.
  const [before, masked] = [await seen(), await picture()];
  for (let round = 0; round < 3; round += 1) {
    // A set of three equal pictures shrinks to one entry. Had one request lifted the masks while
    // another was still capturing, a second entry would appear.
    expect(new Set(await Promise.all([picture(), picture(), picture()]))).toEqual(new Set([masked]));
    // Polled, since the link lifts its veil over the cursor without making the picture wait for
    // that.
    await expect.poll(seen).toBe(before);
  }
  page.close();
}, 60_000);

// Frames of that site share one process, which hangs from then on.
test('a picture shows no secret, in no frame, and there is none while a frame hangs', async () => {
  const page = open();
  const link = openPageLink({ page, ...LINK_NEEDS });
  const pictureOf = async (secret: string) => {
    await visit(page, `/login?${secret}`, 'Готово');
    return Buffer.from((await link.picture()).jpeg).toString('base64');
  };
  const picture = await pictureOf('4111111111111111');
  // Both numbers have 16 digits and differ in the digits alone, so any digit showing through, in a
  // field or in the frame, would make the pictures differ.
  expect(await pictureOf('5555555555554444')).toBe(picture);
  // The frame posts its message first and starts its endless loop 100 ms later, so the visit can
  // succeed before the hang. It has to be the last step here.
  await visit(page, '/hanging', 'Готово');
  await expect(link.picture()).rejects.toThrow('could not be masked');
  page.close();
}, 60_000);
