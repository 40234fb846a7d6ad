import type { Page } from 'playwright';
import type { SaveOutcome } from '../src/shared/file-dialog-outcomes.ts';

/** Takes the place that the program's dialog proposes for a file. */
export async function savedPath(page: Page, saving: Promise<SaveOutcome>): Promise<string> {
  // The dialog is out of reach for the page and whoever drives it, but it has the focus.
  await page.waitForFunction(() => document.activeElement?.parentElement === document.documentElement);
  await page.keyboard.press('Enter');
  const saved = await saving;
  if (saved.state !== 'saved') throw new Error(`Not saved: ${JSON.stringify(saved)}`);
  return saved.path;
}
