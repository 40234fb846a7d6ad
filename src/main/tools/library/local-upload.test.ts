/*
 * Runs the tool from createLocalUpload against a test server and a real temporary folder that
 * holds one CSV. The tests drive its two steps by hand: `find` answers with the local file to ask
 * the person about, `take` sends it, and a listing of the library shows what has arrived. Faults
 * are set on single routes, so that storing, linking and converting can fail apart from each
 * other.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { boxFiles } from '../../server/library/box-files.ts';
import { boxLibrary } from '../../server/library/box-library.ts';
import { startTestBox } from '../../server/test-box.ts';
import { createLocalUpload } from './local-upload.ts';

const STORE = 'POST /v1/files';
/**
 * A fault on this route leaves STORE working, so a file can be on the server and still not in the
 * chat.
 */
const LINK = 'POST /v1/files/{fileId}/threads/{threadId}';

/** A chat with a folder that has one table in it. */
async function openChat() {
  const { box, signIn } = await startTestBox();
  const access = await signIn();
  const folder = temporaryFolder();
  const path = join(folder, 'смета.csv');
  writeFileSync(path, 'статья;сумма\nстол;100,5\n');
  const onLinked = vi.fn<(threadId: string) => void>();
  // Any directory but this one leads to null, which is how the last test gets a chat without a
  // folder.
  const workingFolder = async (_: string, directory: string) => (directory === '/чат' ? folder : null);
  const upload = createLocalUpload({ ...boxLibrary(access), workingFolder, onLinked });
  // The default is made anew for each call, so a stop in one call can't reach the next.
  const call = (step: 'find' | 'take', signal = new AbortController().signal, name = 'смета.csv') =>
    upload({ sessionID: 'ses_1', tool: 'files_upload_local', step, args: { path: name }, directory: '/чат', signal });
  const names = async () => {
    const listed = await boxFiles(access).list({});
    return listed.ok ? listed.value.map(({ name }) => name) : listed.reason;
  };
  return { box, path, upload, call, names, onLinked };
}

/**
 * Compared with toEqual, so an answer that also carried an error or metadata wouldn't pass for the
 * bare question.
 */
const found = {
  output: '',
  local: { name: 'смета.csv', sizeBytes: expect.any(Number), localPath: expect.any(String) },
};
const refused = (words: string) => ({ error: expect.stringContaining(words) });

test('the file that the person has agreed to reaches their library and the chat, once', async () => {
  const { call, names, onLinked } = await openChat();
  // Without a `find` before it there is no remembered identity, and that is told in the same words
  // as a changed file.
  expect(await call('take')).toEqual(refused('The file changed'));
  expect(await call('find')).toEqual(found);
  expect(await names()).toEqual([]);
  expect(await call('take')).toMatchObject({
    output: expect.stringMatching(/^The file «смета.csv» from the working folder is now .* Its contents:\n.*статья/s),
    metadata: { libraryFile: { name: 'смета.csv' } },
  });
  expect(onLinked.mock.calls).toEqual([['ses_1']]);
  // The first `take` used the agreement up, so a second one needs a new `find`, although the file
  // is the same.
  expect(await call('take')).toEqual(refused('The file changed'));
  expect(await names()).toEqual(['смета.csv']);
});

test('nothing is sent of a file that has grown since the question, nor after a stop', async () => {
  const { path, call, names } = await openChat();
  await call('find');
  // Appending keeps the file's inode but raises its size, and the size is part of the identity
  // that `find` remembered.
  writeFileSync(path, 'стул;50\n', { flag: 'a' });
  expect(await call('take')).toEqual(refused('The file changed on the disk after the person was asked'));
  await call('find');
  // The signal is aborted from the start, so the call gets as far as reading the bytes and ends
  // just before they would be stored.
  expect(await call('take', AbortSignal.abort())).toEqual(refused('stopped'));
  expect(await names()).toEqual([]);
});

test('a file that could only not be attached is attached without another question, unless it has changed', async () => {
  const { box, path, call, names, onLinked } = await openChat();
  const mend = box.fail(LINK, 'break');
  await call('find');
  expect(await call('take')).toEqual(refused('could not attach it to this chat'));
  // Here `find` itself tries the link again; the failure keeps the file waiting for the next
  // `find`.
  expect(await call('find')).toEqual(refused('could not attach it to this chat'));
  mend();
  expect(await call('find')).toMatchObject({ output: expect.stringContaining('attached to this chat. Its contents') });
  expect(onLinked).toHaveBeenCalledOnce();
  expect(await names()).toEqual(['смета.csv']);

  box.fail(LINK, 'break', 1);
  // The link made above took the file off the waiting list, so this is a question again. It asks
  // nothing of LINK, which leaves the single fault for the `take` that follows.
  expect(await call('find')).toEqual(found);
  await call('take');
  // Only one digit differs, 100,5 against 200,5, so the size stays and the modification time alone
  // gives the change away.
  writeFileSync(path, 'статья;сумма\nстол;200,5\n');
  expect(await call('find')).toEqual(found);
});

test('each refusal of the server is told, and a file that is still being prepared is no failure', async () => {
  const { box, call, names } = await openChat();
  for (const [fault, words] of [
    ['break', 'could not reach the server'],
    [{ status: 413, body: { error: 'too_large' } }, 'larger than 50 MB'],
    [{ status: 507, body: { error: 'quota_exceeded' } }, 'did not accept'],
  ] as const) {
    // Needed in every round, since a `take` uses up the agreement even when the server refuses the
    // file.
    await call('find');
    box.fail(STORE, fault, 1);
    expect(await call('take')).toEqual(refused(words));
  }
  expect(await names()).toEqual([]);
  await call('find');
  // By then the file is stored and linked, so the answer must be an output and not an error.
  box.fail('POST /v1/files/{fileId}/convert', { status: 503, body: { error: 'converter_unavailable' } });
  expect(await call('take')).toMatchObject({ output: expect.stringContaining('The server is still preparing it') });
});

test('a chat without a folder has nothing to send', async () => {
  const { upload } = await openChat();
  const { signal } = new AbortController();
  const call = { sessionID: 'ses_1', tool: 'files_upload_local', step: 'find', args: { path: 'a' }, signal } as const;
  const noFolder = refused('This chat has no working folder');
  // The first call has no directory at all, the second one that workingFolder doesn't know; both
  // end before a path is looked at.
  expect([await upload(call), await upload({ ...call, directory: '/другой' })]).toEqual([noFolder, noFolder]);
});
