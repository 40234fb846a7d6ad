/*
 * Holds the bundle contract to exact answers: which names and paths pass, how refusals are
 * reported, how bytes are weighed and how the content hash is made. Refusal tests go through
 * `rejections`, which parses a whole view and flattens the schema's issues into records. `HASH`
 * serves both as the filler that such a view needs and as the expected digest in the hash test.
 */
import { expect, test } from 'vitest';
import {
  describeUnsafePath,
  MAX_SKILL_FILE_BYTES,
  type SkillReference,
  skillBundleContentHash,
  skillBundleRejections,
  skillBundleViewHashMatches,
  skillBundleViewSchema,
  skillNameSchema,
  skillReferenceBytes,
} from './skill-bundle.ts';

const skillMd = '---\nname: offer\n---\nПиши коротко 🙂\n';
// `sha256sum` over the canonical text of the bundle below.
const HASH = '10dbda99c83e93b74885013512375e07dab4353b0edc221e3e4369ece70ee471';

function rejections(references: SkillReference[], text = skillMd) {
  // The same `HASH` goes with every text, because the schema checks only its form; comparing it
  // with the content is left to `skillBundleViewHashMatches`.
  const view = { name: 'offer', description: 'КП', content_hash: HASH, skillMd: text, references };
  const { error } = skillBundleViewSchema.safeParse(view);
  return error ? skillBundleRejections(error) : [];
}

test('a skill name is a slug', () => {
  for (const name of ['a', 'a-b_c2', '2', 'a'.repeat(256)]) expect(skillNameSchema.safeParse(name).success).toBe(true);
  // Each separator must be followed by a letter or digit, so the pattern can split a text in one
  // way only, and 100,000 characters ending in '-' fail without costly backtracking.
  for (const name of ['', '-a', 'a-', 'a--b', 'a-_b', 'A', 'a.b', 'a\n', 'a'.repeat(257), 'a-'.repeat(50_000)]) {
    expect(skillNameSchema.safeParse(name).success).toBe(false);
  }
});

// The first defect in the order of the checks wins: '/a.md' is absolute before its empty first
// segment is seen. Dots count only as a whole segment, so 'a..b/...' passes.
test.each([
  ['docs/a.md', null],
  ['a..b/...', null],
  ['docs\\a.md', "must use '/' as the separator"],
  ['/a.md', 'must be relative, not absolute'],
  ['C:a.md', 'must be relative, not drive-rooted'],
  ['a\u007f', 'must not contain control characters'],
  ['a//b.md', 'must not contain empty segments'],
  ['a/', 'must not contain empty segments'],
  ['a/ /b', 'must not contain whitespace-only segments'],
  ['./a.md', "must not contain '.' segments"],
  ['a/../../b.md', "must not escape the bundle with '..'"],
])('the path %j', (path, defect) => {
  expect(describeUnsafePath(path)).toBe(defect);
});

test('each refused reference names its place, reason and file', () => {
  const text = (path: string): SkillReference => ({ path, content: '' });
  // A refused path doesn't stop the look at the content, so index 4 yields two records. 'QR==' has
  // the right length, but its last digit sets bits beyond the single byte, so it isn't canonical.
  const refused = rejections([
    text('docs/a.md'),
    text('Docs/A.md'),
    text('Skill.MD'),
    text(''),
    { path: 'x'.repeat(257), content: '\0' },
    { path: 'b.png', content: 'QR==', encoding: 'base64' },
    text('../b.md'),
    text('\ud800'),
  ]);
  const long = 'x'.repeat(257);
  expect(refused).toEqual([
    { field: 'references.1.path', reason: 'reference_path_duplicate', file: 'Docs/A.md' },
    { field: 'references.2.path', reason: 'reference_path_shadows_skill', file: 'Skill.MD' },
    { field: 'references.3.path', reason: 'reference_path_empty' },
    { field: 'references.4.path', reason: 'reference_path_too_long', limit: 256, file: long },
    { field: 'references.4.content', reason: 'reference_unstorable', file: long },
    { field: 'references.5.content', reason: 'reference_not_base64', file: 'b.png' },
    { field: 'references.6.path', reason: 'reference_path_unsafe', file: '../b.md' },
    { field: 'references.7.path', reason: 'reference_path_unstorable', file: '\ud800' },
  ]);
});

test('files and the whole bundle are weighed in the bytes that they become', () => {
  const full = 'я'.repeat(MAX_SKILL_FILE_BYTES / 2);
  // Leaves room for two closing characters: 1,048,576 bytes need 349,526 groups, thus 1,398,104
  // characters, 1,398,102 of them made here. Ending in '==' gives exactly the limit; 'A=' gives
  // one byte more at the same text length, so the decoded size must decide.
  const base64 = (bytes: number) => 'A'.repeat(Math.ceil(bytes / 3) * 4 - 2);
  const binary = (content: string): SkillReference => ({ path: 'a', content, encoding: 'base64' });
  const tooLarge = { field: 'references.0.content', reason: 'reference_too_large', limit: 1_048_576, file: 'a' };

  expect(rejections([{ path: 'a', content: full }])).toEqual([]);
  expect(rejections([{ path: 'a', content: `${full}.` }])).toEqual([tooLarge]);
  expect(rejections([binary(`${base64(MAX_SKILL_FILE_BYTES)}==`)])).toEqual([]);
  expect(rejections([binary(`${base64(MAX_SKILL_FILE_BYTES)}A=`)])).toEqual([tooLarge]);
  // Too long to be looked at: it isn't base64 at all.
  expect(rejections([binary('?'.repeat(1_398_108))])).toEqual([tooLarge]);

  // Seven files and `SKILL.md` of 1,048,576 bytes each make exactly 8,388,608; the seven
  // one-character paths tip the bundle over, as paths are weighed too.
  const seven = Array.from({ length: 7 }, (_, index) => ({ path: `${index}`, content: full }));
  expect(rejections(seven, full)).toEqual([{ field: '', reason: 'bundle_too_large', limit: 8_388_608 }]);
  expect(rejections([], '')).toEqual([{ field: 'skillMd', reason: 'empty' }]);
});

test('the content hash knows every byte, and not the order of the references', async () => {
  const references: SkillReference[] = [
    { path: 'logo.png', content: 'iVBORw==', encoding: 'base64' },
    { path: 'Примеры/1.md', content: 'Здравствуйте!\r\n' },
    { path: 'B.md', content: '' },
  ];
  expect(await skillBundleContentHash({ skillMd, references })).toBe(HASH);
  // The reversed order and the extra `id` mustn't matter: references are sorted by path before
  // hashing, and only path, content and encoding are kept.
  const view = skillBundleViewSchema.parse({
    name: 'offer',
    description: 'КП',
    content_hash: HASH,
    skillMd,
    references: references.toReversed().map((reference) => ({ ...reference, id: 'ref_1' })),
  });
  expect(await skillBundleViewHashMatches(view)).toBe(true);
  expect(await skillBundleViewHashMatches({ ...view, skillMd: `${skillMd} ` })).toBe(false);
});

test('a reference becomes the file it stands for', () => {
  expect(skillReferenceBytes({ path: 'a', content: 'iVBORw==', encoding: 'base64' })).toEqual(
    Uint8Array.of(0x89, 0x50, 0x4e, 0x47),
  );
  expect(skillReferenceBytes({ path: 'a', content: 'я' })).toEqual(Uint8Array.of(0xd1, 0x8f));
});
