/*
 * Runs the chat and group schemas against tables of good and bad input. Each patch goes through
 * both the schema for one chat and the one for many, so a difference between their rules shows up
 * here.
 */
import { expect, test } from 'vitest';
import { threadGroupUpdateSchema } from './thread-groups.ts';
import {
  threadBulkPatchResultSchema,
  threadBulkPatchSchema,
  threadListQuerySchema,
  threadPatchSchema,
} from './threads.ts';

/**
 * What an empty query parses to; the accepted cases state only how they differ from it.
 */
const everything = {
  include_deleted: false,
  limit: 50,
  section: 'all',
  sort: 'last_turn',
  dir: 'desc',
  archived: false,
};

test.each([
  [{}, {}],
  [
    { limit: '200', archived: 'all', include_deleted: 'true' },
    { limit: 200, archived: 'all', include_deleted: true },
  ],
  [
    { limit: 7, archived: 'true', q: '  отчёт ' },
    { limit: 7, archived: true, q: 'отчёт' },
  ],
  [{ section: `group:${'x'.repeat(256)}` }, { section: `group:${'x'.repeat(256)}` }],
])('the list query %j is read', (query, read) => {
  // The case's own values are spread last and so replace the defaults: the text '200' is expected
  // as the number 200.
  expect(threadListQuerySchema.parse(query)).toEqual({ ...everything, ...read });
});

// Each query breaks one rule. The booleans fail because these fields take text: 'true' is read,
// `true` is not.
test.each([
  { limit: '201' },
  { limit: 0 },
  { limit: '' },
  { limit: '1e1' },
  { q: '  ' },
  { section: 'group:' },
  { section: `preset:${'x'.repeat(257)}` },
  { section: 'Pinned' },
  { archived: true },
  { include_deleted: false },
])('the list query %j is refused', (query) => {
  expect(threadListQuerySchema.safeParse(query).error?.issues).toHaveLength(1);
});

/**
 * The path is empty because the complaint concerns the patch as a whole, not one field.
 */
const nothing = { path: [], message: 'patch must change at least one field' };

test.each([
  [{}, [nothing]],
  [{ read: undefined }, [nothing]],
  [{ group_id: null }, []],
  [{ pinned: true, archived: false }, []],
  [
    { pinned: true, archived: true },
    [{ path: ['archived'], message: 'a thread cannot be pinned and archived at once' }],
  ],
])('the patch %j is checked, for one chat and for many', (patch, issues) => {
  // A patch that passes has no error, so `?? []` gives an empty list to compare.
  expect(threadPatchSchema.safeParse(patch).error?.issues ?? []).toMatchObject(issues);
  expect(threadBulkPatchSchema.safeParse({ ids: ['a', 'b'], ...patch }).error?.issues ?? []).toMatchObject(issues);
});

test('a patch names each chat once and nothing else', () => {
  const patch = (ids: string[]) => threadBulkPatchSchema.safeParse({ ids, read: true });
  // One more than a patch may name: `slice(1)` leaves 200, which pass, while all 201 fail.
  const ids = Array.from({ length: 201 }, (_, i) => `ses_${i}`);
  expect(patch(ids.slice(1)).success).toBe(true);
  expect(patch(ids).success).toBe(false);
  expect(patch([]).success).toBe(false);
  expect(patch(['a', 'a']).error?.issues).toMatchObject([{ path: ['ids'], message: 'ids must be distinct' }]);
  expect(threadPatchSchema.safeParse({ read: true, title: 'x' }).success).toBe(false);
  const results = [
    { id: 'a', outcome: 'not_found' },
    { id: 'a', outcome: 'not_found' },
  ];
  // Repeating an id is refused even where both results say the same.
  expect(threadBulkPatchResultSchema.safeParse({ results }).error?.issues[0]?.message).toBe(
    'results must name each id once',
  );
});

test('a group changes its name, its colour or both', () => {
  expect(threadGroupUpdateSchema.parse({ name: ' Отчёты ' })).toEqual({ name: 'Отчёты' });
  expect(threadGroupUpdateSchema.safeParse({}).error?.issues).toMatchObject([nothing]);
  // A blank name, a colour outside the list and a field that can't be patched.
  for (const change of [{ name: ' ' }, { color: 'yellow' }, { color: 'red', position: 1 }]) {
    expect(threadGroupUpdateSchema.safeParse(change).success).toBe(false);
  }
});
