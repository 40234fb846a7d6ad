import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright';
import { launchApp } from '../e2e/launch-app.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const ROUNDS = 3;
const KEYS = 3;
const SETTLING_MS = 1000;
const PARAGRAPH =
  'Строка договора, которая не помещается в один ряд поля: см. /report, приложение 3 и/или письмо от 12.05.\n';
const DRAFT = PARAGRAPH.repeat(Math.ceil(2_000_000 / PARAGRAPH.length));
/** Each key makes the text longer by one letter. */
const PLACES = { start: 0, middle: DRAFT.length / 2, end: DRAFT.length + 2 * (KEYS + 1) };
type Place = keyof typeof PLACES;

/** A key in a message of 2 MB, until it is painted, as a ratio to the same key in a bare text field with the same letters. */
export async function benchLargeDraft(): Promise<Figure[]> {
  // Chromium slows down each text field of a page in which another one has held such a text.
  const [own, beside] = [await launchApp(), await launchApp()];
  for (const { signIn, page } of [own, beside]) {
    await signIn();
    await page.locator('[data-composer-input]:enabled').waitFor();
  }
  await beside.page.evaluate(addBareField);

  const ratios: Record<Place, number[]> = { start: [], middle: [], end: [] };
  for (let round = 0; round < ROUNDS; round += 1) {
    const bareMs = await keysMs(beside.page, '[data-bare]');
    const ownMs = await keysMs(own.page, '[data-composer-input]');
    for (const name of Object.keys(PLACES) as Place[]) ratios[name].push(ownMs[name] / bareMs[name]);
  }
  for (const { quit } of [own, beside]) await quit();
  return Object.entries(ratios).map(([name, values]) => ({
    name: `key at the ${name} of 2 MB / bare field`,
    ...medianAndSpread(values),
  }));
}

const UNBROKEN = 'слово и дело, '.repeat(4000).slice(0, 50_000);

/** A key in a long text without line breaks, pasted into the message field, as a ratio to one in a bare field that was filled by script. */
export async function benchUnbrokenDraft(): Promise<Figure[]> {
  const [own, beside] = [await launchApp(), await launchApp()];
  for (const { signIn, page } of [own, beside]) {
    await signIn();
    await page.locator('[data-composer-input]:enabled').waitFor();
  }
  await beside.page.evaluate(addBareField);
  await own.page.locator('[data-composer-input]').focus();
  await own.page.keyboard.insertText(UNBROKEN);
  await beside.page.locator('[data-bare]').evaluate(replaceText, UNBROKEN);

  const ratios: number[] = [];
  for (let round = 0; round < 5; round += 1) {
    ratios.push((await endKeyMs(own.page, '[data-composer-input]')) / (await endKeyMs(beside.page, '[data-bare]')));
  }
  for (const { quit } of [own, beside]) await quit();
  return [{ name: 'key in 50,000 unbroken characters / bare', ...medianAndSpread(ratios) }];
}

async function endKeyMs(page: Page, selector: string): Promise<number> {
  await page.locator(selector).evaluate(putCaret, UNBROKEN.length + 1000);
  return keyMs(page);
}

/** Over the composer, with its letters. */
function addBareField(): void {
  const own = document.querySelector('[data-composer-input]')!;
  const bare = document.createElement('textarea');
  bare.dataset.bare = '';
  const { font, padding, whiteSpace, overflowWrap } = getComputedStyle(own);
  const { left, top, width } = own.getBoundingClientRect();
  Object.assign(bare.style, { font, padding, whiteSpace, overflowWrap, position: 'fixed', resize: 'none', zIndex: 99 });
  Object.assign(bare.style, { left: `${left}px`, top: `${top - 200}px`, width: `${width}px`, height: '12lh' });
  document.body.append(bare);
}

/** The median of some keys, pressed one after another. */
async function keysMs(page: Page, selector: string): Promise<Record<Place, number>> {
  const field = page.locator(selector);
  await field.evaluate(replaceText, DRAFT);
  await pause(SETTLING_MS);
  const medians = { ...PLACES };
  for (const [place, caret] of Object.entries(PLACES)) {
    await field.evaluate(putCaret, caret);
    medians[place as Place] = await keyMs(page);
  }
  await field.evaluate(replaceText, '');
  return medians;
}

async function keyMs(page: Page): Promise<number> {
  const took: number[] = [];
  // The first key comes before all is laid out.
  for (let key = -1; key < KEYS; key += 1) {
    const watched = await page.evaluateHandle(watchKey);
    await page.keyboard.press('x');
    const ms = await watched.evaluate(({ painted }) => painted);
    if (key >= 0) took.push(ms);
  }
  return medianAndSpread(took).ratio;
}

function replaceText(field: Element, text: string): void {
  const area = field as HTMLTextAreaElement;
  area.select();
  area.setRangeText(text);
  area.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

function putCaret(field: Element, offset: number): void {
  const area = field as HTMLTextAreaElement;
  area.setSelectionRange(offset, offset);
  // Scrolls to the caret.
  area.blur();
  area.focus();
}

/** In an object, so that its reader doesn't wait for the key. */
export function watchKey(): { painted: Promise<number> } {
  const painted = new Promise<number>((resolve) => {
    const onKey = ({ timeStamp }: Event) => {
      requestAnimationFrame(() => {
        // What this frame holds is painted before the next task.
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(performance.now() - timeStamp);
        port2.postMessage(null);
      });
    };
    document.addEventListener('keydown', onKey, { once: true, capture: true });
  });
  return { painted };
}
