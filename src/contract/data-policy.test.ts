/*
 * Checks the limits of the data policy's fields and how the page limit of an export query is read.
 */
import { expect, test } from 'vitest';
import { dataPolicyPatchSchema, exportEventQuerySchema } from './data-policy.ts';

test('a change of the policy keeps to its limits and names known fields only', () => {
  const accepts = (patch: object) => dataPolicyPatchSchema.safeParse(patch).success;
  // Null passes as a value of its own, and an empty patch is valid.
  expect([{}, { trashDays: 7 }, { trashDays: null }, { orphanDays: 1 }].map(accepts)).toEqual(Array(4).fill(true));
  expect([{ trashDays: 6 }, { orphanDays: 0 }, { trashDay: 7 }].map(accepts)).toEqual(Array(3).fill(false));
});

test('a query names its limit as text', () => {
  // A refused query has no data, so its limit shows as undefined.
  const limit = (query: object) => exportEventQuerySchema.safeParse(query).data?.limit;
  expect([{}, { limit: '500' }, { limit: '501' }, { limit: 'all' }].map(limit)).toEqual([
    100,
    500,
    undefined,
    undefined,
  ]);
});
