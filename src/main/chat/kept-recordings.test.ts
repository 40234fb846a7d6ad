/*
 * Writes recordings to a real temporary folder and reads them back, with a line cut short among
 * the pieces and with a folder that can't be made.
 */
import { randomUUID } from 'node:crypto';
import { appendFileSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestLog } from '../server/test-log.ts';
import { createKeptRecordings } from './kept-recordings.ts';

const base64 = (text: string) => Buffer.from(text).toString('base64');

test('a recording is put together from its pieces, also when a full disk has cut one short', async () => {
  const folder = join(mkdtempSync(join(tmpdir(), 'orvanta-recordings-')), 'kept');
  const { logger } = createTestLog();
  const recordings = createKeptRecordings(folder, logger);
  // The folder doesn't exist yet, which counts as no recordings.
  expect(await recordings.list()).toEqual([]);
  const recording = {
    id: randomUUID(),
    place: '',
    mime: 'audio/webm',
    durationMs: 1000,
    start: 0,
    sound: base64('раз'),
  };
  expect(await recordings.keep(recording)).toBe(true);
  // Starts at 6, because three Cyrillic letters take six bytes in UTF-8.
  const second = { ...recording, durationMs: 2000, start: 6, sound: base64('два') };
  // Cuts off the end of the JSON, as a full disk would; the same piece is then kept again and must
  // count once.
  appendFileSync(join(folder, `${recording.id}.jsonl`), `\n${JSON.stringify(second).slice(0, -9)}`);
  await recordings.keep(second);
  // A piece without sound still moves the recording to another chat, since the latest line decides
  // the place.
  await recordings.keep({ ...second, place: 'chat', start: 12, sound: '' });
  const whole = { ...recording, place: 'chat', durationMs: 2000, sound: base64('раздва') };
  // A new instance shows that everything comes from the disk and nothing from memory.
  expect(await createKeptRecordings(folder, logger).list()).toEqual([whole]);

  const other = { ...recording, id: randomUUID(), place: 'other' };
  await recordings.keep(other);
  await recordings.forgetChat('chat');
  expect(await recordings.list()).toEqual([other]);
  await recordings.forget(other.id);
  // Forgetting deletes the files themselves, not just their contents.
  expect(readdirSync(folder)).toEqual([]);
});

test('a disk that takes nothing is told of', async () => {
  // An ordinary file stands where the folder should be, so the directory can't be made and keep
  // has to answer false.
  const file = join(mkdtempSync(join(tmpdir(), 'orvanta-recordings-')), 'in-the-way');
  writeFileSync(file, '');
  const { logger, lines } = createTestLog();
  const recording = { id: randomUUID(), place: '', mime: '', durationMs: 1, start: 0, sound: '' };
  expect(await createKeptRecordings(file, logger).keep(recording)).toBe(false);
  expect(lines.join()).toContain('not kept');
});
