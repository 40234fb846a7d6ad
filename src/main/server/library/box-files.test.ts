/*
 * Tests two clients of the file routes. `boxFiles` reports each outcome as a result, while
 * `threadFiles` throws when a link can't be changed and gives null when it can't vouch for a list.
 * A test box carries files through keeping, trash and chats; a server with prepared answers covers
 * odd replies, file names and ids that must not be sent.
 */
import { expect, test } from 'vitest';
import { LIBRARY_LIST_LIMIT } from '../../../contract/file-limits.ts';
import { encodeFileName, FILE_NAME_HEADER } from '../../../contract/file-names.ts';
import { FILE_UPLOAD_PATH, fileStoredSchema, fileThreadLinkPath } from '../../../contract/files.ts';
import { askBox, type BoxAccess, boxFetch, readJson } from '../box-fetch.ts';
import { startTestBox } from '../test-box.ts';
import { serve, type TestAnswer } from '../test-server.ts';
import { boxFiles, threadFiles } from './box-files.ts';

/**
 * Shaped like a real id, so that it passes the client's check and the request goes out.
 */
const FILE_ID = `fil_${'a'.repeat(32)}`;

async function answering(answer: TestAnswer) {
  const { address, seen } = await serve(() => answer);
  return { files: boxFiles({ address, getToken: () => 'token' }), seen };
}

/**
 * The bytes are the whole body, so the name travels in a header, encoded because a header can't
 * carry Cyrillic letters as they are. Without a response `parse` is given `false` and throws,
 * which ends the test here.
 */
async function upload(access: BoxAccess, name: string, text: string): Promise<string> {
  const headers = { 'content-type': 'application/octet-stream', [FILE_NAME_HEADER]: encodeFileName(name) };
  const request = { method: 'POST', path: FILE_UPLOAD_PATH, headers, body: Buffer.from(text), timeoutMs: 5000 };
  const answer = await boxFetch(access, request, readJson);
  return fileStoredSchema.parse(answer.outcome === 'response' && answer.body).fileId;
}

test('a file is kept, found, fetched, thrown away and taken back', async () => {
  const access = await (await startTestBox()).signIn();
  const files = boxFiles(access);
  const fileId = await upload(access, 'План.txt', 'Ремонт');
  // A second file shows that the lists below really filter: it must be absent from the search and
  // from the trash.
  await upload(access, 'Смета.txt', '100');
  const file = { fileId, name: 'План.txt' };
  expect(await files.save(fileId)).toMatchObject({ ok: true, value: { ...file, origin: 'library' } });
  // The query is in lower case and the name isn't, so the search has to ignore case.
  expect(await files.list({ view: 'files', q: 'план' })).toMatchObject({ ok: true, value: [file] });
  expect(await files.content(fileId)).toEqual({
    ok: true,
    value: { name: 'План.txt', bytes: new Uint8Array(Buffer.from('Ремонт')) },
  });

  const nowhere = { threads: [], dashboards: [], datasets: [] };
  expect(await files.usage(fileId)).toEqual({ ok: true, value: nowhere });
  // Removal reports where the file was in use, the same answer that `usage` gave just before.
  expect(await files.remove(fileId, 'file')).toMatchObject({ ok: true, value: { file, usage: nowhere } });
  expect(await files.list()).toMatchObject({ ok: true, value: [{ name: 'Смета.txt' }] });
  expect(await files.list({ view: 'trash' })).toMatchObject({ ok: true, value: [file] });
  expect(await files.restore(fileId)).toMatchObject({ ok: true, value: { trashedAtMs: null } });
  expect(await files.get(fileId)).toMatchObject({ ok: true, value: file });

  access.signOut();
  expect(await files.get(fileId)).toEqual({ ok: false, reason: 'unreachable' });
  expect(await files.content(fileId)).toEqual({ ok: false, reason: 'unreachable' });
});

test('a chat lets go of a file once', async () => {
  const access = await (await startTestBox()).signIn();
  const files = boxFiles(access);
  const fileId = await upload(access, 'План.txt', 'Ремонт');
  // The slash in the chat's id is deliberate: it must be encoded, or it would split the path.
  await askBox(access, { method: 'POST', path: fileThreadLinkPath(fileId, 'ses/1'), json: {} });
  expect(await files.list({ threadId: 'ses/1' })).toMatchObject({ ok: true, value: [{ fileId }] });
  expect(await files.unlink(fileId, 'ses/1')).toEqual({ ok: true, value: null });
  // The second call finds no link any more and says so, whereas `threadFiles` lets a repeated
  // removal pass.
  expect(await files.unlink(fileId, 'ses/1')).toEqual({ ok: false, reason: 'not_found' });
  expect(await files.list({ threadId: 'ses/1' })).toEqual({ ok: true, value: [] });
});

test('a file comes into a chat and leaves it, and who is not heard learns so', async () => {
  const { box, signIn } = await startTestBox();
  const access = await signIn();
  const files = threadFiles(access);
  const fileId = await upload(access, 'План.txt', '1');
  // Well formed but never given out, so the 404 comes from the server and not from a check in the
  // client.
  const unknown = `fil_${'0'.repeat(32)}`;

  await files.linkFileToThread(fileId, 'ses/1');
  expect(await files.listThreadFiles('ses/1')).toEqual([fileId]);
  await expect(files.linkFileToThread(unknown, 'ses/1')).rejects.toThrow('File link was not stored (404)');
  await files.unlinkFileFromThread(fileId, 'ses/1');
  // Repeated on purpose: a link that is already gone is what the caller wanted, so this must not
  // throw.
  await files.unlinkFileFromThread(fileId, 'ses/1');
  expect(await files.listThreadFiles('ses/1')).toEqual([]);

  const times = { createdAtMs: 1, trashedAtMs: null, expiresAtMs: null };
  const file = { fileId, name: 'План.txt', sizeBytes: 1, origin: 'attachment', ...times };
  // A list as long as the limit may have been cut short. The client must then give null, since a
  // list that lacks files would pass for the whole. The prepared answer stays in force until
  // `mend` is called.
  const mend = box.fail('GET /v1/files', { status: 200, body: { files: Array(LIBRARY_LIST_LIMIT).fill(file) } });
  expect(await files.listThreadFiles('ses/1')).toBeNull();
  mend();

  access.signOut();
  // Null here and an empty array above are different answers: not known, and no files.
  expect(await files.listThreadFiles('ses/1')).toBeNull();
  await expect(files.linkFileToThread(fileId, 'ses/1')).rejects.toThrow('File link was not stored (no_session)');
  await expect(files.unlinkFileFromThread(fileId, 'ses/1')).rejects.toThrow('File link was not removed (unreachable)');
});

// `not_found` needs both the status 404 and the code in the body; either one alone is
// `unreachable`. The last row is a success whose file lacks most of its fields.
test.each<[TestAnswer, string]>([
  [{ status: 404, body: { error: 'not_found' } }, 'not_found'],
  [{ status: 404, body: '<html>' }, 'unreachable'],
  [{ status: 409, body: { error: 'not_found' } }, 'unreachable'],
  [{ body: { files: [{ fileId: FILE_ID }] } }, 'unreachable'],
])('an answer %j', async (answer, reason) => {
  const { files } = await answering(answer);
  const failure = { ok: false, reason };
  expect(await files.list({})).toEqual(failure);
  expect(await files.usage(FILE_ID)).toEqual(failure);
  expect(await files.remove(FILE_ID, 'derived')).toEqual(failure);
  expect(await files.unlink(FILE_ID, 'ses_1')).toEqual(failure);
});

// The name comes percent-encoded. Without a header it falls back to `file`, and so does the last
// one, because `%0A` decodes to a line break.
test.each([
  [{}, 'file'],
  [{ 'x-orvanta-file-name': '%D0%9F%D0%BB%D0%B0%D0%BD.txt' }, 'План.txt'],
  [{ 'x-orvanta-file-name': 'plan%0A.txt' }, 'file'],
])('a file whose name comes as %j', async (headers, name) => {
  const { files } = await answering({ headers, body: 'text' });
  expect(await files.content(FILE_ID)).toEqual({
    ok: true,
    value: { name, bytes: new Uint8Array(Buffer.from('text')) },
  });
});

test('a file that is cut off on its way has not arrived', async () => {
  const { address, close } = await serve(() => ({ body: 'te', hangs: true }));
  const content = boxFiles({ address, getToken: () => 'token' }).content(FILE_ID);
  // The delay gives the first two bytes time to arrive, so the connection breaks in the middle of
  // the file. Those bytes must not be taken for a short file.
  setTimeout(close, 100);
  expect(await content).toEqual({ ok: false, reason: 'unreachable' });
});

test('what the server could not have named is not asked for', async () => {
  // The server would accept whatever reaches it, so each `not_found` below is the client's own.
  const { files, seen } = await answering({ status: 204, body: '' });
  const missing = { ok: false, reason: 'not_found' };
  for (const fileId of ['', '..', 'undefined', `${FILE_ID}/content`]) {
    expect(await files.get(fileId)).toEqual(missing);
    expect(await files.remove(fileId, 'file')).toEqual(missing);
    expect(await files.content(fileId)).toEqual(missing);
  }
  // As a part of the address ".." would delete the file itself.
  for (const threadId of ['', '.', '..']) expect(await files.unlink(FILE_ID, threadId)).toEqual(missing);
  expect(await files.list({ threadId: '' })).toEqual(missing);
  // A query of 201 characters is turned down before it is sent, with the same reason as an
  // impossible id.
  expect(await files.list({ q: 'a'.repeat(201) })).toEqual(missing);
  expect(seen).toEqual([]);
});
