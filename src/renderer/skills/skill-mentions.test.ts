/*
 * Checks how mentions such as "/mail" are found in a message, inserted, erased and covered by a
 * selection, and how chosen skills are written as a Russian sentence and read back. Texts with a
 * caret are written with "|" in them, which two small helpers convert both ways.
 */
import { expect, test } from 'vitest';
import {
  buildSkillDirective,
  insertSkillToken,
  parseSkillDirective,
  removeSkillTokenBefore,
  selectionAroundSkills,
  skillTokensIn,
} from './skill-mentions.ts';

/**
 * "report" is also the beginning of "report-pro", so the longest fitting name has to win.
 */
const KNOWN = ['report', 'report-pro', 'mail'];

// "s" and "_" continue a name and spoil the match, while the Cyrillic "я" doesn't. In
// "/mail/report" the second slash follows a letter, so it starts no mention.
test.each([
  ['/report-pro, затем /report, и снова /report', ['report-pro', 'report']],
  ['/reports /report_x /reportя', ['report']],
  ['a/report (/mail) «/report»', ['mail', 'report']],
  ['/mail/report /unknown', ['mail']],
  ['', []],
])('%j mentions %j', (text, names) => {
  expect(skillTokensIn(text, KNOWN)).toEqual(names);
});

/** The caret is written as |. */
const marked = ({ text, caret }: { text: string; caret: number }) => `${text.slice(0, caret)}|${text.slice(caret)}`;
const read = (field: string) => ({ text: field.replace('|', ''), caret: field.indexOf('|') });

// A space is added only where none stands: in the third case the existing one follows the caret
// and is not doubled.
test.each([
  ['|', '/mail |'],
  ['слово|', 'слово /mail |'],
  ['слово | дальше', 'слово /mail| дальше'],
  ['а|б', 'а /mail |б'],
])('a skill inserted into %j gives %j', (before, after) => {
  const { text, caret } = read(before);
  expect(marked(insertSkillToken(text, caret, 'mail'))).toBe(after);
});

// The text is cut at the caret before the search, so "/mail" is found in "/mailbox". One space
// after a mention goes with it, but a line break doesn't.
test.each([
  ['а /mail |б', 'а |б'],
  ['а /mail|', 'а |'],
  ['/mail|box', '|box'],
  ['/mail\n|', null],
  ['mail|', null],
  ['|/mail', null],
])('Backspace in %j gives %j', (before, after) => {
  const { text, caret } = read(before);
  const edit = removeSkillTokenBefore(text, caret, KNOWN);
  expect(edit && marked(edit)).toBe(after);
});

// The mentions cover 0–5 and 6–13. A selection from 2 to 9 begins in one and ends in the other, so
// it grows to 0 and 13; a bare caret at 2 moves to the end, 5. Positions on an edge are not
// inside.
test.each([
  [2, 2, 5, 5],
  [0, 0, 0, 0],
  [5, 5, 5, 5],
  [2, 9, 0, 13],
  [5, 6, 5, 6],
])('a selection from %i to %i grows to %i and %i around whole mentions', (from, to, start, end) => {
  expect(selectionAroundSkills('/mail /report', from, to, KNOWN)).toEqual({ start, end });
});

test.each([
  [['a'], 'Используй навык «a».'],
  [['a', 'b', 'a'], 'Используй навыки «a» и «b».'],
  [['a', 'b', 'c'], 'Используй навыки «a», «b» и «c».'],
])('%j are asked for as %j, and read back', (names, directive) => {
  expect(buildSkillDirective(names)).toBe(directive);
  expect(parseSkillDirective(` ${directive}\n`)).toEqual([...new Set(names)]);
});

// The singular or plural must agree with the number of names, and the final full stop must end the
// text; otherwise it isn't taken for a directive.
test.each([
  'Используй навыки «a».',
  'Используй навык «a» и «b».',
  'Используй навык «a»',
  'Используй навык «a». И ещё',
  '',
])('%j is the person’s own text', (text) => {
  expect(parseSkillDirective(text)).toBeNull();
});

test('no skills need no directive', () => {
  expect(buildSkillDirective([])).toBeNull();
});
