/*
 * Checks when the agent may write a file by itself, when it has to ask, and what it is refused
 * altogether. The tests share one signed-in program, and a message spells out the tool calls that
 * the agent is to make, so each test decides which files are written and in which order. What
 * counts in the end is the content on the disk, not only what the window shows. The last test
 * switches the mode of permissions and leaves it so.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { chatInEngine } from './chat-in-engine.ts';
import { isProcess, launchApp, type RunningApp } from './launch-app.ts';

let app: RunningApp;

beforeAll(async () => {
  app = await launchApp();
  await app.signIn();
  await app.field.waitFor();
});
afterAll(() => app.quit());

const dialog = () => app.page.getByRole('alertdialog', { name: 'Файл вне рабочей папки' });
const allow = () => dialog().getByRole('button', { name: 'Разрешить один раз' }).click();
/**
 * The mark of a chat that waits for permission has no click target of its own, so the search
 * climbs from it to the list entry around it.
 */
const waitingChat = () =>
  app.page
    .getByRole('navigation', { name: 'Чаты' })
    .getByRole('img', { name: /разреш/i })
    .locator('xpath=ancestor::li');
const inHome = (name: string) => join(app.home, name);
/**
 * A missing file gives null instead of an error, so the same call can prove that nothing was
 * written and can be polled until something is.
 */
const textOf = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8') : null);

/** Has the agent write these files, one after another. */
async function askToWrite(...files: (readonly [path: string, content: string])[]): Promise<void> {
  // One line per call, such as `вызови write {"filePath":"план.md","content":"раз"}`.
  const calls = files.map(([filePath, content]) => `вызови write ${JSON.stringify({ filePath, content })}`);
  await app.say(calls.join('\n'));
  // The stop button shows that the answer has begun. Without this wait, `answered` could find no
  // button yet and take the answer for finished.
  await app.stop.waitFor();
}
const answered = () => app.stop.waitFor({ state: 'detached' });

async function choose(mode: 'Авто' | 'Ручной'): Promise<void> {
  await app.page.getByRole('button', { name: /^Режим разрешений/ }).click();
  await app.page.getByRole('menuitemradio', { name: mode }).click();
}

test('the agent writes in the folder of its chat by itself, and asks for each file outside', async () => {
  const report = inHome('отчёт.md');
  await askToWrite(['план.md', 'раз'], [report, 'раз'], [report, 'два']);
  await dialog().getByText(report).waitFor();
  // The file in the chat's folder comes first in the message, so it is there by the time the
  // dialog asks about the second one.
  expect(textOf(join((await chatInEngine(app.page)).folder, 'план.md'))).toBe('раз');
  expect(textOf(report)).toBeNull();
  await allow();
  await expect.poll(() => textOf(report)).toBe('раз');
  await dialog().waitFor();
  // The second request is open and the file still holds the first text: the permission given
  // before covered one write, not the path.
  expect(textOf(report)).toBe('раз');
  await allow();
  await answered();
  expect(textOf(report)).toBe('два');
});

/** The application hears nothing of the engine until it has subscribed again. */
const breakEventStream = () => process.kill(app.processes().find(isProcess('engine'))!.pid, 'SIGUSR2');

test('a request that waits outlives a gap in the event stream, a new page and a look at another chat', async () => {
  const report = inHome('сводка.md');
  await askToWrite([report, 'раз']);
  await dialog().waitFor();
  breakEventStream();
  await expect.poll(() => app.log().match(/event stream broke/g)?.length).toBe(1);
  await app.page.reload();
  await dialog().waitFor();
  // After the reload the request must be shown once, not once more for each time it was learned
  // of.
  expect(await dialog().count()).toBe(1);
  await app.page.keyboard.press('Control+N');
  // Another chat doesn't show the dialog, so the way back to it leads through the mark in the
  // list.
  await dialog().waitFor({ state: 'detached' });
  await waitingChat().click();
  await allow();
  await answered();
  expect(textOf(report)).toBe('раз');
});

test('the agent goes on by itself however often the event stream breaks', async () => {
  const names = Array.from({ length: 6 }, (_, index) => `глава-${index}.md`);
  const { folder } = await chatInEngine(app.page);
  await askToWrite(...names.map((name) => [name, name] as const));
  // The stream is broken anew before each file is awaited, so the answer has to survive six breaks
  // in a row.
  for (const name of names) {
    breakEventStream();
    await expect.poll(() => textOf(join(folder, name)), { timeout: 10_000 }).toBe(name);
  }
  await answered();
});

test('what would change the assistant itself or run by itself is refused in both modes, with the reason', async () => {
  const forbidden = ['OpenCode.JSON', '.opencode/agent.md', inHome('.bashrc')];
  const reasons = () =>
    app.page
      .getByRole('article', { name: 'Ассистент' })
      .last()
      .getByText(/нельзя ни в каком режиме/);
  await askToWrite(...forbidden.slice(0, 2).map((path) => [path, '{}'] as const));
  await answered();
  expect(await reasons().count()).toBe(2);
  await choose('Авто');
  const report = inHome('итог.md');
  // The report lies outside the chat's folder too but is written without a question, so the three
  // refusals come from the paths and not from the mode.
  await askToWrite(...forbidden.map((path) => [path, '{}'] as const), [report, 'раз']);
  await answered();
  // `reasons` looks at the last answer alone, so the two refusals of the first round aren't
  // counted here.
  expect(await reasons().count()).toBe(3);
  expect(textOf(report)).toBe('раз');
  expect(textOf(inHome('.bashrc'))).toBeNull();
});
