/*
 * Weighs one keystroke in the chat's search against a plain walk over the same texts. Both are
 * timed in the page within a single call, one right after the other, so the quotient says more
 * about the code than about the machine. Before each round the query is set back to one letter
 * short of the word.
 */
import { launchApp } from '../e2e/launch-app.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const ROUNDS = 15;
const WARM_UP_ROUNDS = 5;

/** What a typed letter costs the search in a chat of 500 questions, as a ratio to one walk over the chat's texts. */
export async function benchFindInChat(): Promise<Figure[]> {
  const app = await launchApp({ env: { STAND_CHATS: '500' } });
  const { page } = app;
  await app.signIn();
  await page.getByText(/^500\. /).waitFor();
  // Matches nothing once no message is missing or undrawn; before that the walk would meet fewer
  // texts.
  await page.locator('[data-missing-messages], [data-feed] article:empty').first().waitFor({ state: 'detached' });
  await page.keyboard.press('Control+F');
  const field = page.getByRole('textbox', { name: 'Найти в чате' });
  const ratios: number[] = [];
  for (let round = -WARM_UP_ROUNDS; round < ROUNDS; round += 1) {
    await field.fill('догово');
    const ratio = await page.getByRole('log').evaluate((feed) => {
      const started = performance.now();
      const texts = document.createTreeWalker(feed, NodeFilter.SHOW_TEXT);
      let found = 0;
      while (texts.nextNode()) if (texts.currentNode.textContent?.includes('договор')) found += 1;
      const walked = performance.now();
      // Completes "договор" in the focused field. The input event fires before the call returns,
      // so what its listeners do at once lies between the two clock readings.
      document.execCommand('insertText', false, 'р');
      const searched = performance.now();
      if (found === 0) throw new Error('The walk has found nothing');
      return (searched - walked) / (walked - started);
    });
    if (round >= 0) ratios.push(ratio);
  }
  await app.quit();
  return [{ name: 'search in 500 turns / a walk over them', ...medianAndSpread(ratios) }];
}
