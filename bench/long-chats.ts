import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright';
import { launchApp } from '../e2e/launch-app.ts';
import { drawChart } from '../stand-ins/box/language-model/draw-chart.ts';
import { type DictatedAnswer, serveDictatedModel } from './dictated-model.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const OPENINGS = 9;
const ANSWERS = 3;
const WORDS = 50;
/** Each gets a frame of its own. */
const WORD_MS = 40;
const SETTLING_MS = 1500;
const PARAGRAPH = 'Абзац с **важным** словом, ссылкой на [раздел](https://example.org) и парой чисел: 12 и 3,5.\n\n';
const PICTURE_BYTES = 20_000_000;
const LONG_TEXT = PARAGRAPH.repeat(Math.ceil(200_000 / PARAGRAPH.length));

/** What a chat of 500 questions, an answer of 200 KB and a large picture cost the page, in proportion to short ones. */
export async function benchLongChats(): Promise<Figure[]> {
  const model = await serveDictatedModel();
  const app = await launchApp({ env: { ...model.env, STAND_CHATS: '5,500' } });
  const { page } = app;
  await app.signIn();
  await page.getByText('500 вопросов подряд').first().waitFor();
  await pause(SETTLING_MS);

  const opening: number[] = [];
  // The first round only warms the page up.
  for (let round = -1; round < OPENINGS; round += 1) {
    const short = await openingMs(page, '5 вопросов подряд');
    const long = await openingMs(page, '500 вопросов подряд');
    if (round >= 0) opening.push(long / short);
  }

  const workMs = await watchWork(page);
  const wordsMs = async (answer: DictatedAnswer) => {
    await pause(SETTLING_MS);
    const before = await workMs();
    for (let word = 0; word < WORDS; word += 1) {
      answer.write('content', 'слово ');
      await pause(WORD_MS);
    }
    return (await workMs()) - before;
  };
  const ask = async () => {
    // The rest of a long chat is drawn after its end.
    await page.locator('[data-missing-messages], [data-feed] article:empty').first().waitFor({ state: 'detached' });
    const question = model.nextQuestion();
    await page.getByRole('textbox', { name: 'Сообщение' }).fill('Вопрос');
    await page.keyboard.press('Enter');
    const answer = await question;
    answer.write('content', 'Ответ: ');
    return answer;
  };
  const inLongChat: number[] = [];
  const afterLongText: number[] = [];
  const afterPicture: number[] = [];
  for (let round = 0; round < ANSWERS; round += 1) {
    await openingMs(page, '500 вопросов подряд');
    const inLong = await ask();
    const longChat = await wordsMs(inLong);
    inLong.end(false);

    await newChat(page);
    const answer = await ask();
    const first = await wordsMs(answer);
    answer.write('content', `\n\n${LONG_TEXT}`);
    const last = await wordsMs(answer);
    answer.end(false);

    await newChat(page);
    const pictured = await ask();
    const before = await wordsMs(pictured);
    pictured.write('content', `\n\n![Снимок](${largePicture()})\n\n`);
    pictured.write('content', 'Подпись: ');
    await page.getByText('Подпись').waitFor();
    const after = await wordsMs(pictured);
    pictured.end(false);
    // The window of a new chat is nearly empty. Beside five questions, which fill it, 500 cost 1.1 times as much.
    inLongChat.push(longChat / first);
    afterLongText.push(last / first);
    afterPicture.push(after / before);
  }

  await app.quit();
  await model.close();
  return [
    { name: 'opening 500 turns / 5 turns', ...medianAndSpread(opening) },
    { name: 'word after 500 turns / in a new chat', ...medianAndSpread(inLongChat) },
    { name: 'word after 200 KB / first word', ...medianAndSpread(afterLongText) },
    { name: 'word after a 20 MB picture / before it', ...medianAndSpread(afterPicture) },
  ];
}

/** A small one that takes as many bytes as a photo: decoders pass over what follows its end. */
function largePicture(): string {
  const [head, body = ''] = drawChart([1, 2, 3]).split(',');
  const bytes = Buffer.alloc(PICTURE_BYTES, 'photo');
  Buffer.from(body, 'base64').copy(bytes);
  return `${head},${bytes.toString('base64')}`;
}

async function newChat(page: Page): Promise<void> {
  await page.getByText('Новый чат').first().click();
  await page.getByText('Чем помочь?').waitFor();
  await pause(200);
}

/** From the click to the frame that shows the chat at its end. */
async function openingMs(page: Page, title: string): Promise<number> {
  await newChat(page);
  return page
    .getByText(title)
    .first()
    .evaluate(async (row) => {
      const started = performance.now();
      (row as HTMLElement).click();
      while (!document.querySelector('[data-feed] article')) await new Promise(requestAnimationFrame);
      // What this frame holds is painted before the next task.
      await new Promise((painted) => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = painted;
        port2.postMessage(null);
      });
      return performance.now() - started;
    });
}

/** How long the page has been at work so far, without what others did meanwhile. */
async function watchWork(page: Page): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN);
  };
}
