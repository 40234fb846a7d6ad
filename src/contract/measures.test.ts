/*
 * Checks that a measure result holding vectors must also name the model they came from.
 */
import { expect, test } from 'vitest';
import { measureResultSchema } from './measures.ts';

test('embeddings name the model that made them', () => {
  const unknown = { factDensity: null, redundancy: null, semNovelty: null, intrinsicDim: null, embeddingModel: null };
  // The case's fields are spread last, so they override the defaults above and each case spells
  // out just what it changes.
  const read = (fields: object) =>
    measureResultSchema.safeParse({ version: '1', ntok: 3, ...unknown, errors: {}, computedMs: 1, ...fields });
  expect(read({}).data?.embeddings).toEqual({});
  expect(read({ embeddings: { m1: [0.5] }, embeddingModel: 'e5' }).success).toBe(true);
  expect(read({ embeddings: { m1: [0.5] } }).error?.issues[0]?.message).toBe('embeddings require embeddingModel');
  expect(read({ embeddings: { m1: [Number.POSITIVE_INFINITY] }, embeddingModel: 'e5' }).success).toBe(false);
});
