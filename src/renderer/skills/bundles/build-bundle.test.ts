import { expect, test } from 'vitest';
import { buildBundle } from './build-bundle.ts';
import { byBundle, filesFromDrop, folderNameFromArchive, holdsSeveralSkills } from './chosen-files.ts';
import { renameSkillFrontMatter, splitSkillFrontMatter } from './front-matter.ts';

/**
 * Text becomes UTF-8 and numbers are taken as raw bytes, which is how the tests make files that
 * are not valid UTF-8.
 */
const bytes = (content: string | number[]) =>
  typeof content === 'string' ? new TextEncoder().encode(content) : Uint8Array.from(content);

const file = (path: string, content: string | number[] = path) => ({
  name: path.split('/').at(-1)!,
  path,
  // The limit is ignored, so a test file hands over all its bytes at once, and the size check
  // alone has to notice the oversized one.
  read: async () => bytes(content),
});

const SKILL = '---\nname: mail\n---\n';

test('a skill is its folder without what other programs leave there', async () => {
  // kit/mail/ is the root because its SKILL.md is the shallowest; the README lies outside it,
  // .git/HEAD has a dotted segment, and the deeper SKILL.md is an ordinary reference. The byte
  // order mark goes from skillMd but stays in a.md. The bytes 0x89 0x50 0 are no UTF-8, so they
  // come as base64, iVAA.
  const files = [
    file('kit/README.md'),
    ...[file('kit/mail/SKILL.md', `\uFEFF${SKILL}`), file('kit/mail/B.md'), file('kit/mail/a.md', '\uFEFFa')],
    ...[file('kit/mail/sub/SKILL.md'), file('kit/mail/.git/HEAD'), file('kit/mail/dot.png', [0x89, 0x50, 0])],
  ];
  expect(await buildBundle(files)).toEqual({
    ok: true,
    value: {
      skillMd: SKILL,
      references: [
        { path: 'a.md', content: '\uFEFFa' },
        { path: 'B.md', content: 'kit/mail/B.md' },
        { path: 'dot.png', content: 'iVAA', encoding: 'base64' },
        { path: 'sub/SKILL.md', content: 'kit/mail/sub/SKILL.md' },
      ],
    },
  });
});

// Each refusal has to name what is at fault by its path within the skill, so a/docs is called
// docs. The last row has 65 files beside SKILL.md, numbered 0 to 64, one more than the phrase
// allows.
test.each([
  ['no skill', [file('a/notes.md')], 'нет SKILL.md'],
  ['a file of another encoding', [file('a/SKILL.md', [0xff, 0xfe])], 'не в UTF-8'],
  [
    'a file that is gone',
    [file('a/SKILL.md'), { path: 'a/docs', read: () => Promise.reject(new Error('gone')) }],
    'прочитать файл docs',
  ],
  ['a file that is too large', [file('a/SKILL.md'), file('a/big.txt', 'a'.repeat(1_048_577))], 'Файл big.txt больше'],
  [
    'more files than a skill may have',
    ['SKILL.md', ...Array(65).keys()].map((name) => file(`a/${name}`)),
    'больше 64 файлов',
  ],
])('what is wrong with a folder is said by name: %s', async (_, files, words) => {
  expect(await buildBundle(files)).toEqual({ ok: false, reason: expect.stringContaining(words) });
});

// The numbers are positions in the list of paths. In the first row the README belongs to no root
// and joins the last of the sorted ones, kit/b/. An archive inside a skill's folder stays with
// that skill, while one beside a bare SKILL.md, whose root is empty, stands alone.
test.each([
  [
    ['kit/a/SKILL.md', 'kit/a/x.md', 'kit/b/SKILL.md', 'kit/README.md'],
    [
      [0, 1],
      [2, 3],
    ],
  ],
  [
    ['s/SKILL.md', 's/sub/SKILL.md', 's/sub/x.md'],
    [[0], [1, 2]],
  ],
  [
    ['one.zip', 'two.skill'],
    [[0], [1]],
  ],
  [
    ['a/SKILL.md', 'a/data.zip', 'more.zip'],
    [[0, 1], [2]],
  ],
  [
    ['SKILL.md', 'more.zip'],
    [[0], [1]],
  ],
  [['kit/one.zip', 'kit/.DS_Store'], [[0]]],
  [['a/x.md', 'a/y.md'], [[0, 1]]],
  [[], []],
])('%j are as many skills as a person sees in them', (paths, groups) => {
  const files = paths.map((path) => file(path));
  // Functions are equal only when they are the same one, so the expected groups must reuse these
  // very files rather than make new ones.
  expect(byBundle(files)).toEqual(groups.map((group) => group.map((index) => files[index])));
});

// In the second row the shortest root, kit/, begins the other one too, so the skills are nested
// and not side by side. Without any SKILL.md there are no roots to compare.
test.each([
  [['kit/a/SKILL.md', 'kit/b/SKILL.md'], true],
  [['kit/SKILL.md', 'kit/b/SKILL.md'], false],
  [['kit/a.md'], false],
])('%j hold skills side by side: %s', (paths, several) => {
  expect(holdsSeveralSkills(paths.map((path) => file(path)))).toBe(several);
});

/**
 * A string is a file's text, an object is a folder, and an Error is a folder whose listing fails
 * with it.
 */
interface Dropped {
  readonly [name: string]: Dropped | string | Error;
}

/** As the browser tells of what was dropped: two entries of a folder at a time. */
function drop(dropped: Dropped): DataTransfer {
  const entry = (name: string, content: Dropped[string], parent = ''): object => {
    const fullPath = `${parent}/${name}`;
    if (typeof content === 'string') {
      return { name, fullPath, isFile: true, file: (open: (file: File) => void) => open(new File([content], name)) };
    }
    const inside = content instanceof Error ? [] : Object.entries(content).map(([...one]) => entry(...one, fullPath));
    // splice takes entries out of the list itself, so later calls give the rest and at last an
    // empty piece, which is what ends the reading. The four entries of mail come as two, two and
    // none.
    const readEntries = (list: (entries: object[]) => void, fail: (error: Error) => void) =>
      content instanceof Error ? fail(content) : list(inside.splice(0, 2));
    return { name, fullPath, isFile: false, createReader: () => ({ readEntries }) };
  };
  const items = Object.entries(dropped).map(([...one]) => ({ kind: 'file', webkitGetAsEntry: () => entry(...one) }));
  // With no plain files here, the result can come from the entries alone.
  return { items, files: [] } as unknown as DataTransfer;
}

// The order shows the numeric sorting within folders: 9.md comes before 10.md. The closed folder
// is a group of its own, since no skill's root contains it, and buildBundle then refuses it by its
// path.
test('a dropped folder comes to its last file, and one that is closed fails by its name', async () => {
  const mail = { '10.md': '', '9.md': '', 'SKILL.md': SKILL, more: { '1.md': '', '2.md': '', '3.md': '' } };
  const groups = byBundle(await filesFromDrop(drop({ kit: { mail, letters: new Error('closed') } })));
  expect(groups.map((group) => group.map(({ path }) => path))).toEqual([
    ['kit/letters'],
    ['9.md', '10.md', 'more/1.md', 'more/2.md', 'more/3.md', 'SKILL.md'].map((path) => `kit/mail/${path}`),
  ]);
  const [closed, whole] = await Promise.all(groups.map(buildBundle));
  expect(closed).toEqual({ ok: false, reason: expect.stringContaining('прочитать папку kit/letters') });
  expect(whole).toMatchObject({ ok: true, value: { skillMd: SKILL } });
});

// Endings are cut repeatedly: Kit_ru-master loses -master, then _ru. An ending with nothing before
// it stays, so -main gives Main, and a name of separators alone is kept whole.
test.each([
  ['sales-skills-main.zip', 'Sales skills'],
  ['Kit_ru-master.zip', 'Kit'],
  ['-main.zip', 'Main'],
  ['__.zip', '__'],
  ['kit.tar.gz', 'Kit.tar'],
])('the folder for %s is %s', (archive, folder) => {
  expect(folderNameFromArchive(archive)).toBe(folder);
});

// The mark, quotes and line endings survive a renaming. Of two name lines the last before the
// closing fence changes, and a name with a quote inside its quotes is left alone.
test.each([
  ["\uFEFF---\r\nname: 'old'\r\n---\r\nText", "\uFEFF---\r\nname: 'new'\r\n---\r\nText"],
  ['---\nname: a\nname: b # c\n---\nname: d', '---\nname: a\nname: new\n---\nname: d'],
  ['---\nname: "it\'s"\n---\n', '---\nname: "it\'s"\n---\n'],
  ['name: a', 'name: a'],
])('a renamed skill is otherwise the same: %j', (before, after) => {
  expect(renameSkillFrontMatter(before, 'new')).toBe(after);
});

test('what a skill says of itself is apart from its text', () => {
  expect(splitSkillFrontMatter('---\r\nname: a\r\n---\r\n\r\n\r\nText\r\nMore')).toEqual({
    fields: new Map([['name', 'a']]),
    body: 'Text\nMore',
  });
  // An opening fence that is never closed makes no front matter, so the whole text is body.
  expect(splitSkillFrontMatter('---\nname: a').body).toBe('---\nname: a');
});
