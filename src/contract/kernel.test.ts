/*
 * Exercises the kernel contract at its edges: cell addresses, the limits of a cell run, the two
 * forms of a publish record and the names of mappers.
 */
import { expect, test } from 'vitest';
import { cellRunRequestSchema, kernelCellPath, kernelMapperSchema, publishRecordSchema } from './kernel.ts';

test('a cell is reached under its thread', () => {
  expect(kernelCellPath('ses/1', 'cell 2')).toBe('/v1/threads/ses%2F1/kernel/cells/cell%202');
  // Two dots would climb out of the thread's address, and percent-encoding leaves dots as they
  // are, so the segment is refused by throwing.
  expect(() => kernelCellPath('..', 'cell')).toThrow('path segment');
});

test('a cell run has a trimmed title and a time-out within its limits', () => {
  const run = (fields: object) => cellRunRequestSchema.safeParse({ code: '1', ...fields }).data;
  // The 202 characters pass because the title is trimmed before its length is checked; the
  // time-out comes from the default.
  expect(run({ title: ` ${'т'.repeat(200)} ` })).toEqual({ code: '1', title: 'т'.repeat(200), timeoutMs: 120_000 });
  for (const refused of [{ title: '  ' }, { title: 'т'.repeat(201) }, { timeoutMs: 999 }, { timeoutMs: 600_001 }]) {
    expect(run(refused)).toBeUndefined();
  }
});

test('a publish with an error is a failed one, whatever else it carries', () => {
  const published = { name: 'Продажи', output: 'dataset-1', rows: 2, schema: [], lineage: 'rows' };
  // The failed form doesn't know the other fields, so parsing drops them.
  expect(publishRecordSchema.parse({ ...published, error: 'replay_failed' })).toEqual({
    name: 'Продажи',
    error: 'replay_failed',
  });
  expect(publishRecordSchema.parse(published)).toMatchObject({ label: null, reads: { files: [], datasets: [] } });
});

test('a mapper may be named in any language', () => {
  const accepts = (name: string) => kernelMapperSchema.safeParse({ name, code: 'x', fnName: 'map_1' }).success;
  expect(['Счёт-фактура 2', 'a'.repeat(100)].map(accepts)).toEqual([true, true]);
  expect(['a/b', 'a'.repeat(101), ''].map(accepts)).toEqual([false, false, false]);
});
