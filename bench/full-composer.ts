/*
 * Compares a keystroke in a composer loaded with files and skills with one in an untouched
 * composer. The two run in separate apps, and only one of them is filled. A key's time runs from
 * its event to the painted frame, as the watcher shared with the large draft reports it.
 */
import type { Page } from 'playwright';
import { launchApp } from '../e2e/launch-app.ts';
import type { Bridge } from '../src/bridge/bridge.ts';
import { type Figure, medianAndSpread } from './figure.ts';
import { watchKey } from './large-draft.ts';

declare const orvanta: Bridge;

const ROUNDS = 7;
const KEYS = 15;
const FILES = 20;
const SKILLS = 300;

/** A letter beside many files, by somebody who has many skills, as a ratio to one in an empty composer. */
export async function benchFullComposer(): Promise<Figure[]> {
  const [full, empty] = [await launchApp(), await launchApp()];
  for (const { signIn, page } of [full, empty]) {
    await signIn();
    await page.locator('[data-composer-input]:enabled').waitFor();
  }
  // The function is sent to the page as source and can't see this module's constants, so the count
  // goes along as an argument.
  await full.page.evaluate(addSkills, SKILLS);
  await full.page.evaluate(() => orvanta.chat.applySkills());
  await full.page.locator('[data-composer-input]').evaluate(pasteFiles, FILES);
  await full.page
    .getByRole('button', { name: 'Убрать файл' })
    .nth(FILES - 1)
    .waitFor();

  const ratios: number[] = [];
  // The left side is finished before the right one starts, so the apps don't type at the same
  // time. Both fields gain 15 letters a round and stay equally long.
  for (let round = 0; round < ROUNDS; round += 1) ratios.push((await keyMs(full.page)) / (await keyMs(empty.page)));
  for (const { quit } of [full, empty]) await quit();
  return [{ name: `letter beside ${FILES} files / alone`, ...medianAndSpread(ratios) }];
}

export async function keyMs(page: Page): Promise<number> {
  await page.locator('[data-composer-input]').focus();
  const took: number[] = [];
  for (let key = 0; key < KEYS; key += 1) {
    // The listener must be in place before the key is pressed. Its promise is read through the
    // handle afterwards.
    const watched = await page.evaluateHandle(watchKey);
    await page.keyboard.press('x');
    took.push(await watched.evaluate(({ painted }) => painted));
  }
  return medianAndSpread(took).ratio;
}

/** Runs in the page, which offers them in a chat once the engine has them. */
export async function addSkills(count: number): Promise<void> {
  const scope = { kind: 'personal' };
  for (let number = 0; number < count; number += 1) {
    const skillMd = `---\nname: skill-${number}\ndescription: Навык номер ${number}\n---\nПиши коротко.\n`;
    await orvanta.admin.request({ operation: 'skillUpload', body: { skillMd, references: [], scope, replace: false } });
  }
}

function pasteFiles(field: Element, count: number): void {
  const clipboardData = new DataTransfer();
  for (let number = 0; number < count; number += 1) {
    clipboardData.items.add(new File([`Отчёт ${number}`], `отчёт-${number}.txt`, { type: 'text/plain' }));
  }
  // A scripted paste inserts nothing by itself: the files get in only if the app handles the
  // event, which bubbles so that a listener further up hears it too.
  field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}
