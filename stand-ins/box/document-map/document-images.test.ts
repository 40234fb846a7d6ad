/*
 * Uploads small documents to a test box and asks for their outline, parts, tables, summary and
 * matches over HTTP, as a signed-in member. Each test opens its own box through openTestBox and
 * wraps ask in an asker for one file or one chat. Some tests send the addresses or offsets of one
 * answer back in the next question, and so check that answers lead on as well as what they say.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { docxOf, wordParagraph } from '../documents/test-docx.ts';
import { uploaded } from '../files/test-upload.ts';
import { type Ask, openTestBox } from '../open-test-box.ts';

type Questions = Readonly<Record<string, string | number | boolean>>;

const signIn = async () => (await openTestBox()).signIn('member');

/**
 * Gives the text of an answer, else the message of a refusal, else the whole body, so that a state
 * such as preparing can be compared as an object.
 */
const asker =
  (ask: Ask, fileId: string) =>
  async (tool: string, query: Questions = {}) => {
    const { body } = await ask(`GET /v1/files/${fileId}/${tool}?${new URLSearchParams(asTexts(query))}`);
    return body.text ?? body.message ?? body;
  };
const asTexts = (query: Questions) =>
  Object.fromEntries(Object.entries(query).map(([name, value]) => [name, String(value)]));

/**
 * Word counts outline levels from 0, so a heading of level 1 is written as 0.
 */
const heading = (words: string, level: number) => wordParagraph(words, `<w:outlineLvl w:val="${level - 1}"/>`);
const row = (...cells: string[]) =>
  `<w:tr>${cells.map((cell) => `<w:tc>${wordParagraph(cell)}</w:tc>`).join('')}</w:tr>`;

test('a Word document is found through by its addresses', async () => {
  const ask = await signIn();
  // The paragraph before the first heading gets a section of its own, s1, so the two headings of
  // level 1 become s2 and s3.
  const contract = docxOf(
    [
      wordParagraph('Утверждено'),
      heading('Договор', 1),
      heading('Предмет', 2),
      wordParagraph('Товар передают по договорам поставки.'),
      heading('Цена', 2),
      `<w:tbl>${row('Товар', 'Цена')}${row('Стул', '100,5')}${row('Стол', '200')}</w:tbl>`,
      heading('Реквизиты', 1),
    ].join(''),
  );
  const about = asker(ask, await uploaded(ask, 'Договор.docx', contract));

  const outline = await about('outline');
  for (const line of ['s1 (no heading) Утверждено', 's2 Договор', '  s2.1 Предмет', '  s2.2 Цена', 's3 Реквизиты']) {
    expect(outline).toContain(`\n${line} (`);
  }
  expect(await about('outline', { under: 's2' })).toContain('Shown: 3 of 3 sections.');
  // One match takes both words, though договорам stands there in another form than in the query.
  expect(await about('find', { query: 'договор поставки' })).toBe(
    's2.1/p1: Товар передают по **договорам** **поставки**.\n\n[Matches: 1, shown: 1 to 1.]',
  );
  expect(await about('read', { address: 's2.1/p1' })).toMatch(
    /^Товар передают по договорам поставки\.\n\n\[This is all/,
  );
  expect(await about('tables')).toContain('[s2.2/t1] (no caption)\nRows: 2, columns: 2\n| Товар | Цена |');
  // The header comes with the rows asked for, but r2 counts without it: Стол is in the second row
  // below the header.
  expect(await about('read', { address: 's2.2/t1:r2' })).toMatch(
    /^\[s2.2\/t1\]\n\| Товар \| Цена \|\n.*\n\| Стол \| 200 \|\n\n/,
  );
  expect(await about('find', { query: '100,5' })).toContain('s2.2/t1:r1: Стул | **100,5**');
  expect(await about('summary')).toMatch(
    /^Built from a part of the text.*\n- s1 Утверждено\n.*\n- s2.1 Предмет: Товар/s,
  );
});

test('where nothing is a heading, bold lines are', async () => {
  const ask = await signIn();
  const bold = (words: string) => `<w:p><w:r><w:rPr><w:b/></w:rPr><w:t>${words}</w:t></w:r></w:p>`;
  const letter = docxOf(
    [bold('1. ПРЕДМЕТ'), wordParagraph('Аренда.'), bold('2. ЦЕНА'), wordParagraph('Сто.')].join(''),
  );
  const outline = await asker(ask, await uploaded(ask, 'Аренда.docx', letter))('outline');
  expect(outline).toMatch(/^s1 1\. ПРЕДМЕТ \(.*\n^s2 2\. ЦЕНА \(/m);
});

test('reading on by the addresses that the answers give shows everything once', async () => {
  const ask = await signIn();
  const words = (count: number, name: string) => Array.from({ length: count }, (_, place) => `${name}${place}`);
  // The other cells are a single word or number, so this one alone makes the last row much longer
  // than the rest.
  const longCell = words(100, 'клетка');
  // Joined this way the table has 60 rows: the first 59 end in 1, the last in the long cell. The
  // first section holds s1/p1 and s1/t2, the second is s1.1.
  const content = [
    '# Начало',
    words(200, 'слово').join(' '),
    `Имя | Значение\n--- | ---\n${words(60, 'строка').join(' | 1\n')} | ${longCell.join(' ')}`,
    '## Конец',
    ...words(20, 'абзац'),
  ].join('\n\n');
  const about = asker(ask, await uploaded(ask, 'Записка.md', content));

  for (const start of ['s1', 's1/t2', 's1/t2:r5-60', 's1/p1..s1.1/p3']) {
    const whole = wordsShown(await about('read', { address: start, budget: 30_000 }));
    const read: string[] = [];
    // Follows the address in each answer until one names none.
    for (let address: string | undefined = start; address; ) {
      const part: string = await about('read', { address, budget: 150 });
      expect(part.length).toBeLessThan(1000);
      read.push(...wordsShown(part));
      address = /Read on with address "(.*)"/.exec(part)?.[1];
    }
    expect(whole.length).toBeGreaterThan(100);
    // Equal lists mean that no word was lost, repeated or moved where one answer stopped and the
    // next began.
    expect(read).toEqual(whole);
  }
});

const wordsShown = (text: string) => text.match(/(слово|строка|клетка|абзац)\d+/g) ?? [];

test('an address that leads nowhere is refused with what would help', async () => {
  const ask = await signIn();
  // Blocks are numbered through whatever their kind, so after the paragraph s1/p1 the table is
  // s1/t2.
  const fileId = await uploaded(ask, 'Счёт.md', 'Счёт\n\nИмя | Цена\n--- | ---\nСтул | 1\nСтол | 2');
  for (const [address, message] of Object.entries({
    s9: 'no section "s9"',
    's1/p9': 'Those of s1 go from s1/p1 to s1/t2.',
    's1/t2:r3-2': 'numbered from 1 to 2',
    's1/p1:r1': 'is no table',
    's1/t2..s1/p1': 'turn the range round',
    'раздел 1': 'is not an address',
  })) {
    const refusal = await ask(`GET /v1/files/${fileId}/read?address=${encodeURIComponent(address)}`);
    expect(refusal).toEqual({ status: 422, body: { error: 'bad_address', message: expect.stringContaining(message) } });
  }
  // Only a section can be outlined: a block's address is refused even though the block exists.
  expect((await ask(`GET /v1/files/${fileId}/outline?under=s1/p1`)).status).toBe(422);
});

test('words are found in all their forms, phrases in quotes as they are written', async () => {
  const ask = await signIn();
  // The bold letters inside оплаты must not split the word for the search.
  const text = 'Сроки поставок\n\nВыставлен счёт\n\nСрок опл**аты** истёк\n\nПо накладной № 12-К/3\n\nTwo agreements';
  const about = asker(ask, await uploaded(ask, 'Письмо.md', text));
  // Null stands for no match. A word in quotes has to be written the same, so "счета" misses счёт,
  // while words without quotes must share a paragraph: поставка and счёт stand in two.
  for (const [query, found] of Object.entries({
    поставка: 'Сроки **поставок**',
    счет: 'Выставлен **счёт**',
    оплата: 'Срок **оплаты** истёк',
    '«срок  ОПЛАТЫ»': '**Срок оплаты** истёк',
    '"счета"': null,
    'поставки в сроки': '**Сроки** **поставок**',
    'поставка счёт': null,
    '12-К/3': 'По накладной № **12-К/3**',
    '2-К/3': null,
    agreement: 'Two **agreements**',
    '(': null,
    ь: null,
  })) {
    expect(await about('find', { query })).toContain(found ? `: ${found}\n\n[Matches: 1,` : '[Matches: 0.');
  }
  expect(await about('find', { query: 'поставка', exact: true })).toContain('[Matches: 0.');
});

test('a search goes through all documents of a chat, page by page, until one of them changes', async () => {
  const ask = await signIn();
  // The text file has 30 times 20 lines with the word, 600 in all, and the sheet adds Акты: 601
  // matches.
  const files = {
    'Акт.txt': Array.from({ length: 30 }, (_, place) => `Акт номер ${place}\n`.repeat(20)).join(''),
    'Опись.csv': 'Документ;Дата\nАкты сверки;1 мая',
    'Снимок.png': 'PNG',
  };
  const ids: string[] = [];
  for (const [name, content] of Object.entries(files)) ids.push(await uploaded(ask, name, content));
  // The server doesn't know this chat yet.
  for (const fileId of ids) await ask(`POST /v1/files/${fileId}/threads/ses_new`);
  const find = asker(ask, 'threads/ses_new');

  let found = 0;
  let next: Questions = {};
  let answer = '';
  while (next) {
    answer = await find('find', { query: 'акт', budget: 1000, ...next });
    found += answer.match(/\*\*Акты?\*\*/g)?.length ?? 0;
    const [, offset, snapshot] = /offset (\d+) and snapshot "(\w+)"/.exec(answer) ?? [];
    // The last page names no offset, so next keeps the snapshot of the page before, which the
    // search after the removal sends again.
    if (!offset || !snapshot) break;
    next = { offset, snapshot };
  }
  expect(found).toBe(601);
  expect(answer).toContain('[Matches: 601, ');
  expect(answer).toContain('«Снимок.png»');
  expect(await find('find', { query: 'сверка' })).toContain(
    `«Опись.csv» (${ids[1]})\ns1/t1:r1: Акты **сверки** | 1 мая`,
  );
  // Taking a file out of the chat changes the snapshot, so the one kept in next is no longer
  // accepted.
  await ask(`DELETE /v1/files/${ids[0]}/threads/ses_new`);
  expect(await find('find', { query: 'акт', ...next })).toContain('Search again from offset 0');
});

test('a document that is being prepared, is damaged or is no text says so', async () => {
  const settings = { preparationMs: 60_000 };
  const ask = await (await openTestBox({ settings })).signIn('member');
  const fileId = await uploaded(ask, 'План.txt', 'Сроки работ сдвинуты на май.');
  const [plan, broken, picture] = [
    asker(ask, fileId),
    asker(ask, await uploaded(ask, 'План.docx', 'PK')),
    asker(ask, await uploaded(ask, 'План.png', 'PNG')),
  ];
  await ask(`POST /v1/files/${fileId}/threads/ses_1`);
  expect(await plan('outline')).toEqual({ state: 'preparing' });
  expect(await asker(ask, 'threads/ses_1')('find', { query: 'срок' })).toEqual({ state: 'preparing' });
  // The box reads this same object at each question, so the change takes effect without a new box.
  settings.preparationMs = 0;
  expect(await plan('read')).toContain('Сроки работ');
  expect(await broken('read')).toEqual({ state: 'failed', reason: 'convert_failed' });
  expect(await picture('summary')).toEqual({ state: 'unsupported' });
});

test('no answer ends within an emoji', async () => {
  const ask = await signIn();
  // The one-unit letter shifts the pairs: a cut after 120 units keeps unit 119, the first half of
  // an emoji that ends in unit 120, counted from 0.
  const about = asker(ask, await uploaded(ask, 'Чат.txt', `а${'😀'.repeat(200)}`));
  for (const tool of ['outline', 'summary']) expect((await about(tool)).isWellFormed(), tool).toBe(true);
});

test('the outside model writes a summary while the document can be read already, also after it has failed', async () => {
  const given: Promise<string>[] = [];
  const model = createServer((request, response) => {
    // push returns the new length, so the first request fails with 503 and each later one
    // succeeds.
    response.statusCode = given.push(text(request)) === 1 ? 503 : 200;
    response.end(JSON.stringify({ choices: [{ message: { content: 'О сроках.' } }] }));
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system choose one, and address() knows it only once the server listens.
  await once(model, 'listening');
  onTestFinished(() => void model.close());
  const outsideModel = { url: `http://127.0.0.1:${(model.address() as AddressInfo).port}`, key: 'sk', name: 'real' };
  const ask = await (await openTestBox({ settings: { outsideModel } })).signIn('member');
  const about = asker(ask, await uploaded(ask, 'План.txt', 'Сроки работ сдвинуты на май.\n'.repeat(3000)));

  expect(await about('summary')).toEqual({ state: 'building' });
  expect(await about('read', { address: 's1/p1' })).toContain('Сроки работ');
  await expect
    .poll(() => about('summary'))
    .toMatch(/^Built from a part of the text: the first 20000 of \d+ tokens\.\n\nО сроках\.$/);
  const question = expect.stringContaining('Сроки работ');
  // Two requests and no more: the failed one and its repetition, each carrying the document's
  // text.
  expect(await Promise.all(given)).toEqual([question, question]);
});
