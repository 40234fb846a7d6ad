/*
 * Runs the reader against a test server whose answers are made to fail in turn. It separates two
 * results a caller must not confuse: null for a refusal or an answer of the wrong shape, and a
 * rejection when no whole answer came.
 */
import { expect, test } from 'vitest';
import { startTestBox } from '../test-box.ts';
import { boxMirrorReader } from './box-mirror-reader.ts';

const WATERMARKS = 'GET /v1/reconcile/watermarks';
const watermark = { thread_id: 'chat', updated_ms: 1, message_count: 2, part_count: 3 };

test('only a whole answer tells what the server holds; one that did not arrive is a failure', async () => {
  const { box, signIn } = await startTestBox();
  const access = await signIn();
  const reader = boxMirrorReader(access);
  expect(await reader.watermarks()).toEqual([]);
  expect(await reader.manifest('a/../b')).toBeNull();
  // An unknown field is dropped and the rest accepted, a negative count spoils the whole list, and
  // a 503 counts as a refusal even with a valid body.
  const answers = [
    [{ status: 200, body: [{ ...watermark, later: true }] }, [watermark]],
    [{ status: 200, body: [{ ...watermark, part_count: -1 }] }, null],
    [{ status: 503, body: [watermark] }, null],
    ['empty', null],
  ] as const;
  for (const [fault, seen] of answers) {
    box.fail(WATERMARKS, fault, 1);
    expect(await reader.watermarks()).toEqual(seen);
  }
  for (const fault of ['break', 'malformed', 'cut'] as const) {
    box.fail(WATERMARKS, fault, 1);
    await expect(reader.watermarks()).rejects.toThrow();
  }
  // A segment of two dots is rejected before any request is made.
  await expect(reader.manifest('..')).rejects.toThrow('path segment');
  access.signOut();
  expect(await reader.watermarks()).toBeNull();
});
