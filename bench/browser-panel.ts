/*
 * Measures a web page shown in the program's browser panel: how many of its frames get drawn, how
 * soon a press shows, what its scrolling does to typing, how long pictures take over https, and
 * how much is drawn at rest. The steps share one app and one site and depend on their order, since
 * each works on the page last visited. Some helpers run here, while others are sent into the
 * interface or into the web page and can use nothing from this module.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Locator, type Page } from 'playwright';
import { browserPanel } from '../e2e/browser-panel.ts';
import { launchApp } from '../e2e/launch-app.ts';
import { findChromium } from '../src/platform/find-chromium.mjs';
import type { Site } from '../stand-ins/site/site.ts';
import { startSite } from '../stand-ins/site/start-site.ts';
import { type Figure, medianAndSpread } from './figure.ts';
import { keyMs } from './full-composer.ts';

const PAGE = { width: 1200, height: 900 };
/**
 * About 16.7 ms, the unit for the delay of a press: 50 ms to the pixel counts as 3.
 */
const FRAME_MS = 1000 / 60;
const SCROLLS = 5;
const SCROLL_MS = 2000;
const PRESSES = 20;
const TYPING_ROUNDS = 7;
const PICTURES = 60;
const REST_MS = 10_000;

/** What a web page in the panel costs, and what it costs the program beside it. */
export async function benchBrowserPanel(): Promise<Figure[]> {
  const site = await startSite();
  const app = await launchApp();
  const { page } = app;
  await app.signIn();
  const browser = browserPanel(app, site);
  await browser.open();
  await browser.visit('/journal');
  await giveSize(page, browser.area);

  const frames = await shareOfFrames(page, site);
  const typing = await keyBesideScrolling(page, site);
  // Lets the drawing that follows the last scroll die down before frames at rest are counted.
  await pause(1000);
  const atRest = await framesDrawn(page, () => pause(REST_MS));
  await browser.visit('/bridge');
  const press = await pressToPixel(page, await browser.placeOf('/bridge', '#lamp'));

  // The site's secure address is stopped by a question first. The page can be asked for its
  // pictures only after the button has opened it.
  await browser.type(`${site.secure}/certificate`);
  await browser.panel.getByRole('button', { name: 'Всё равно открыть' }).click();
  const fenced = await site.ask('/certificate', loadPictures, PICTURES);
  // One median serves as the yardstick for all the fenced pictures.
  const straight = medianAndSpread(await loadStraight(site)).ratio;
  await app.quit();
  await site.close();
  return [
    { name: 'panel frames / frames of its page', ...frames },
    { name: 'press in the panel to pixel / one frame', ...press },
    { name: 'key to letter, a page scrolling / none', ...typing },
    { name: 'https picture through fences / straight', ...medianAndSpread(fenced.map((ms) => ms / straight)) },
    { name: 'frames of a panel at rest in 10 s', ratio: atRest, spread: 0 },
  ];
}

async function giveSize(page: Page, area: Locator): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const { windowId } = await session.send('Browser.getWindowForTarget');
  // The area needn't grow by just as much as the window, so each further round corrects what is
  // left. A window 1400 wide with an area of 900 is set to 1400 + 1200 - 900 = 1700.
  for (let round = 0; round < 3; round += 1) {
    const { width, height } = (await area.boundingBox())!;
    const window = await page.evaluate(() => ({ width: outerWidth, height: outerHeight }));
    const bounds = {
      width: Math.round(window.width + PAGE.width - width),
      height: Math.round(window.height + PAGE.height - height),
    };
    await session.send('Browser.setWindowBounds', { windowId, bounds });
    await pause(500);
  }
}

/** The panel asks for the next frame once it has drawn one. */
async function framesDrawn(page: Page, during: () => Promise<unknown>): Promise<number> {
  let count = 0;
  const onRequest = (request: { url(): string }) => {
    // One such request stands for one drawn frame.
    if (request.url().includes('/painted/')) count += 1;
  };
  page.on('request', onRequest);
  await during();
  page.off('request', onRequest);
  return count;
}

async function shareOfFrames(page: Page, site: Site) {
  const shares: number[] = [];
  for (let round = 0; round < SCROLLS; round += 1) {
    let made = 0;
    const drawn = await framesDrawn(page, async () => {
      made = await site.ask('/journal', scrollFor, SCROLL_MS);
    });
    // "made" is set inside the callback, so it can be read only once framesDrawn has resolved. 90
    // drawn of 120 made gives 0.75.
    shares.push(drawn / made);
  }
  return medianAndSpread(shares);
}

async function keyBesideScrolling(page: Page, site: Site) {
  const ratios: number[] = [];
  for (let round = 0; round < TYPING_ROUNDS; round += 1) {
    const alone = await keyMs(page);
    // Left running on purpose while the keys are timed. It is awaited at the end of the round, so
    // that the next "alone" is measured beside a page that no longer scrolls.
    const scrolled = site.ask('/journal', scrollFor, SCROLL_MS);
    ratios.push((await keyMs(page)) / alone);
    await scrolled;
  }
  return medianAndSpread(ratios);
}

async function pressToPixel(page: Page, [x, y]: readonly [number, number]) {
  const delays: number[] = [];
  for (let press = 0; press < PRESSES; press += 1) {
    // The watcher must be in place before the click. It returns its promise wrapped in an object,
    // as evaluateHandle would wait for a bare promise, and that one settles only after the press.
    // The watched point lies 20 pixels right of and below the click.
    const watched = await page.evaluateHandle(watchPixel, { x: x + 20, y: y + 20 });
    await page.mouse.click(x, y);
    delays.push((await watched.evaluate(({ drawn }) => drawn)) / FRAME_MS);
    // The sharp picture of a page at rest follows.
    await pause(400);
  }
  return medianAndSpread(delays);
}

/** In a bare Chromium of its own. */
async function loadStraight(site: Site): Promise<number[]> {
  // Falls back to a command named "chromium" when none is found.
  const bare = await chromium.launch({ executablePath: findChromium() ?? 'chromium' });
  const page = await bare.newPage({ ignoreHTTPSErrors: true });
  await page.goto(`${site.secure}/certificate`);
  const took = await page.evaluate(loadPictures, PICTURES);
  await bare.close();
  return took;
}

/** Runs in the web page, and gives how many frames it has made. */
function scrollFor(ms: number): Promise<number> {
  return new Promise((done) => {
    const started = performance.now();
    let frames = 0;
    const step = (now: number) => {
      frames += 1;
      // Within 10 pixels of the end the page jumps back to the top, so that every frame has
      // something to move, however long the scrolling lasts.
      const isAtEnd = scrollY + innerHeight >= document.documentElement.scrollHeight - 10;
      scrollTo(0, isAtEnd ? 0 : scrollY + 6);
      if (now - started < ms) requestAnimationFrame(step);
      else done(frames);
    };
    requestAnimationFrame(step);
  });
}

/** Runs in the interface: from the next press until that place of the panel has another colour. */
function watchPixel({ x, y }: { x: number; y: number }): { drawn: Promise<number> } {
  // Searches all elements at the point, because something may lie over the canvas.
  const canvas = document.elementsFromPoint(x, y).find((element) => element instanceof HTMLCanvasElement);
  const probe = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  if (!canvas || !probe) throw new Error('The panel draws nothing there');
  const { left, top, width } = canvas.getBoundingClientRect();
  const colour = () => {
    // Turns CSS pixels into the canvas's own: a canvas 2400 wide shown at 1200 has a scale of 2,
    // so a point 100 from its left edge is read at 200. Worked out at every look, since the canvas
    // may be given another size meanwhile.
    const scale = canvas.width / width;
    probe.drawImage(canvas, (x - left) * scale, (y - top) * scale, 1, 1, 0, 0, 1, 1);
    return probe.getImageData(0, 0, 1, 1).data.join();
  };
  const before = colour();
  const drawn = new Promise<number>((done) => {
    const onPress = ({ timeStamp }: Event) => {
      // Looks once a frame until the colour differs from the one before the press. An event's
      // timeStamp and performance.now() share one clock, so the delay starts with the press itself
      // and not with its handler.
      const look = () => (colour() === before ? requestAnimationFrame(look) : done(performance.now() - timeStamp));
      requestAnimationFrame(look);
    };
    addEventListener('pointerdown', onPress, { capture: true, once: true });
  });
  return { drawn };
}

/** Runs in a page of the site: how long each picture takes, one after the other. */
async function loadPictures(count: number): Promise<number[]> {
  const took: number[] = [];
  for (let number = 0; number < count; number += 1) {
    const picture = new Image();
    const started = performance.now();
    // A new number makes a new address, so the cache can't answer for an earlier picture. decode()
    // settles once the picture is loaded and ready to draw.
    picture.src = `/chart.png?${number}`;
    await picture.decode();
    took.push(performance.now() - started);
  }
  return took;
}
