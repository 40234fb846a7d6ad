/*
 * Checks that a failing or silent machine costs just its own path: three lookups run side by side
 * under a 20 ms limit, and the two bad ones give null.
 */
import { expect, test } from 'vitest';
import { shareResolver } from './share-resolver.ts';

test('a machine that fails or does not answer in time gives no path', async () => {
  const answers: Readonly<Record<string, () => Promise<string>>> = {
    there: async () => '\\\\server\\real',
    failing: () => Promise.reject(new Error('No such share')),
    silent: () => new Promise(() => {}),
  };
  const resolve = shareResolver((machine) => answers[machine]!(), 20);
  expect(await Promise.all(Object.keys(answers).map(resolve))).toEqual(['\\\\server\\real', null, null]);
});
