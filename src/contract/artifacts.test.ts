/*
 * Holds the artifact schemas and the recipe path to their edge cases: what a request body may
 * combine, where a refusal points, which ids and version numbers a path accepts, and how odd names
 * survive.
 */
import { expect, test } from 'vitest';
import {
  ARTIFACT_SPEC_TEXT_MAX_CHARS,
  artifactCreateSchema,
  artifactIdSchema,
  artifactNewVersionSchema,
  artifactRecipePath,
  artifactVersionParamSchema,
  artifactVersionViewSchema,
} from './artifacts.ts';

const spec = { blocks: [] };
const patch = { blockId: ' b1 ', block: '' };
const longest = 'x'.repeat(ARTIFACT_SPEC_TEXT_MAX_CHARS);

test('a new version is a whole dashboard or a change of one block', () => {
  expect(artifactNewVersionSchema.parse({ patch, parent: 3 })).toEqual({
    patch: { blockId: 'b1', block: '' },
    parent: 3,
  });
  // `toBe` asks for the same object: the dashboard is handed on, not rebuilt.
  expect(artifactNewVersionSchema.parse({ spec }).spec).toBe(spec);
  for (const body of [{}, { spec, patch }]) {
    expect(artifactNewVersionSchema.safeParse(body).error?.issues).toMatchObject([
      { path: [], message: 'send either spec or patch' },
    ]);
  }
  expect(artifactNewVersionSchema.safeParse({ patch: { blockId: '  ', block: '' } }).success).toBe(false);
});

// Each row pairs a body with the paths of its expected issues. An empty list means accepted;
// `[[]]` is one issue at the root, here for the unknown key `parent`.
test.each([
  [{ spec: longest }, []],
  [{ spec: `${longest}x` }, [['spec']]],
  [{ spec: '' }, [['spec']]],
  [{ spec: { title: '\0' } }, [['spec', 'title']]],
  [{ spec, parent: 1 }, [[]]],
])('a new dashboard is refused where it is wrong', (body, paths) => {
  expect(artifactCreateSchema.safeParse(body).error?.issues.map(({ path }) => path) ?? []).toEqual(paths);
});

test('a path carries only what names a version of an artifact', () => {
  expect(artifactVersionParamSchema.parse('2147483647')).toBe(2147483647);
  // '2147483648' has a valid form and fails by the upper bound alone; the others fail the pattern.
  for (const text of ['0', '01', '2147483648', '1.5', '']) {
    expect(artifactVersionParamSchema.safeParse(text).success).toBe(false);
  }
  const id = '0198C0DE-0000-7000-8000-000000000001';
  expect(artifactIdSchema.parse(id)).toBe(id);
  for (const text of ['..', id.replaceAll('-', ''), `${id}\n`])
    expect(artifactIdSchema.safeParse(text).success).toBe(false);
  // The lone surrogate becomes U+FFFD before encoding.
  expect(artifactRecipePath(id, 2, 'выручка&x=\ud83d')).toBe(
    `/v1/artifacts/${id}/versions/2/recipe?block=${encodeURIComponent('выручка&x=\ufffd')}`,
  );
});

test('a dataset may have any name', () => {
  const version = { id: 'v', n: 1, parent: null, label: null, threadId: null, createdAtMs: 0 };
  // `JSON.parse` makes `__proto__` an ordinary key; an object literal would set the prototype.
  const origins = JSON.parse('{"__proto__":"file"}');
  expect(JSON.stringify(artifactVersionViewSchema.parse({ ...version, spec, origins }).origins)).toBe(
    '{"__proto__":"file"}',
  );
});
