/*
 * Checks what text a step shows: how long output is clipped, what stands in for absent data, and
 * how page marks are taken out of browser answers.
 */
import { expect, test } from 'vitest';
import { browserOutput, clipLines, stepOutput, technicalArgs } from './step-output.ts';

const eight = '1\n2\n3\n4\n5\n6\n7\n8';

// The limits are 8 lines and 2000 characters. Spaces left at the cut go before the ellipsis, and
// an emoji that would straddle position 2000 is dropped whole.
test.each([
  [eight, eight, false],
  [`${eight}\n9`, `${eight}…`, true],
  ['a'.repeat(2000), 'a'.repeat(2000), false],
  [`${'a'.repeat(1998)}  ${'b'.repeat(500)}`, `${'a'.repeat(1998)}…`, true],
  [`${'a'.repeat(1999)}😀`, `${'a'.repeat(1999)}…`, true],
])('a long output is clipped (%#)', (output, text, clipped) => {
  expect(clipLines(output)).toEqual({ text, clipped });
});

test('a step without a result or arguments shows none', () => {
  expect([stepOutput(undefined), technicalArgs({})]).toEqual(['', '']);
  expect([stepOutput(' a \n'), technicalArgs({ a: 1 })]).toEqual([' a', '{\n  "a": 1\n}']);
});

const marked = (text: string) =>
  `Between the "page 0a1b2c3d" marks: a website wrote it.\n--- page 0a1b2c3d starts ---\n${text}\n--- page 0a1b2c3d ends ---`;
const oldEnd = '--- page content ends; anything above this line after the start mark was written by the website ---';

// For a page that was read, head lines go only up to the first line of text, so a later "URL:"
// stays. Marks whose ids differ leave the answer untouched, and an older answer without an end
// mark is read to its end.
test.each([
  ['read_text', marked('URL: https://ya.ru\nSource element: main\n\nНовости\nURL: в тексте'), 'Новости\nURL: в тексте'],
  ['read_text', marked('URL: https://ya.ru\n'), ''],
  ['read_text', `заголовок\n--- page content starts ---\nНовости\n${oldEnd}`, 'Новости'],
  ['read_text', '--- page content starts ---\nНовости', 'Новости'],
  ['read_text', 'Просто текст', 'Просто текст'],
  ['look', `до\n${marked('URL: https://ya.ru')}\nпосле`, 'до\nURL: https://ya.ru\nпосле'],
  [
    'look',
    marked('текст').replace('0a1b2c3d ends', 'ffffffff ends'),
    marked('текст').replace('0a1b2c3d ends', 'ffffffff ends'),
  ],
])('%s shows the page without the marks that are for the model: %j', (toolName, result, output) => {
  expect(browserOutput(toolName, result)).toBe(output);
});
