/*
 * Runs `replaceLibraryFile` with picked files from a temporary directory and a mocked `post`. The
 * first table pairs replies with answers and checks the one request that goes out; the second
 * holds the cases that must end before a request.
 */
import { mkdtempSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { FILE_MAX_BYTES } from '../../contract/file-limits.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import { refusal, success } from '../../shared/result.ts';
import { replaceLibraryFile } from './replace-library-file.ts';

const FILE_ID = `fil_${'a'.repeat(32)}`;
const REPLACED = {
  file: { fileId: FILE_ID, versionId: `fv_${'b'.repeat(32)}`, name: 'a.txt', sizeBytes: 3 },
  unchanged: false,
  refreshId: null,
};

/**
 * Truncating to a larger size fills the file with zero bytes. A file above the limit thus needs no
 * such buffer here, and three bytes equal `Buffer.alloc(3)`.
 */
function pickFile(size: number) {
  const file = join(mkdtempSync(join(tmpdir(), 'picked-')), 'new.txt');
  writeFileSync(file, '');
  truncateSync(file, size);
  return async () => file;
}

const answered = (status: number, body: unknown): BoxReply => ({ outcome: 'response', status, body });

// A known error code in the body outweighs the status: 503 with `upload_rejected` is `refused`,
// while 502 without a code is `unreachable`.
test.each<[BoxReply, unknown]>([
  [answered(201, REPLACED), success(REPLACED)],
  [answered(201, {}), refusal('unreachable')],
  [answered(404, null), refusal('not_found')],
  [answered(413, { error: 'too_large' }), refusal('too_large')],
  [answered(400, { error: 'empty_file' }), refusal('empty')],
  [answered(507, { error: 'quota_exceeded' }), refusal('quota_exceeded')],
  [answered(503, { error: 'upload_rejected' }), refusal('refused')],
  [answered(502, '<html>'), refusal('unreachable')],
  [answered(418, null), refusal('refused')],
  [{ outcome: 'no_session' }, refusal('unreachable')],
])('the server says %j', async (reply, answer) => {
  const post = vi.fn(async () => reply);
  const onStored = vi.fn();
  expect(await replaceLibraryFile({ pick: pickFile(3), post, onStored }, FILE_ID)).toEqual(answer);
  // Status 201 alone decides this: the row with the empty object is answered `unreachable`, yet
  // its bytes are noted as stored.
  expect(onStored).toHaveBeenCalledTimes(reply.outcome === 'response' && reply.status === 201 ? 1 : 0);
  expect(post).toHaveBeenCalledExactlyOnceWith(
    `/v1/files/${FILE_ID}/versions`,
    Buffer.alloc(3),
    { 'content-type': 'application/octet-stream' },
    90_000,
  );
});

test.each([
  ['empty', pickFile(0), FILE_ID],
  ['too_large', pickFile(FILE_MAX_BYTES + 1), FILE_ID],
  ['unreadable', async () => join(tmpdir(), 'gone'), FILE_ID],
  ['cancelled', async () => null, FILE_ID],
  ['not_found', pickFile(3), 'undefined'],
])('nothing is sent: %s', async (reason, pick, fileId) => {
  const post = vi.fn();
  // One mock serves as both `post` and `onStored`, so the next line rules out either call.
  expect(await replaceLibraryFile({ pick, post, onStored: post }, fileId)).toEqual(refusal(reason));
  expect(post).not.toHaveBeenCalled();
});
