import type { Page } from 'playwright';
import { launchApp } from '../e2e/launch-app.ts';
import { type Figure, medianAndSpread } from './figure.ts';
import { addSkills } from './full-composer.ts';
import { watchKey } from './large-draft.ts';

const MANY = 2000;
const FEW = 50;
const ROUNDS = 15;
const WARM_UP_ROUNDS = 3;

/** A letter in the search over 2,000 skills, until what it finds is painted, as a ratio to one over 50. */
export async function benchSkillsSearch(): Promise<Figure[]> {
  const [many, few] = [await launchApp(), await launchApp()];
  await openSkills(many, MANY);
  await openSkills(few, FEW);
  const ratios: number[] = [];
  for (let round = -WARM_UP_ROUNDS; round < ROUNDS; round += 1) {
    const ratio = (await letterMs(many.page)) / (await letterMs(few.page));
    if (round >= 0) ratios.push(ratio);
  }
  for (const { quit } of [many, few]) await quit();
  return [{ name: `letter over ${MANY} skills / ${FEW}`, ...medianAndSpread(ratios) }];
}

async function openSkills({ signIn, page }: Awaited<ReturnType<typeof launchApp>>, count: number): Promise<void> {
  await signIn();
  await page.locator('[data-composer-input]:enabled').waitFor();
  await page.evaluate(addSkills, count);
  await page.keyboard.press('Control+,');
  await page.getByRole('button', { name: 'Навыки', exact: true }).click();
  await page.locator('[data-skill-row="skill-1"]').waitFor();
  await page.getByRole('searchbox').focus();
}

/**
 * Some skills have the letter in their names, and all come back without it. It leaves five rows of fifty, and of 2,000 as
 * many as are drawn at once: most of what the ratio has above one.
 */
async function letterMs(page: Page): Promise<number> {
  let ms = 0;
  for (const key of ['7', 'Backspace']) {
    const watched = await page.evaluateHandle(watchKey);
    await page.keyboard.press(key);
    ms += await watched.evaluate(({ painted }) => painted);
  }
  return ms;
}
