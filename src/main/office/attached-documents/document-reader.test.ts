/*
 * Tests the document reader from attaching a file to receiving its text or a refusal. Most tests
 * run against a test box, where box.fail disturbs one route; those about large files and waiting
 * times use readerWith, whose replies are fixed by hand. Between them they pin down the wording
 * that a person sees, when a file is uploaded again, how many readings run at once and what
 * cancelling does.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Fault } from '../../../../stand-ins/box/fault-switch.ts';
import { DOCUMENT_TRUNCATION_MARKER } from '../../../contract/documents.ts';
import { DOCUMENT_MAX_BYTES } from '../../../contract/file-limits.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { refusal, success } from '../../../shared/result.ts';
import { boxFiles } from '../../server/library/box-files.ts';
import { startTestBox, testSession } from '../../server/test-box.ts';
import { createDocumentReader } from './document-reader.ts';

const STORE = 'POST /v1/files';
const CONVERT = 'POST /v1/files/{fileId}/convert';
const FILE_ID = `fil_${'0'.repeat(32)}`;
const STORED: BoxReply = {
  outcome: 'response',
  status: 201,
  body: { fileId: FILE_ID, versionId: `fv_${'0'.repeat(32)}`, name: 'a', sizeBytes: 1 },
};
const PREPARATION = 'GET /v1/files/{fileId}/preparation';

// Puts the real clock back even if the test with fake timers fails halfway, so the tests after it
// don't hang.
afterEach(() => vi.useRealTimers());

async function openReader() {
  const { box, signIn } = await startTestBox();
  const access = await signIn();
  const library = boxFiles(access);
  return { box, library, reader: createDocumentReader(testSession(access)) };
}

/**
 * The reading id defaults to the file name, which is why some tests cancel by name. Different
 * texts give different content keys, so such files are uploaded separately even under one name.
 */
const attached = (filename: string, text = 'Итоги года', readingId = filename) => ({
  dataUrl: `data:text/plain,${encodeURIComponent(text)}`,
  filename,
  readingId,
});

test('a document is read whole, and kept on the server once', async () => {
  const { library, reader } = await openReader();
  const stored = await reader.store(attached('Отчёт.txt'));
  const fileId = stored.ok ? stored.value.fileId : '';
  expect(await reader.preparation({ fileId, readingId: '1', waitMs: 100 })).toEqual(success({ state: 'ready' }));
  const text = { markdown: 'Итоги года', truncated: false, tokensEstimate: 5, fileId };
  expect(await reader.read(attached('Отчёт.txt'))).toEqual(success(text));
  expect(await reader.readStored({ fileId, filename: 'Отчёт.txt', readingId: '1' })).toEqual(success(text));
  // The second store gives the same id, and the library below holds a single file: nothing was
  // uploaded twice.
  expect(await reader.store(attached('Отчёт.txt'))).toEqual(stored);
  expect(await library.list()).toMatchObject(success([{ fileId, name: 'Отчёт.txt' }]));
});

test('a document that was deleted on the server can be attached again', async () => {
  const { library, reader } = await openReader();
  const stored = await reader.store(attached('Отчёт.txt'));
  const fileId = stored.ok ? stored.value.fileId : '';
  await library.remove(fileId, 'file');
  expect(await reader.preparation({ fileId, readingId: '1', waitMs: 0 })).toEqual(success({ state: 'unprepared' }));
  expect(await reader.readStored({ fileId, filename: 'Отчёт.txt', readingId: '1' })).toEqual(success(null));
  // The file has to be uploaded again for this, and the new id differs from the deleted one.
  const read = await reader.read(attached('Отчёт.txt'));
  expect(read).toMatchObject(success({ markdown: 'Итоги года' }));
  expect(read).not.toMatchObject(success({ fileId }));
});

const cut = { markdown: `Итоги${DOCUMENT_TRUNCATION_MARKER}`, truncated: true, sourceChars: 90, tokensEstimate: 20 };

test('a document that cannot be read is refused with a reason that a person understands', async () => {
  const { box, reader } = await openReader();
  // 61 seconds are shown as 2 minutes, rounded up. This error isn't quota_exceeded, so it is
  // reported at once without a retry.
  const busy = { error: 'too_many_documents', retryAfterSeconds: 61 };
  // The order matters. The two STORE rows come first, because once the file is stored its id is
  // known and no upload takes place. The 401 comes last, because it ends the session for whatever
  // follows.
  const answers: [string, Fault, string][] = [
    [STORE, 'break', 'Сервер недоступен — файл не сохранён. Попробуйте ещё раз.'],
    [STORE, { status: 507 }, 'Файл не удалось сохранить на сервере.'],
    [CONVERT, 'break', 'Сервер недоступен. Документ не прочитан.'],
    [CONVERT, { status: 422, body: { error: 'password_protected' } }, 'Документ защищён паролем.'],
    [CONVERT, { status: 429, body: busy }, 'Слишком много документов подряд. Попробуйте через 2 мин.'],
    [CONVERT, { status: 200, body: cut }, 'Сервер не смог прочитать документ целиком.'],
    [CONVERT, 'malformed', 'Не удалось разобрать документ.'],
    [CONVERT, { status: 401 }, 'Сессия истекла. Войдите заново.'],
  ];
  for (const [route, fault, reason] of answers) {
    box.fail(route, fault, 1);
    expect(await reader.read(attached('Отчёт.txt'))).toEqual(refusal(reason));
  }
  // A new file without any prepared failure is refused too: the session stays expired after the
  // 401.
  expect(await reader.read(attached('Новый.txt'))).toEqual(refusal('Сессия истекла. Войдите заново.'));
});

test('what is no file is refused before it is sent', async () => {
  const { box, reader } = await openReader();
  // Signing in may have sent requests already, so the count is compared with this one and not with
  // zero.
  const sent = box.requests().length;
  expect(await reader.read(attached('Отчёт.txt', ''))).toEqual(refusal('Файл пустой.'));
  expect(await reader.store({ ...attached('a'), dataUrl: 'blob:1' })).toEqual(refusal('Файл не удалось прочитать.'));
  expect(box.requests()).toHaveLength(sent);
});

test('a table is read even when it cannot be stored, or only its beginning is there', async () => {
  const { box, reader } = await openReader();
  const table = attached('Продажи.csv', 'Город;Сумма\nПермь;10');
  // Given without a count, the failure lasts until mend is called.
  const mend = box.fail(STORE, { status: 507 });
  const read = await reader.read(table);
  expect(read).toMatchObject(success({ markdown: expect.stringContaining('| Пермь | 10 |') }));
  // The table was converted from its bytes alone, so there is no id to report.
  expect(read).not.toHaveProperty('value.fileId');
  mend();
  box.fail(CONVERT, { status: 200, body: cut });
  // The same cut reply refuses a .txt in the test above; a table is let through with truncated
  // set.
  expect(await reader.read(table)).toMatchObject(success({ truncated: true, fileId: expect.any(String) }));
});

/** A reader whose server stores every file and converts them as the test says. */
const readerWith = (convert: () => BoxReply, stored: BoxReply = STORED, file: BoxReply = { outcome: 'unreachable' }) =>
  createDocumentReader({
    // Answers the question about a stored file's size. Unless a test says otherwise it is
    // unreachable, and the size then counts as unknown.
    get: async () => file,
    postBytes: async (path) => (path === '/v1/files' ? stored : convert()),
  });

test('a file that takes the server long is still being prepared when no text comes in time', async () => {
  // One byte over the limit, the smallest size that counts as taking long; a file of exactly
  // DOCUMENT_MAX_BYTES doesn't.
  const large = { ...attached('Продажи.xlsx'), dataUrl: `data:,${'a'.repeat(DOCUMENT_MAX_BYTES + 1)}` };
  const late = (): BoxReply => ({ outcome: 'response', status: 504, body: null });
  const preparing = { markdown: '', truncated: false, tokensEstimate: 0, fileId: FILE_ID, preparing: true };
  // Works although get is unreachable: a freshly attached file brings its own length, so the
  // server needn't be asked for it.
  expect(await readerWith(late).read(large)).toEqual(success(preparing));
  const library = { origin: 'attachment', createdAtMs: 1, trashedAtMs: null, expiresAtMs: null };
  const body = { fileId: FILE_ID, name: 'Продажи.xlsx', sizeBytes: DOCUMENT_MAX_BYTES + 1, ...library };
  // readStored knows only the id, so here the size must come from the server's record of the file.
  const reader = readerWith(late, STORED, { outcome: 'response', status: 200, body });
  const stored = { fileId: FILE_ID, filename: 'Продажи.xlsx', readingId: '1' };
  expect(await reader.readStored(stored)).toEqual(success(preparing));
  // The same late reply for a small file is a plain failure, since it should have been converted
  // in time.
  expect(await readerWith(late).read(attached('Продажи.xlsx'))).toEqual(
    refusal('Документ читался слишком долго. Попробуйте ещё раз.'),
  );
  // Too large to be converted without being stored, so the failed upload decides the outcome.
  expect(await readerWith(late, { outcome: 'unreachable' }).read(large)).toEqual(
    refusal('Сервер недоступен — файл не сохранён. Попробуйте ещё раз.'),
  );
});

test('two documents are read at once; the next one can be given up while it waits', async () => {
  const { box, reader } = await openReader();
  // Uploads get no answer, which keeps the first two readings busy and makes the others queue.
  const mend = box.fail(STORE, 'silence');
  const sent = box.requests().length;
  const [first, second, third] = ['1', '2', '3'].map((id) => reader.read(attached('Отчёт.txt', id, id)));
  // Its reading id is the file name, so cancelling '1', '2' or '3' doesn't touch it.
  const fourth = reader.read(attached('Отчёт.txt', '4'));
  await vi.waitFor(() => expect(box.requests()).toHaveLength(sent + 2));
  // New uploads work from here on, but the two that are already waiting stay without an answer
  // until they are cancelled.
  mend();
  // Reading '1' is still running, so a second one under the same id is refused.
  expect(await reader.read(attached('Отчёт.txt', '1', '1'))).toEqual(refusal('Файл не удалось прочитать.'));
  reader.cancel('3');
  expect(await third).toEqual(refusal('Чтение отменено.'));
  // The third was given up in the queue and so never reached the server.
  expect(box.requests()).toHaveLength(sent + 2);
  // Frees a place, and the fourth reading takes it and runs to its end.
  reader.cancel('1');
  expect(await first).toEqual(refusal('Чтение отменено.'));
  expect(await fourth).toMatchObject(success({ markdown: '4' }));
  // The second is still waiting for its upload; cancelling it leaves no reading open when the test
  // ends.
  reader.cancel('2');
  expect(await second).toEqual(refusal('Чтение отменено.'));
});

test('a server that has too much to do is asked again after the time that it names, but not for long', async () => {
  vi.useFakeTimers();
  const asked: number[] = [];
  const begun = Date.now();
  const reader = readerWith(() => {
    asked.push(Date.now() - begun);
    return { outcome: 'response', status: 429, body: { error: 'quota_exceeded', retryAfterSeconds: 30 } };
  });
  const reading = reader.read(attached('Отчёт.txt'));
  // Exactly two waits of 10 seconds: the server names 30, but the wait is capped.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await reading).toEqual(refusal('Слишком много документов сразу. Подождите немного.'));
  // The first request and two retries. After the third refusal the reading gives up instead of
  // waiting again.
  expect(asked).toEqual([0, 10_000, 20_000]);

  const abandoned = reader.read(attached('Отчёт.txt'));
  // Half of the first 10 second wait, so the cancel below falls into the pause and not into a
  // request.
  await vi.advanceTimersByTimeAsync(5000);
  reader.cancel('Отчёт.txt');
  expect(await abandoned).toEqual(refusal('Чтение отменено.'));
  await vi.advanceTimersByTimeAsync(60_000);
  // Three requests from the first reading and one from the abandoned one; a minute later no retry
  // has followed.
  expect(asked).toHaveLength(4);
});

test('a file that cannot be prepared says so only when no further try would help', async () => {
  const { box, reader } = await openReader();
  const question = { fileId: FILE_ID, readingId: '1', waitMs: 0 };
  // Null marks the reasons for which no message is expected, because another try may succeed.
  const answers = [
    ['too_large', /^Файл слишком большой — Orvanta не сможет/],
    ['no_text_layer', /^В документе нет текста/],
    ['no_table', /^Orvanta не смог подготовить файл/],
    ['convert_failed', null],
    ['timeout', null],
    [undefined, null],
  ] as const;
  for (const [reason, words] of answers) {
    box.fail(PREPARATION, { status: 200, body: { state: 'failed', reason } }, 1);
    // With null words this stays null, and spreading null adds no property, so the expected answer
    // then has no refusal at all.
    const refused = words && { refusal: expect.stringMatching(words) };
    // toEqual ignores properties that are undefined, so the last row also fits an answer that
    // leaves the reason out.
    expect(await reader.preparation(question)).toEqual(success({ state: 'failed', reason, ...refused }));
  }
  // Here nothing is known about the file, so the question itself is refused instead of reporting
  // the state 'failed'.
  for (const fault of ['break', 'malformed', { status: 404 }] as const) {
    box.fail(PREPARATION, fault, 1);
    expect(await reader.preparation(question)).toEqual(refusal('Сервер не ответил, готов ли файл.'));
  }
});
