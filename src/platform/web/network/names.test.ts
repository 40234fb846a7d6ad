import { expect, test } from 'vitest';
import { createNames } from './names.ts';

test('names that no server answers hold up neither a new one nor themselves for later', async () => {
  const asked: string[] = [];
  const silent: ((addresses: readonly string[]) => void)[] = [];
  const { addressesOf } = createNames({
    lookUp(name) {
      asked.push(name);
      return name === 'honest' ? Promise.resolve(['1.1.1.1']) : new Promise((answer) => silent.push(answer));
    },
  });
  const flood = Array.from({ length: 100 }, (_, place) => addressesOf(`silent-${place}`, 50));
  expect(asked).toHaveLength(8);
  const honest = addressesOf('honest', 10_000);
  silent[0]?.([]);
  expect(await honest).toEqual(['1.1.1.1']);
  expect((await Promise.all(flood)).flat()).toEqual([]);
  const before = asked.length;
  for (const answer of silent) answer([]);
  await new Promise(setImmediate);
  expect(asked).toHaveLength(before);
  void addressesOf('silent-50', 50);
  expect(asked.at(-1)).toBe('silent-50');
});
