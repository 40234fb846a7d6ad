import { afterAll, beforeAll, expect, test } from 'vitest';
import { chatInEngine } from './chat-in-engine.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

let server: OwnServer;
let app: RunningApp;

beforeAll(async () => {
  server = await startOwnServer();
  app = await server.launch();
  await app.signIn(server.accounts[0]);
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
});

const QUESTION = 'Длинно 30';
const send = () => app.say(QUESTION);

/** The chat, with what waits in its field. */
const standing = async () => {
  const written = await app.field.inputValue();
  const shown = await app.page.locator('[data-user-message] p').allTextContents();
  expect(shown).toEqual((await chatInEngine(app.page)).questions);
  return { shown, written };
};

test.each([
  ['before the question gets there', false, { shown: [QUESTION], written: QUESTION }],
  ['when it has the question', true, { shown: [QUESTION, QUESTION], written: '' }],
])(
  'the window is loaded anew and the engine ends %s: it stands once beside an equal one',
  async (_, arrives, expected) => {
    const { page } = app;
    await page.keyboard.press('Control+N');
    await page.getByRole('heading', { name: 'Чем помочь?' }).waitFor();
    await send();
    await page.getByText('Работал ').waitFor();

    if (arrives) {
      // The window is gone before it can hear what has become of the question.
      const mend = server.box.fail('GET /v1/skills', { delayMs: 1000 });
      await send();
      await page.reload();
      mend();
      await expect.poll(async () => (await chatInEngine(page)).questions).toHaveLength(2);
      app.kill('engine');
    } else {
      app.kill('engine');
      await send();
      await page.reload();
    }
    await expect.poll(standing).toEqual(expected);
  },
);
