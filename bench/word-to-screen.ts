import { launchApp } from '../e2e/app.ts';
import { type Figure, medianAndSpread } from './figure.ts';

/** From the model writing a word to the frame that shows it, as a ratio to the time of one frame. */
export async function benchWordToScreen(): Promise<Figure[]> {
  const { page, email, password, quit } = await launchApp();

  await page.getByLabel('Почта').fill(email);
  await page.getByLabel('Пароль').fill(password);
  await page.keyboard.press('Enter');
  await page.getByRole('textbox', { name: 'Сообщение' }).fill('засеки 150');
  const measured = page.evaluate(watchWords);
  await page.keyboard.press('Enter');
  const { frameMs, delaysMs } = await measured;

  await quit();
  return [{ name: 'word to screen / one frame', ...medianAndSpread(delaysMs.map((delay) => delay / frameMs)) }];
}

/** Runs in the page: the words are the times at which they were written. */
async function watchWords(): Promise<{ frameMs: number; delaysMs: number[] }> {
  const frames: number[] = [];
  const delaysMs: number[] = [];
  let lastWord = '';
  return new Promise((resolveWords) => {
    const onFrame = (now: number) => {
      frames.push(now);
      const answer = document.querySelector('[data-assistant-message]')?.textContent ?? '';
      const word = answer.match(/\d{13}/g)?.at(-1);
      if (word && word !== lastWord) {
        lastWord = word;
        // What this frame holds is painted before the next task.
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => delaysMs.push(Date.now() - Number(word));
        port2.postMessage(null);
      }
      if (delaysMs.length < 100) return requestAnimationFrame(onFrame);
      const gaps = frames.slice(1).map((frame, index) => frame - (frames[index] ?? frame));
      return resolveWords({ frameMs: gaps.sort((a, b) => a - b)[gaps.length >> 1] ?? Number.NaN, delaysMs });
    };
    requestAnimationFrame(onFrame);
  });
}
