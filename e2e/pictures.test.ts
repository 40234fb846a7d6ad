/*
 * Opens a picture from an answer, saves it through the system's file dialog and closes it again,
 * all by keyboard. The focus serves as the evidence in between: it leaves the save button when the
 * file dialog opens, and returns to the picture after Escape.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { launchApp } from './launch-app.ts';

const isFocused = (place: Locator) => place.evaluate((element) => element === document.activeElement);

test('a picture of an answer is looked at and saved by keyboard, byte for byte', async () => {
  const { page, home, signIn, quit } = await launchApp();
  onTestFinished(quit);
  await signIn();
  await page.getByRole('textbox', { name: 'Сообщение' }).fill('картинка');
  await page.keyboard.press('Enter');
  const picture = page.getByRole('button', { name: 'Открыть картинку Продажи по месяцам' });
  await picture.press('Enter');
  await page.getByRole('dialog', { name: 'Продажи по месяцам · 1 из 1' }).waitFor();
  const save = page.getByRole('button', { name: 'Скачать' });
  await save.press('Enter');
  // The dialog that asks for the file's name lets nobody look into it.
  await expect.poll(() => isFocused(save)).toBe(false);
  await page.keyboard.press('Enter');
  await page.getByText('Сохранено').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => isFocused(picture)).toBe(true);
  const url = await picture.locator('img').getAttribute('src');
  // The picture's address is a data URL, so what follows its comma is the Base64 of its bytes and
  // can be compared with that of the file.
  expect(readFileSync(join(home, 'Downloads', 'Продажи по месяцам.png')).toString('base64')).toBe(url?.split(',')[1]);
});
