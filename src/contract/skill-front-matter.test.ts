/*
 * Covers the two ways a front matter is treated: an upload is refused with a reason and a line,
 * while an installation repairs what it can. `file` wraps inner lines into a whole `SKILL.md`,
 * `refusals` runs the upload schema on it, and the repair tests compare complete files, so a
 * change below the closing fence would show as well.
 */
import { expect, test } from 'vitest';
import { skillBundleRejections } from './skill-bundle.ts';
import {
  normalizeSkillFrontMatter,
  parseFrontMatter,
  skillBundleBodySchema,
  skillFrontMatterYamlIssue,
  unquoteScalar,
} from './skill-front-matter.ts';

const file = (...inner: string[]) => `---\n${inner.join('\n')}\n---\nТекст\r\n---\n  \n`;

function refusals(skillMd: string) {
  const { error } = skillBundleBodySchema.safeParse({ skillMd, references: [] });
  return error ? skillBundleRejections(error) : [];
}

// Double quotes are read as JSON first; '\q' is no JSON escape, so that value only loses its
// quotes and keeps the backslash. A lone single quote is too short to be a pair and stays.
test.each([
  ['"Отчёт: \\"план\\""', 'Отчёт: "план"'],
  ['"C:\\q"', 'C:\\q'],
  ['"начало', 'начало'],
  ['"', ''],
  ["'it''s'", "it's"],
  ["'", "'"],
  ['>-', ''],
  [' a # b ', 'a # b'],
])('the value %s means %j', (raw, text) => {
  expect(unquoteScalar(raw)).toBe(text);
});

test('a front matter is read line by line, every key as data', () => {
  // Only unindented keys count, so the list's `name: b` and the commented `name: c` are passed
  // over, and the later `name` replaces 'offer'. U+2028 stays inside its value, since lines are
  // split at '\n' alone.
  const skillMd =
    '\uFEFF--- \t\r\n__proto__: a\r\nname:offer\r\nlist:\r\n  - name: b\r\n# name: c\r\nname: d\u2028e\r\n---\r\n';
  // `JSON.parse` makes `__proto__` an ordinary own key; in an object literal it would be taken as
  // the prototype and be lost from the entries.
  expect(parseFrontMatter(skillMd)).toEqual(
    new Map(Object.entries(JSON.parse('{"__proto__":"a","name":"d\u2028e","list":""}'))),
  );
  for (const none of ['', '----\nname: a\n---', '--- a\nname: a\n---', '\n---\nname: a\n---', '---\nname: a\n----']) {
    expect(parseFrontMatter(none)).toBeNull();
  }
});

// A YAML issue ends the check, so name and description are judged together only once the block is
// readable. An unquoted description with a second colon gets its own reason because that line
// fails when read alone. An empty block is valid YAML, so it gets as far as the missing fields.
// `yes` is text to this reader, `true` is not.
test.each([
  [['name: offer', 'description: "Отчёт: план"'], []],
  [
    ['name: offer', 'description: Отчёт: план'],
    [{ field: 'skillMd.description', reason: 'description_needs_quotes', line: 3 }],
  ],
  [
    ['name: offer', 'description: a', 'description: b'],
    [{ field: 'skillMd', reason: 'front_matter_duplicate_key', line: 4 }],
  ],
  [
    ['name: offer', 'meta:', '  a: 1', '  a: 2', 'b: ]'],
    [{ field: 'skillMd', reason: 'front_matter_duplicate_key', line: 5 }],
  ],
  [
    ['name: offer', 'description: a', 'tools: &t [a]'],
    [{ field: 'skillMd', reason: 'front_matter_not_yaml', line: 4 }],
  ],
  [['name: offer', 'description: a', '\tb: 1'], [{ field: 'skillMd', reason: 'front_matter_not_yaml', line: 4 }]],
  [['- offer'], [{ field: 'skillMd', reason: 'front_matter_not_yaml', line: 2 }]],
  [
    ['name: offer', 'description: a', `deep: ${'['.repeat(101)}${']'.repeat(101)}`],
    [{ field: 'skillMd', reason: 'front_matter_not_yaml', line: 2 }],
  ],
  [['name: 2024-05-01', 'description: a'], [{ field: 'skillMd.name', reason: 'name_not_text' }]],
  [['name: offer', 'description: yes', 'x: 1'], []],
  [['name: offer', 'description: true'], [{ field: 'skillMd.description', reason: 'description_not_text' }]],
  [
    ['name: Offer', 'description: >', '  a'],
    [
      { field: 'skillMd.name', reason: 'name_not_slug' },
      { field: 'skillMd.description', reason: 'description_block_scalar' },
    ],
  ],
  [
    [''],
    [
      { field: 'skillMd.name', reason: 'name_not_slug' },
      { field: 'skillMd.description', reason: 'description_missing' },
    ],
  ],
  [
    ['name: offer', `description: ${'a'.repeat(8193)}`],
    [{ field: 'skillMd.description', reason: 'description_too_long', limit: 8192 }],
  ],
  [['name: offer', 'description: "\\u0000"'], [{ field: 'skillMd.description', reason: 'description_unstorable' }]],
])('an upload with the front matter %j', (inner, refused) => {
  expect(refusals(file(...inner))).toEqual(refused);
});

test('an upload without a front matter', () => {
  expect(refusals('---\nname: offer')).toEqual([{ field: 'skillMd', reason: 'no_front_matter' }]);
  // An empty file gets one refusal, not two: the front matter is looked at only when there is some
  // text.
  expect(refusals('')).toEqual([{ field: 'skillMd', reason: 'empty' }]);
});

// Repair goes in two stages. First the last line of each key is kept with its continuation lines,
// and misread values are quoted as written, so 007 becomes "007" and not 7. If that still can't be
// read, as with the stray ' - c', only name and description remain and the other keys are
// reported, each once.
test.each([
  // Sound: left as it is, odd spacing included.
  [['name:  offer', "description: 'a'", '# b'], ['name:  offer', "description: 'a'", '# b'], []],
  [['name: offer', 'description: Отчёт: план'], ['name: offer', 'description: "Отчёт: план"'], []],
  [['name: 007', 'description: @all'], ['name: "007"', 'description: "@all"'], []],
  [
    ['description: a', '  b', 'tags:', '  - x', 'description: >', '  c', 'name: offer'],
    ['tags:', '  - x', 'description: >', '  c', 'name: offer'],
    [],
  ],
  [['name: offer', 'glob: *.md'], ['name: offer', 'glob: "*.md"'], []],
  [['name: offer', 'a: 1', 'description: "b', ' - c', 'a: 2'], ['name: "offer"', 'description: "b"'], ['a']],
  [['name: offer', '{'], ['name: "offer"', 'description: ""'], []],
])('the front matter %j is installed as %j, without %j', (inner, installed, dropped) => {
  const keys: string[] = [];
  const normalized = normalizeSkillFrontMatter(file(...inner), (left) => keys.push(...left));
  expect(normalized).toBe(file(...installed));
  expect(keys).toEqual(dropped);
});

test('a repair keeps the byte-order mark, the line ends and the text below', () => {
  // The line ends are mixed on purpose: a repair adds '\r' to inner lines only and copies both
  // fences and the text below untouched.
  const skillMd = (description: string) =>
    `\uFEFF--- \r\nname: offer\r\ndescription: ${description}\r\n---\t\r\n\r\nОдин: два\nтри\r\n---\r`;
  expect(normalizeSkillFrontMatter(skillMd('Отчёт: план'))).toBe(skillMd('"Отчёт: план"'));
});

test('what cannot be made readable is not installed', () => {
  expect(normalizeSkillFrontMatter('Текст')).toBeNull();
  // The '{' defeats the line repair, and without a `name` the minimal front matter can't be built
  // either.
  expect(normalizeSkillFrontMatter('---\ndescription: a\n{\n---\n')).toBeNull();
});

// Nothing here measures time; a reader whose work grew much faster than the input would run into
// the test runner's time limit.
test.each([
  ['many keys', Array.from({ length: 8_000 }, (_, index) => `k${index}:`).join('\n'), undefined],
  ['many errors', `a: [${','.repeat(60_000)}`, 'front_matter_not_yaml'],
  ['a million characters', `a: [${','.repeat(1_000_000)}`, 'front_matter_not_yaml'],
])('a front matter with %s takes no longer than its length asks for', (_, inner, reason) => {
  // A sound front matter gives null, which `?.` turns into the `undefined` expected for the many
  // keys.
  expect(skillFrontMatterYamlIssue(file(inner))?.reason).toBe(reason);
});
