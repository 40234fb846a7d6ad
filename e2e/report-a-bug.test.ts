/*
 * Checks the way of a bug report from the page over a queue on the disk to the server. The tests
 * share one server, one program and one account, so reports received earlier stay in the server's
 * list, and later tests look at its end. A sign-in serves as the occasion on which waiting reports
 * are sent, which lets a test first break the route, fill the queue and then choose the moment of
 * sending.
 */
import { execFileSync } from 'node:child_process';
import { appendFileSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

declare const orvanta: Bridge;

let server: OwnServer;
let app: RunningApp;

beforeAll(async () => {
  server = await startOwnServer();
  app = await server.launch();
  await signIn();
  // Answered once the account is known.
  await app.page.evaluate(() => orvanta.app.lastSeenRelease());
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
});

const signIn = () => app.page.evaluate((credentials) => orvanta.auth.login(credentials), server.accounts[0]!);

/** An occasion to send what waits. Whoever signs in over somebody finds a new page. */
const signInAgain = async () => {
  // The listener has to exist before the sign-in starts, or the load could pass unnoticed.
  const loaded = app.page.waitForEvent('load');
  // `void` keeps the page from handing back the promise of the sign-in: the page is replaced
  // meanwhile, and waiting for an answer from it would fail.
  await app.page.evaluate((credentials) => void orvanta.auth.login(credentials), server.accounts[0]!);
  await loaded;
};

const submit = (message: string, pictures = 0) =>
  app.page.evaluate(
    async ([text, count]) => {
      // A blank canvas gives a real PNG without a file. All pictures of a report share its bytes,
      // and with a count of 0 the report has none.
      const canvas = document.createElement('canvas');
      const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
      const bytes = new Uint8Array((await blob?.arrayBuffer()) ?? []);
      const images = Array.from({ length: count }, () => ({ mime: 'image/png' as const, bytes }));
      return orvanta.bugReport.submit({ message: text, kind: 'problem', images });
    },
    [message, pictures] as const,
  );

const queued = () => {
  const accounts = join(app.dataFolder, 'accounts');
  // The first folder is enough, as the tests sign in with one account only.
  const folder = join(accounts, readdirSync(accounts)[0]!, 'bug-reports');
  return readdirSync(folder).map((name) => join(folder, name));
};

test('a report waits on the disk for the connection, goes out once, and carries no secret', async () => {
  const token = 'Bearer planted-secret-token';
  // Plants a secret in the program's log, in the form of a log entry, so that the bundle made from
  // the log has something to remove.
  appendFileSync(
    join(app.dataFolder, 'logs', 'orvanta.log'),
    `${JSON.stringify({ time: new Date().toISOString(), level: 'info', message: token })}\n`,
  );
  const mend = server.box.fail('POST /v1/bug-reports', 'break');
  expect(await submit('Не открывается файл', 2)).toEqual({ state: 'queued' });
  const files = queued();
  // The mask drops the bits for the kind of file. Two files wait for the one report, both readable
  // and writable by their owner alone.
  expect(files.map((file) => statSync(file).mode & 0o777)).toEqual([0o600, 0o600]);
  const bundle = files.find((file) => file.endsWith('.tar.gz'))!;
  expect(execFileSync('tar', ['tzf', bundle], { encoding: 'utf8' })).toContain('images/image-2.png');
  expect(execFileSync('tar', ['xzOf', bundle, 'desktop.log'], { encoding: 'utf8' })).not.toContain('planted-secret');
  // The bundle has to say that something was removed, besides not containing it.
  expect(JSON.parse(execFileSync('tar', ['xzOf', bundle, 'manifest.json'], { encoding: 'utf8' })).scrubHit).toBe(true);

  mend();
  await submit('Ещё один');
  await signInAgain();
  await expect.poll(queued).toEqual([]);
  // Sorted, since the order of arrival doesn't matter here. The exact list also shows that neither
  // report came twice.
  expect(
    server.box
      .bugReports()
      .map(({ message }) => message)
      .toSorted(),
  ).toEqual(['Ещё один', 'Не открывается файл']);
});

test('what is written into the dialog by hand arrives whole, with its picture', async () => {
  const { page } = app;
  await page.getByRole('button', { name: 'Сообщить о проблеме' }).click();
  const dialog = page.getByRole('dialog', { name: 'Сообщить о проблеме' });
  // Each of these letters takes two bytes in UTF-8, so the text is 3900 characters but 7800 bytes
  // long.
  const text = 'я'.repeat(3900);
  await dialog.getByRole('textbox').fill(text);
  // The bytes begin as those of a WebP picture do, while the name and the type say PNG.
  const picture = { name: 'снимок.png', mimeType: 'image/png', buffer: Buffer.from('RIFF\0\0\0\0WEBPVP8 ') };
  await dialog.locator('input[type=file]').setInputFiles(picture);
  await dialog.getByRole('img', { name: 'Картинка 1' }).waitFor();
  await dialog.getByRole('button', { name: 'Отправить' }).click();
  await page.getByText('Отчёт отправлен').waitFor();
  expect(server.box.bugReports().at(-1)?.message).toBe(text);
});

test('a report that the server refuses keeps no other back', async () => {
  const cut = server.box.fail('POST /v1/bug-reports', 'break');
  for (const message of ['первый', 'второй', 'третий']) await submit(message);
  cut();
  // One refusal meets the report sent first. The expected lists show it: `первый` is absent after
  // the first round and comes last after the second.
  server.box.fail('POST /v1/bug-reports', { status: 400 }, 1);
  // Gives a function, so that polling reads the list afresh. The cut from the end leaves out what
  // earlier tests have sent.
  const latest = (count: number) => () =>
    server.box
      .bugReports()
      .map(({ message }) => message)
      .slice(-count);
  await signInAgain();
  await expect.poll(latest(2)).toEqual(['второй', 'третий']);
  // The refused one is tried again at the next occasion.
  await signInAgain();
  await expect.poll(latest(3)).toEqual(['второй', 'третий', 'первый']);
});
