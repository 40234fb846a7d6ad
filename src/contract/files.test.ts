/*
 * Checks file names in a library list, the reading of query strings into typed values, and the
 * building of URLs and paths from filters and ids. A last table covers which file names count as
 * imageable.
 */
import { expect, test } from 'vitest';
import {
  fileFindQuerySchema,
  fileItemPath,
  fileTablesQuerySchema,
  fileThreadLinkPath,
  libraryFileListSchema,
  libraryListUrl,
} from './files.ts';
import { isImageableFile } from './text-documents.ts';

const fileId = `fil_${'0a'.repeat(16)}`;

test('a file named by 200 emoji does not cost the person the library', () => {
  const file = { fileId, sizeBytes: 1, origin: 'library', createdAtMs: 1, trashedAtMs: null, expiresAtMs: null };
  const accepts = (name: string) => libraryFileListSchema.safeParse({ files: [{ ...file, name }] }).success;
  // 200 emoji take 400 UTF-16 units, so a limit on `length` would refuse them and, with them, the
  // whole list.
  expect(['📈'.repeat(200), '📈'.repeat(256), ''].map(accepts)).toEqual([true, false, false]);
});

test('a search in a document is read from its query string', () => {
  // Values arrive as text and leave typed: 'false' must become false, though a plain Boolean
  // conversion would make it true. The unknown key is dropped.
  const query = { query: ' НДС ', exact: 'false', offset: '0', snapshot: '0f', budget: '2000', under: 's1', other: '' };
  const read = { query: 'НДС', exact: false, offset: 0, snapshot: '0f', budget: 2000, under: 's1' };
  expect(fileFindQuerySchema.parse(query)).toEqual(read);
  expect(fileFindQuerySchema.parse({ query: 'НДС' })).toEqual({ query: 'НДС' });
});

// The blank offsets are listed because `Number` turns both '' and ' ' into 0, which would
// otherwise pass as a valid start.
test.each([
  ['query', '  '],
  ['query', 'a'.repeat(257)],
  ['exact', '1'],
  ['offset', ''],
  ['offset', ' '],
  ['offset', '-1'],
  ['offset', '1.5'],
  ['offset', '100000001'],
  ['snapshot', '0F'],
  ['budget', '0'],
  ['budget', 'many'],
  ['under', ''],
])('a search with %s %j is refused', (field, value) => {
  const refusal = fileFindQuerySchema.safeParse({ query: 'НДС', [field]: value }).error;
  // Comparing the paths shows that the altered field alone causes the refusal, with a single
  // issue.
  expect(refusal?.issues.map(({ path }) => path)).toEqual([[field]]);
});

test('a list of tables has no last page number', () => {
  expect(fileTablesQuerySchema.parse({ offset: '100000001' })).toEqual({ offset: 100_000_001 });
});

test.each([
  [{}, '/v1/files'],
  [{ view: 'files', q: '', threadId: '' }, '/v1/files'],
  [{ view: 'trash', q: 'a b' }, '/v1/files?view=trash&q=a+b'],
  [{ threadId: 'ses_1', q: "R&D (50%) it's" }, '/v1/files?q=R%26D+%2850%25%29+it%27s&threadId=ses_1'],
] as const)('the library query %j goes to %s', (query, url) => {
  expect(libraryListUrl(query)).toBe(url);
});

test('an id leads to no other route', () => {
  expect(fileThreadLinkPath(fileId, 'ses/1')).toBe(`/v1/files/${fileId}/threads/ses%2F1`);
  // Percent-encoding leaves '..' as it is, and a URL parser would then climb a level, so this id
  // has to throw instead.
  expect(() => fileThreadLinkPath(fileId, '..')).toThrow('path segment');
  for (const id of ['..', fileId.slice(0, -1), `${fileId}/usage`, fileId.toUpperCase()]) {
    expect(() => fileItemPath(id)).toThrow();
  }
});

// A name that is nothing but an ending, such as '.md', counts here, whereas `documentExtensionOf`
// gives null for a leading dot.
test.each([
  ['Report.PDF', true],
  ['.md', true],
  ['README', false],
  ['archive.tar.gz', false],
])('%s has an image that can be read in parts: %s', (name, imageable) => {
  expect(isImageableFile(name)).toBe(imageable);
});
