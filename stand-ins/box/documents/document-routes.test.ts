/*
 * Runs the document routes end to end: each test opens its own box, signs in a member and compares
 * the replies with exact texts, refusal codes or parts of the Markdown. Most tests upload a file
 * first and then ask for its conversion by id; some send the bytes straight to the route for
 * documents that are not stored. The long document goes through both, because only the stored one
 * is shortened.
 */
import { expect, test } from 'vitest';
import { smallPdf } from '../../site/small-pdf.ts';
import { uploaded } from '../files/test-upload.ts';
import { openTestBox } from '../open-test-box.ts';
import { docx } from './test-docx.ts';

test('texts come back as they are, tables by what they hold, and the rest is refused with its code', async () => {
  const ask = await (await openTestBox()).signIn('member');
  const convert = async (name: string, content: string | Uint8Array) => {
    const fileId = await uploaded(ask, name, content);
    const { body } = await ask(`POST /v1/files/${fileId}/convert`);
    // With nothing to wait for, the preparation route answers at once. Both routes must agree: a
    // refused conversion is a failed preparation with the same code, and any other one is ready
    // without a reason.
    const { state, reason } = (await ask(`GET /v1/files/${fileId}/preparation?waitMs=0&opening=1`)).body;
    expect([state, reason]).toEqual(body.error ? ['failed', body.error] : ['ready', undefined]);
    return body.error ?? body.markdown;
  };
  expect(await convert('Повестка.TXT', 'Сроки\n')).toBe('Сроки\n');
  expect(await convert('Отчёт.docx', docx(['Итог &amp; план', 'Срок']))).toBe('Итог & план\n\nСрок');
  expect(await convert('Отчёт.docx', 'PK')).toBe('convert_failed');
  expect(await convert('Билет.pdf', smallPdf([['A7'], ['14:20']]))).toBe('A7\n\n14:20');
  expect(await convert('Снимок.pdf', smallPdf([[]]))).toBe('no_text_layer');
  expect(await convert('Билет.pdf', 'PK')).toBe('convert_failed');
  expect(await convert('Отчёт.pages', 'PK')).toBe('unsupported_type');
  expect(await convert('Пусто.md', ' \n')).toBe('empty_file');
  expect(await convert('Картинка.txt', Buffer.from([0x89, 0]))).toBe('convert_failed');

  // Three lines follow the names, but only two count as rows: the one that begins with Итого is
  // set apart and shown in a table of its own, so that nobody adds it up with the rest.
  const totals = await convert('Смета.csv', 'Статья;Сумма\nАренда;5\nСвет;2\nИтого;7\n');
  expect(totals).toContain('Rows: 2\n');
  expect(totals).toContain('not among its rows:\n\n| Статья | Сумма |\n| --- | --- |\n| Итого | 7 |');

  // Eleven rows are one more than the preview shows, so it ends with the row numbered 9. The bar
  // inside the cells has to come back escaped, or it would split a Markdown cell, and the byte
  // order mark must not stick to the first column's name.
  const rows = Array.from({ length: 11 }, (_, place) => `Пермь|Омск;${place}\n`).join('');
  expect(await convert('Продажи.csv', `\ufeffПуть;Рейсы\n${rows}`)).toBe(
    `# Datasets

## Продажи.csv

Columns: Путь, Рейсы
Rows: 11

The first 10 rows:

| Путь | Рейсы |
| --- | --- |
${Array.from({ length: 10 }, (_, place) => `| Пермь\\|Омск | ${place} |`).join('\n')}`,
  );
});

test('a long document comes as its contents and its beginning, with how to read on', async () => {
  const ask = await (await openTestBox()).signIn('member');
  // Each chapter has 400 words of six characters with their space, so the whole is about 96,000
  // characters: enough to pass the limit above which a stored document is replaced by its contents
  // and beginning.
  const text = Array.from({ length: 40 }, (_, place) => `# Глава ${place + 1}\n\n${'слово '.repeat(400)}`).join('\n\n');
  const fileId = await uploaded(ask, 'Книга.md', text);
  const { markdown, truncated, tokensEstimate } = (await ask(`POST /v1/files/${fileId}/convert`)).body;
  // The estimate is that of the shortened answer and not of the whole book.
  expect({ truncated, isShort: tokensEstimate < 12_000 }).toEqual({ truncated: false, isShort: true });
  for (const part of [fileId, 's40 Глава 40', '# Глава 1 [s1]', 'Read on with address'])
    expect(markdown).toContain(part);
  // The browser reads PDFs this way, and has no file to read on in.
  const whole = await ask('POST /v1/documents/convert', Buffer.from(text), { 'x-document-extension': '.md' });
  expect(whole.body.markdown).toContain('# Глава 40');
});

test('a table that is not stored is converted too, also in the encoding of older spreadsheets', async () => {
  const ask = await (await openTestBox()).signIn('member');
  // One byte per letter, a line break and one cell. This is not valid UTF-8, so the expected
  // column name only appears if the reader falls back to the older encoding.
  const inWindowsEncoding = Buffer.from([0xc3, 0xee, 0xf0, 0xee, 0xe4, 0x0a, 0x4f]);
  const convert = (extension: string) =>
    ask('POST /v1/documents/convert', inWindowsEncoding, { 'x-document-extension': extension });
  expect((await convert('.csv')).body.markdown).toContain('Columns: Город');
  expect(await convert('.exe')).toEqual({ status: 415, body: { error: 'unsupported_type' } });
});

test('a file can take a while to be prepared', async () => {
  // The test keeps this object because it changes the delay in it later: setting it to 0 makes the
  // same uploaded file count as prepared from the next request on.
  const settings = { preparationMs: 60_000 };
  const ask = await (await openTestBox({ settings })).signIn('member');
  const fileId = await uploaded(ask, 'План.txt', 'Срок');
  const preparation = async () => (await ask(`GET /v1/files/${fileId}/preparation?waitMs=1`)).body.state;
  const convert = () => ask(`POST /v1/files/${fileId}/convert`);
  expect(await preparation()).toBe('preparing');
  expect(await convert()).toEqual({ status: 504, body: { error: 'timeout', preparing: true } });
  settings.preparationMs = 0;
  expect(await preparation()).toBe('ready');
  expect((await convert()).body.markdown).toBe('Срок');
});
