import { launchApp } from '../e2e/launch-app.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const WORDS = 150;

/** From the model writing a word to the frame that shows it, as a ratio to the time of one frame. */
export async function benchWordToScreen(): Promise<Figure[]> {
  const { page, signIn, quit } = await launchApp({ env: { STAND_CHATS: '500' } });
  const wordsInFrames = async () => {
    await page.getByRole('textbox', { name: 'Сообщение' }).fill(`засеки ${WORDS}`);
    const measured = page.evaluate(watchWords, WORDS);
    await page.keyboard.press('Enter');
    const { frameMs, delaysMs } = await measured;
    return medianAndSpread(delaysMs.map((delay) => delay / frameMs));
  };

  await signIn();
  const inNewChat = await wordsInFrames();
  await page.getByText('500 вопросов подряд').first().click();
  await page
    .locator('[data-user-message]')
    .getByText(/^500\./)
    .waitFor();
  const inLongChat = await wordsInFrames();

  await quit();
  return [
    { name: 'word to screen / one frame', ...inNewChat },
    { name: 'the same after 500 turns', ...inLongChat },
  ];
}

/** Runs in the page: the words are the times at which they were written. */
async function watchWords(expected: number): Promise<{ frameMs: number; delaysMs: number[] }> {
  const longestMs = 60_000;
  const frames: number[] = [];
  const delaysMs: number[] = [];
  let shown = 0;
  return new Promise((resolveWords, failed) => {
    const onFrame = (now: number) => {
      frames.push(now);
      const answer = [...document.querySelectorAll('[data-assistant-message]')].at(-1)?.textContent ?? '';
      const words = answer.match(/\d{13}/g) ?? [];
      if (words.length > shown) {
        shown = words.length;
        // What this frame holds is painted before the next task.
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => delaysMs.push(Date.now() - Number(words.at(-1)));
        port2.postMessage(null);
      }
      if (now - frames[0]! > longestMs) return failed(new Error(`Only ${shown} words came: ${answer.slice(0, 200)}`));
      if (shown < expected) return requestAnimationFrame(onFrame);
      const gaps = frames.slice(1).map((frame, index) => frame - (frames[index] ?? frame));
      return resolveWords({ frameMs: gaps.sort((a, b) => a - b)[gaps.length >> 1] ?? Number.NaN, delaysMs });
    };
    requestAnimationFrame(onFrame);
  });
}
