import { afterAll, beforeAll, expect, test } from 'vitest';
import { launchApp, type RunningApp } from './app.ts';

let app: RunningApp;

beforeAll(async () => {
  app = await launchApp({ env: { STAND_CHATS: '500' } });
});

afterAll(() => app.quit());

const feed = () => app.page.getByRole('log');
const toEnd = () => feed().evaluate((list) => list.scrollHeight - list.clientHeight - list.scrollTop);

test('a chat of 500 questions opens at its end, and the line one reads stays while an answer streams', async () => {
  const { page } = app;
  await page.getByLabel('Почта').fill(app.email);
  await page.getByLabel('Пароль').fill(app.password);
  await page.keyboard.press('Enter');
  await page.getByText('500 вопросов подряд').first().click();
  await page.getByText(/^500\. /).waitFor();
  expect(await toEnd()).toBeLessThan(2);
  expect(await page.getByRole('article').count()).toBe(1000);

  await page.getByRole('textbox', { name: 'Сообщение' }).fill('Длинно 5000');
  await page.keyboard.press('Enter');
  const answer = page.getByRole('article', { name: 'Ассистент' }).last();
  await expect.poll(async () => (await answer.textContent())?.length).toBeGreaterThan(300);
  expect(await toEnd()).toBeLessThan(2);

  await feed().hover();
  await page.mouse.wheel(0, -300);
  await expect.poll(toEnd).toBeGreaterThan(200);
  const written = (await answer.textContent())?.length ?? 0;
  // The wheel's own movement ends first.
  await expect.poll(() => answer.evaluate(watchFirstLine, 1500), { timeout: 30_000 }).toHaveLength(1);
  expect((await answer.textContent())?.length).toBeGreaterThan(written);

  await feed().press('End');
  await expect.poll(toEnd).toBeLessThan(2);
});

/** Runs in the page: where an answer's first line was painted in that time. */
async function watchFirstLine(answer: Element, forMs: number): Promise<number[]> {
  const places = new Set<number>();
  for (const until = performance.now() + forMs; performance.now() < until; ) {
    await new Promise(requestAnimationFrame);
    places.add(answer.querySelector('p')?.getBoundingClientRect().top ?? Number.NaN);
  }
  return [...places];
}
