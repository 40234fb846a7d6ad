/*
 * Drops skill folders from the disk onto the settings of a running app and follows each skill to
 * its place in the list or to its refusal. Both tests share one server, one app and one signed-in
 * account, so skills added by the first are still there in the second. Folders are written under
 * the app's home and handed over by path.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { dropPaths } from './drop-file.ts';
import { startOwnServer } from './own-server.ts';

const server = await startOwnServer();
const app = await server.launch();
const { page } = app;

beforeAll(async () => {
  await app.signIn(server.accounts[0]);
  await page.getByRole('textbox', { name: 'Сообщение' }).waitFor();
});
afterEach(() => page.keyboard.press('Escape'));
afterAll(async () => {
  await app.quit();
  await server.dispose();
});

/**
 * The `..` after the file's name resolves to its folder, which is made first because
 * `writeFileSync` makes none.
 */
const write = (path: string, content: string) => {
  mkdirSync(join(app.home, path, '..'), { recursive: true });
  writeFileSync(join(app.home, path), content);
};
/**
 * An empty description drops its whole line from the header, which is how a test gets a skill that
 * will be refused.
 */
const writeSkill = (folder: string, description: string) =>
  write(`${folder}/SKILL.md`, `---\nname: ${folder}\n${description && `description: ${description}\n`}---\nТекст\n`);
const dropFolders = (...folders: string[]) =>
  dropPaths(
    app,
    page.getByText('Перетащите сюда файлы навыка'),
    folders.map((folder) => join(app.home, folder)),
  );
const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
const openSkills = async () => {
  await page.keyboard.press('Control+,');
  await press('Навыки');
};

test('a skill that was refused is mended on the disk and sent again', async () => {
  await openSkills();
  await press('Добавить навык');
  writeSkill('letters', 'Пишет письма');
  // More than the browser lists at a time.
  for (let number = 0; number < 101; number += 1) write(`letters/.drafts/${number}.md`, '');
  write('letters/z.md', 'Последний');
  write('letters/data.zip', 'PK');
  writeSkill('minutes', '');
  await dropFolders('letters', 'minutes');
  await press('Добавить 2 навыка');
  await page.getByText('letters — Добавлен').waitFor();
  await page.getByText('minutes — В шапке навыка нет описания').waitFor();

  // Only the file on the disk changes and nothing is dropped again, so the retry succeeds only if
  // the file is read anew.
  writeSkill('minutes', 'Пишет протоколы');
  await press('Повторить неудавшиеся');
  await page.getByText('minutes — Добавлен').waitFor();
  await press('Готово');
  for (const name of ['letters', 'minutes']) await page.getByRole('button', { name, exact: true }).waitFor();
  await press('letters');
  await page.getByRole('tab').last().click();
  for (const file of ['data.zip', 'z.md']) await press(file);
});

test('skills arrive although the settings are closed, and who was refused is named', async () => {
  await openSkills();
  await press('Добавить навык');
  const names = Array.from({ length: 10 }, (_, number) => `skill-${number}`);
  for (const name of names) writeSkill(name, name === 'skill-6' ? '' : 'Есть');
  // The delay keeps the sending under way long enough to see its progress and to close the
  // settings in the middle of it.
  server.box.fail('POST /v1/admin/skills', { delayMs: 100 });
  await dropFolders(...names);
  await press('Добавить 10 навыков');
  await page.getByText(/^Добавляем \d+ из 10…$/).waitFor();
  await page.keyboard.press('Escape');
  // The settings are closed by now, so the refusal has to show outside them.
  await page.getByRole('alert').filter({ hasText: 'Не добавлено: skill-6' }).waitFor();
  await openSkills();
  // Ten were sent and skill-6 has no description, which leaves nine. The pattern passes over the
  // skills of the first test.
  await expect.poll(() => page.getByRole('button', { name: /^skill-\d$/ }).count()).toBe(9);
});
