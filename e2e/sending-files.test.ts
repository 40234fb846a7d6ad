/*
 * Has the agent upload a local file and checks what the tool reports and what the server's library
 * holds after a refusal, a change on the disk, a failed attachment and a retry. One table in the
 * home folder serves all these steps, and their order matters, since each expectation about the
 * library and the given consent builds on the steps before.
 */
import { appendFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { chatInEngine } from './chat-in-engine.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

let server: OwnServer;
let app: RunningApp;
let table: string;

beforeAll(async () => {
  server = await startOwnServer({ settings: { wordMs: 5 } });
  app = await server.launch();
  await app.signIn(server.accounts[0]);
  await app.field.waitFor();
  const { home, page } = app;
  table = join(home, 'смета.csv');
  writeFileSync(table, 'статья;сумма\nстол;100,5\n');
  // Puts the home folder among the recent ones, so that it can be picked from the menu by its name
  // below.
  await page.evaluate((folder) => localStorage.setItem('orvanta.recent-folders', JSON.stringify([folder])), home);
  await page.getByRole('button', { name: 'Рабочая папка не выбрана' }).click();
  await page.getByRole('menuitem', { name: 'Выбрать папку…' }).click();
  await page.getByRole('menuitem', { name: basename(home) }).click();
});
afterAll(async () => {
  await app.quit();
  await server.dispose();
});

/** Has the agent send the table, and gives what it has heard once the person has answered. */
async function send(answer: 'Нет' | 'Загрузить один раз' | null, meanwhile = () => {}): Promise<unknown> {
  await app.say(`вызови files_upload_local ${JSON.stringify({ path: 'смета.csv' })}`);
  // The button must be seen first; otherwise the later wait for its absence could pass before the
  // answer has begun.
  await app.stop.waitFor();
  // With null no question is awaited: the call is expected to go through on a consent given
  // earlier.
  if (answer !== null) {
    const question = app.page.getByRole('alertdialog', { name: 'Загрузить файл на сервер' });
    await question.getByText('«смета.csv»').waitFor();
    // Runs while the question is open, so that the file can change between asking and answering.
    meanwhile();
    await question.getByRole('button', { name: answer }).click();
  }
  await app.stop.waitFor({ state: 'detached' });
  const [call] = (await chatInEngine(app.page)).calls;
  return call?.state;
}

const library = async () => {
  const { files } = await server.askAs(server.accounts[0], 'GET /v1/files');
  return files.map(({ name }: { readonly name: string }) => name);
};

test('a file leaves the computer only as the person was told of it, and only with their yes', async () => {
  expect(await send('Нет')).toMatchObject({
    error: expect.stringContaining('The person declined to upload «смета.csv» to the server. The file did not leave'),
  });
  expect(await send('Загрузить один раз', () => appendFileSync(table, 'стул;50\n'))).toMatchObject({
    error: expect.stringContaining('The file changed on the disk after the person was asked'),
  });
  // Neither the refusal nor the yes to a file that has since changed left anything in the library.
  expect(await library()).toEqual([]);
  // Breaks one request, the one that ties the file to the chat.
  server.box.fail('POST /v1/files/{fileId}/threads/{threadId}', 'break', 1);
  expect(await send('Загрузить один раз')).toMatchObject({ error: expect.stringContaining('could not attach it') });
  // The yes still holds: only the chat lacks the file.
  expect(await send(null)).toMatchObject({ output: expect.stringContaining('Its contents:') });
  // A single entry, although two calls were needed to bring the file into the chat.
  expect(await library()).toEqual(['смета.csv']);
});
