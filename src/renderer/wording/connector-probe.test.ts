/*
 * Checks how a connector's trial is read from the server's answer and how its failure code is told
 * to the person.
 */
import { expect, test } from 'vitest';
import { probeFailureOf, probeWords } from './connector-probe.ts';

// No trial at all is not a failure, but a trial without a status is.
test.each([
  [{}, null],
  [{ probe: { status: 'pending' } }, null],
  [{ probe: {} }, 'protocol_error'],
  [{ probe: { status: 'failed', error: 'unauthorized' } }, 'unauthorized'],
])('a trial that answers %j failed with %s', (body, failure) => {
  expect(probeFailureOf(body)).toBe(failure);
});

// http_5020 has a digit too many for a status and is shown as a raw code.
test.each([
  ['timeout', 'Сервис не ответил за отведённое время'],
  ['http_502', 'Сервис ответил ошибкой 502'],
  ['http_5020', 'Сервис отказал: http_5020'],
])('the trial’s failure %s is told in words', (code, words) => {
  expect(probeWords(code)).toBe(words);
});
