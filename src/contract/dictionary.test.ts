/*
 * Checks that a dictionary keeps unusual keys as plain data and reports a bad key or value under
 * its own path.
 */
import { expect, test } from 'vitest';
import { z } from 'zod';
import { dictionary } from './dictionary.ts';

test('every key of an answer is kept as data', () => {
  // Parsed from text because __proto__ in an object literal would set the prototype instead of
  // making a key.
  const answer = JSON.parse('{"__proto__":"a","constructor":"b","":"c"}');
  const read = dictionary(z.string()).parse(answer);
  expect(JSON.stringify(read)).toBe(JSON.stringify(answer));
  expect(Object.getPrototypeOf(read)).toBe(Object.prototype);
});

test('a wrong value or key is reported at its place', () => {
  const record = z.object({ errors: dictionary(z.string().max(3), z.string().min(1)) });
  const issues = (errors: unknown) => record.safeParse({ errors }).error?.issues.map(({ path }) => path);
  expect(issues({ ok: 'yes', bad: 'long' })).toEqual([['errors', 'bad']]);
  expect(issues({ '': 'yes' })).toEqual([['errors', '']]);
  // What isn't an object is reported at the dictionary itself.
  for (const other of [null, ['yes'], 'yes', undefined]) expect(issues(other)).toEqual([['errors']]);
});
