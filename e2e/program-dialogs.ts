import type { Page } from 'playwright';
import { expect } from 'vitest';
import type { SaveOutcome } from '../src/shared/file-dialog-outcomes.ts';

/** The program's own dialogs are out of reach for the page and whoever drives it, but they have the focus. */
export const isDialogOpen = (page: Page) =>
  page.evaluate(() => document.activeElement?.parentElement === document.documentElement);

export const dialogShown = (page: Page) => expect.poll(() => isDialogOpen(page), { timeout: 30_000 }).toBe(true);

/** Takes the place that the program's dialog proposes for a file. */
export async function savedPath(page: Page, saving: Promise<SaveOutcome>): Promise<string> {
  await dialogShown(page);
  await page.keyboard.press('Enter');
  const saved = await saving;
  if (saved.state !== 'saved') throw new Error(`Not saved: ${JSON.stringify(saved)}`);
  return saved.path;
}
