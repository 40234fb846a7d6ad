/*
 * Checks what a stopped turn leaves behind: nothing if it is stopped before it is sent, and a
 * finished dashboard if the server had already begun one. Both tests share one app and one server,
 * whose log of requests tells them when the moment to press stop has come.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { chatInEngine } from './chat-in-engine.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

let server: OwnServer;
let app: RunningApp;

beforeAll(async () => {
  server = await startOwnServer({ examples: true });
  app = await server.launch();
  await app.signIn(server.accounts[0]);
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
});

const shown = () => app.page.locator('[data-user-message] p').allTextContents();
/** Stops what is on its way while the server keeps it waiting. */
const stopOnItsWay = async (begin: () => Promise<void>) => {
  const mend = server.box.fail('GET /v1/skills', 'silence');
  // The log also holds earlier requests. With 12 in it before, only the 13th and later can show
  // that this turn has asked.
  const asked = server.box.requests().length;
  await begin();
  await expect
    .poll(() =>
      server.box
        .requests()
        .slice(asked)
        .map(({ path }) => path),
    )
    .toContain('/v1/skills');
  await app.stop.click();
  await app.stop.waitFor({ state: 'detached' });
  // Answers return only after the stop button has gone; sooner, the turn might go on by itself.
  mend();
};

test('whatever is stopped before it is sent costs nothing', async () => {
  const { page } = app;
  const questions = ['Длинно 1', 'Длинно 2', 'Длинно 3'];
  for (const question of questions) {
    await app.say(question);
    await app.stop.waitFor({ state: 'detached' });
  }
  // The first of three answers: had the stopped attempt cut the chat off there, the later
  // questions would be missing.
  const again = page.getByRole('article', { name: 'Ассистент' }).first();
  await stopOnItsWay(() => again.getByRole('button', { name: 'Сгенерировать заново' }).click());
  await expect.poll(shown).toEqual(questions);

  await page.keyboard.press('Control+N');
  await page.getByRole('heading', { name: 'Чем помочь?' }).waitFor();
  await stopOnItsWay(() => app.say('Черновик'));
  await page.getByRole('heading', { name: 'Чем помочь?' }).waitFor();
  expect(await app.field.inputValue()).toBe('Черновик');
  // The chat that was made for it is gone.
  await expect.poll(async () => (await chatInEngine(page)).questions).toEqual(questions);
  // A click fails where its locator finds two elements, so this also needs a single writable chat
  // in the list.
  await page.locator('[data-session-id]:not([data-read-only])').click();
  await expect.poll(shown).toEqual(questions);
});

test('a dashboard that the server had begun to count stands in its chat, although the turn was stopped', async () => {
  const { page } = app;
  await page.keyboard.press('Control+N');
  // The delay leaves time to stop the turn and to see that the card is not there yet.
  const mend = server.box.fail('POST /v1/artifacts', { delayMs: 3000 });
  const asked = () => server.box.requests().filter(({ method, path }) => method === 'POST' && path === '/v1/artifacts');
  await app.say('Покажи дашборд по продажам');
  await expect.poll(() => asked().length).toBe(1);
  await app.stop.click();
  await app.stop.waitFor({ state: 'detached' });
  const card = page.getByRole('button', { name: 'Открыть дашборд «Продажи по месяцам»' });
  // `count` looks once and does not wait, unlike `waitFor` on the next line.
  expect(await card.count()).toBe(0);
  await card.waitFor();
  mend();

  // After a reload the card can't come from the old page's memory.
  await page.reload();
  await card.click();
  await page.getByRole('complementary', { name: 'Дашборд', exact: true }).getByText('версия 1 из 1').waitFor();
});
