/*
 * Files are uploaded to a test box and the tables route is asked about them, with and without
 * waiting. Answers are kept by the versions of the files, so what an earlier request asked decides
 * what a later one gets: the order of the calls matters.
 */
import { expect, test } from 'vitest';
import { uploaded } from '../files/test-upload.ts';
import { type Ask, openTestBox } from '../open-test-box.ts';

const tablesOf = async (ask: Ask, fileIds: readonly string[], waitMs = 0) =>
  (await ask(`GET /v1/files/threads/ses_1/tables?files=${fileIds.join(',')}&waitMs=${waitMs}`)).body;

test('a table of several files is put together while one waits for it', async () => {
  const { signIn } = await openTestBox();
  const [anna, admin] = await Promise.all([signIn('member'), signIn('admin')]);
  const may = await uploaded(anna, 'Продажи май.csv', 'Город;Сумма\nПермь;1,5');
  const june = await uploaded(anna, 'Продажи июнь.csv', 'Город,Сумма\nКазань,2');
  const about = { title: 'Продажи', parts: 2, fileIds: [may, june] };
  // This has to be the first request for the pair: once the pair is known, the answer is `ready`
  // even with no wait.
  expect(await tablesOf(anna, [may, june])).toMatchObject({
    tables: [{ ...about, state: 'assembling' }],
    pending: ['assemble'],
  });
  const markdown = expect.stringContaining('Rows: 2');
  expect(await tablesOf(anna, [may, june], 5000)).toMatchObject({
    tables: [{ ...about, state: 'ready', markdown }],
    pending: [],
  });

  // It shares neither a column nor the first word of its name with the others, so it is left out
  // and they still form a table.
  const people = await uploaded(anna, 'Люди.csv', 'Имя\nАнна');
  expect((await tablesOf(anna, [may, people, june], 5000)).tables).toMatchObject([about]);
  const nothing = { tables: [], relations: [], pending: [] };
  // Only `.csv` files count, which leaves one file here, and a table needs two.
  const note = await uploaded(anna, 'Записка.txt', 'Город,Сумма');
  expect(await tablesOf(anna, [may, note], 5000)).toEqual(nothing);
  expect(await tablesOf(anna, [may, people], 5000)).toEqual(nothing);
  // Files are looked up under the id of whoever asks, so even an admin finds none of Anna's.
  expect(await tablesOf(admin, [may, june], 5000)).toEqual(nothing);
});

// Both parts get as far as joining because their names begin alike: the first also shares «Город»,
// the second has no readable columns, so its name alone decides.
test.each([
  ['Город,Итог\nОмск,1', { reason: 'different_columns', note: expect.stringContaining('«Продажи июнь.csv»') }],
  ['\0', { reason: 'convert_failed' }],
])('a part %j refuses the table', async (text, refusal) => {
  const { signIn } = await openTestBox();
  const ask = await signIn('member');
  const fileIds = [
    await uploaded(ask, 'Продажи май.csv', 'Город,Сумма\nПермь,2'),
    await uploaded(ask, 'Продажи июнь.csv', text),
  ];
  expect(await tablesOf(ask, fileIds, 5000)).toMatchObject({ tables: [{ state: 'failed', ...refusal }], pending: [] });
});
