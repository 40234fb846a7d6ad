/*
 * Walks one uploaded file through the life of a chat link against a test server: linked, listed,
 * unlinked twice, then asked about under failure. The steps build on each other and share one
 * signed-in access, so their order matters and signing out comes last.
 */
import { expect, test } from 'vitest';
import { encodeFileName, FILE_NAME_HEADER } from '../../../contract/file-names.ts';
import { FILE_UPLOAD_PATH, fileStoredSchema, LIBRARY_LIST_LIMIT } from '../../../contract/files.ts';
import { askBox } from '../box-fetch.ts';
import { startTestBox } from '../test-box.ts';
import { threadFiles } from './thread-files.ts';

test('a file comes into a chat and leaves it, and who is not heard learns so', async () => {
  const { box, signIn } = await startTestBox();
  const access = await signIn();
  const files = threadFiles(access);
  const headers = { 'content-type': 'application/octet-stream', [FILE_NAME_HEADER]: encodeFileName('План.txt') };
  const answer = await askBox(access, { method: 'POST', path: FILE_UPLOAD_PATH, headers, body: Buffer.from('1') });
  // Without a response this parses false and throws, so a failed upload stops the test here.
  const { fileId } = fileStoredSchema.parse(answer.outcome === 'response' && answer.body);
  // Shaped like a file id but never uploaded, so the server answers 404.
  const unknown = `fil_${'0'.repeat(32)}`;

  await files.linkFileToThread(fileId, 'ses/1');
  expect(await files.listThreadFiles('ses/1')).toEqual([fileId]);
  await expect(files.linkFileToThread(unknown, 'ses/1')).rejects.toThrow('File link was not stored (404)');
  await files.unlinkFileFromThread(fileId, 'ses/1');
  // The second removal finds no link and must still resolve.
  await files.unlinkFileFromThread(fileId, 'ses/1');
  expect(await files.listThreadFiles('ses/1')).toEqual([]);

  const times = { createdAtMs: 1, trashedAtMs: null, expiresAtMs: null };
  const file = { fileId, name: 'План.txt', sizeBytes: 1, origin: 'attachment', ...times };
  // Fills the list up to the limit by repeating one file. The answer is a valid 200, yet it may be
  // incomplete, so the result has to be null.
  const mend = box.fail('GET /v1/files', { status: 200, body: { files: Array(LIBRARY_LIST_LIMIT).fill(file) } });
  expect(await files.listThreadFiles('ses/1')).toBeNull();
  mend();

  access.signOut();
  expect(await files.listThreadFiles('ses/1')).toBeNull();
  // The same lost session reads differently in the next two checks: linking reports the raw
  // outcome, while unlinking goes through readAnswer, which turns any missing response into
  // unreachable.
  await expect(files.linkFileToThread(fileId, 'ses/1')).rejects.toThrow('File link was not stored (no_session)');
  await expect(files.unlinkFileFromThread(fileId, 'ses/1')).rejects.toThrow('File link was not removed (unreachable)');
});
