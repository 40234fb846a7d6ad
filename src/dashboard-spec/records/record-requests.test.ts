/*
 * Holds the request schemas to their defaults and limits by parsing plain objects, with no server
 * or engine. The cases spread small changes over REQUEST, so a refusal comes from the changed
 * field alone.
 */
import { expect, test } from 'vitest';
import { recipeRequestSchema, recordsPageRequestSchema } from './record-requests.ts';

const TARGET = { artifactId: 'a', version: 1 };
const REQUEST = { ...TARGET, block: 'b' };
const names = (count: number) => Array.from({ length: count }, () => 'x');

test('a request names its block at least; what else it holds isn’t passed on', () => {
  expect(recordsPageRequestSchema.parse({ ...REQUEST, title: 'Т' })).toEqual({
    ...REQUEST,
    points: [],
    where: [],
    order: null,
    offset: 0,
    limit: 50,
  });
  expect(recipeRequestSchema.parse({ ...REQUEST, points: [] })).toEqual(REQUEST);
});

// The first change of a pair must pass and the second must fail. A date is checked by its digits
// only: month 13 passes, while a month of one digit doesn't. A point may have an empty name for
// its group.
test.each<[object, object]>([
  [{ version: 1_000_000 }, { version: 1_000_001 }],
  [{ version: 2 }, { version: '2' }],
  [{ block: 'b'.repeat(256) }, { block: 'b'.repeat(257) }],
  [{ limit: 200 }, { limit: 201 }],
  [{ limit: 1 }, { limit: 2.5 }],
  [{ offset: 10_000_000 }, { offset: 10_000_001 }],
  [{ points: names(100).map(() => ({ '': null })) }, { points: names(101).map(() => ({})) }],
  [
    { where: [{ kind: 'category', column: 'c', values: names(1000) }] },
    { where: [{ kind: 'category', column: 'c', values: names(1001) }] },
  ],
  [
    { where: [{ kind: 'date', column: 'c', from: '2024-13-45', to: null }] },
    { where: [{ kind: 'date', column: 'c', from: '2024-1-05', to: null }] },
  ],
])('a request is read within its limits only: %#', (within, beyond) => {
  const reads = (change: object) => recordsPageRequestSchema.safeParse({ ...REQUEST, ...change }).success;
  expect([reads(within), reads(beyond)]).toEqual([true, false]);
});

test('the block of a recipe has a shorter name', () => {
  // Starts from TARGET because the block is set here; 200 letters are the most a recipe takes,
  // against 256 for a page.
  const reads = (length: number) => recipeRequestSchema.safeParse({ ...TARGET, block: 'b'.repeat(length) }).success;
  expect([reads(0), reads(200), reads(201)]).toEqual([false, true, false]);
});
