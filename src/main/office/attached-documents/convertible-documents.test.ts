/*
 * Runs the question about attachable document types against a test box, first answered properly
 * and then disturbed in three ways.
 */
import { expect, test } from 'vitest';
import { refusal, success } from '../../../shared/result.ts';
import { startTestBox, testSession } from '../../server/test-box.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createConvertibleDocuments } from './convertible-documents.ts';

test('the window learns which documents can be attached, and keeps what it knows when nobody answers', async () => {
  const { box, signIn } = await startTestBox();
  const convertible = createConvertibleDocuments({ ...testSession(await signIn()), ...createTestLog() });
  // Only two types are named, so the box may accept more without breaking the test.
  expect(await convertible()).toEqual(success(expect.arrayContaining(['text/plain', 'text/csv'])));
  // A 503 and a broken connection share a reason, as both fail the check of the reply itself. The
  // malformed answer passes that check and is stopped by the schema.
  const answers = [
    [{ status: 503 }, 'The box did not answer with its document formats'],
    ['break', 'The box did not answer with its document formats'],
    ['malformed', 'The box answered with document formats the contract does not read'],
  ] as const;
  for (const [fault, reason] of answers) {
    box.fail('GET /v1/client-config', fault, 1);
    expect(await convertible()).toEqual(refusal(reason));
  }
});
