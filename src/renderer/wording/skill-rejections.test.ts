/*
 * Checks the sentences for a refused skill from two sides: lists as a server might send them, and
 * the reasons that the application's own schema finds.
 */
import { expect, test } from 'vitest';
import { MAX_SKILL_BUNDLE_BYTES, skillBundleRejections } from '../../contract/skill-bundle.ts';
import { skillBundleBodySchema } from '../../contract/skill-front-matter.ts';
import { isKnownReason, skillRejectionPhrase, skillRejectionWords } from './skill-rejections.ts';

test('each thing that is wrong with a skill is told once, and what isn’t known as such', () => {
  // Given twice but told once: the pattern allows no full stop inside either advice, so a repeated
  // phrase would fail it.
  const broken = { reason: 'front_matter_not_yaml', line: 3 };
  expect(skillRejectionWords([broken, broken, { reason: 'bundle_too_large', limit: MAX_SKILL_BUNDLE_BYTES }])).toMatch(
    /^Шапка SKILL.md не читается \(строка 3\) — [^.]+\. Навык вместе с файлами больше допустимого размера \(8 МБ\) — [^.]+$/,
  );
  // Every object inherits toString, so a plain lookup would take it for a known reason.
  expect(skillRejectionWords([{ reason: 'toString' }])).toMatch(/обновите приложение$/);
  expect([skillRejectionWords([]), skillRejectionWords(['empty'])]).toEqual([null, null]);
  expect(skillRejectionPhrase('file_too_large', { limit: null, file: null, line: null, name: null })).not.toContain(
    '(',
  );
});

test.each(['', '---\nname: A b\n---', 'text', '---\nname: a\ndescription: >\n  b\n---', '---\nname: 1\nname: 2\n---'])(
  'the application has words for what it finds wrong with %j itself',
  (skillMd) => {
    const { error } = skillBundleBodySchema.safeParse({ skillMd, references: [] });
    const reasons = error ? skillBundleRejections(error).map(({ reason }) => reason) : [];
    // Without this a text that the schema accepts would pass the next check with an empty list.
    expect(reasons).not.toHaveLength(0);
    expect(reasons.filter((reason) => !isKnownReason(reason))).toEqual([]);
  },
);
