/*
 * Pins down what `operationChecker` lets through and the exact sentences that it gives the model.
 * One checker with two operations serves all the tests, each of which passes a batch and compares
 * the whole result or message.
 */
import { expect, test } from 'vitest';
import { z } from 'zod';
import { operationChecker } from './operation-checker.ts';

/**
 * `box` belongs only to delete, `to` and `note` only to move, so each can stand as a foreign field
 * in the other.
 */
const check = operationChecker(
  [
    z.strictObject({ op: z.literal('move'), slide: z.int(), to: z.int(), note: z.string().optional() }),
    z.strictObject({ op: z.literal('delete'), slide: z.int(), box: z.strictObject({ left: z.int() }).optional() }),
  ],
  { delete: { to: 'move' } },
);

// `box` is reported because it held a value; the null `note` is an optional field of move itself
// and goes without a word.
test('what belongs to other operations and what is null is left out, and told of where the model should know', () => {
  expect(check([{ op: 'move', slide: 1, to: 2, box: { left: 1 }, note: null }])).toEqual({
    ok: true,
    operations: [{ op: 'move', slide: 1, to: 2 }],
    ignoredFields: ['operations[0].box'],
  });
});

test.each([
  ['text', 'operations[0] is an object.'],
  [{ op: 'constructor' }, 'operations[0].op is one of move, delete.'],
  [
    { op: 'delete', slide: 1, to: 2 },
    'operations[0] (delete): to belongs to move; use that operation if that is what you meant.',
  ],
  [{ op: 'move' }, 'operations[0] (move): slide, to are required. move takes slide, to, and optionally note.'],
  [
    { op: 'move', slide: 1, to: 2, speed: 1, colour: 2 },
    'operations[0] (move): speed, colour are not fields of move. move takes slide, to, and optionally note.',
  ],
  [
    { op: 'delete', box: { left: 'x', top: 1 } },
    'operations[0] (delete): slide is required; box.left: Invalid input: expected number, received string; top is not a field of delete.box. delete takes slide, and optionally box.',
  ],
])('a wrong operation is refused with what belongs there: %o', (operation, message) => {
  expect(check([operation])).toEqual({ ok: false, message: `${message} Nothing was changed.` });
});

test('of many wrong operations the first five are told', () => {
  // The valid delete takes index 0, so the problems start at 1: seven nulls, five told and two
  // counted.
  const result = check([{ op: 'delete', slide: 1 }, ...Array.from({ length: 7 }, () => null)]);
  expect(result).toHaveProperty(
    'message',
    `${[1, 2, 3, 4, 5].map((index) => `operations[${index}] is an object.`).join(' ')} Problems in 2 more. Nothing was changed.`,
  );
});
