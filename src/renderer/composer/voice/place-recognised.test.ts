/*
 * Checks where spoken words land, which spaces are put around them and where the caret ends up.
 * The rows with "/mail" pin that a known skill is never cut: a caret inside it moves behind it,
 * and a selection that reaches into it replaces all of it.
 */
import { expect, test } from 'vitest';
import { appendRecognised, dictationTarget, placeRecognised } from './place-recognised.ts';

/** "|" stands for an end of the selection, and for the caret afterwards. */
test.each([
  ['Привет| мир', ' дорогой ', 'Привет дорогой| мир'],
  ['Привет |мир| и все', 'дом', 'Привет дом| и все'],
  ['Да,|', 'конечно', 'Да, конечно|'],
  ['Да|, нет', 'конечно', 'Да конечно|, нет'],
  ['«|» и', 'слово', '«слово|» и'],
  ['|мир', 'Привет', 'Привет| мир'],
  ['|', 'Привет', 'Привет|'],
  ['Через /ma|il потом', 'и факс', 'Через /mail и факс| потом'],
  ['Через| /ma|il потом', 'почту', 'Через почту| потом'],
])('into %j goes %j: %j', (field, words, placed) => {
  const text = field.replaceAll('|', '');
  // An end mark is shifted by the mark before it. In "Привет |мир| и все" the marks are at 7 and
  // 11, so the end is 11 - 1 = 10. A single mark needs no shift.
  const selection = { text, start: field.indexOf('|'), end: field.lastIndexOf('|') - (field.split('|').length - 2) };
  const { text: after = '', caret = -1 } = placeRecognised(selection, words, ['mail']) ?? {};
  expect(`${after.slice(0, caret)}|${after.slice(caret)}`).toBe(placed);
});

test('silence changes nothing, and words that come after an edit go to the end', () => {
  const pressed = { text: 'Привет мир', start: 7, end: 10 };
  expect(placeRecognised(pressed, ' \n', [])).toBeNull();
  // The very same object, not an equal one: insertWords compares by identity to decide where the
  // caret goes.
  expect(dictationTarget(pressed, 'Привет мир')).toBe(pressed);
  expect(dictationTarget(pressed, 'Привет')).toEqual({ text: 'Привет', start: 6, end: 6 });
  expect(appendRecognised('Не печатает  ', ' принтер ')).toBe('Не печатает принтер');
  expect(appendRecognised('  ', ' принтер ')).toBe('принтер');
  expect(appendRecognised('Не печатает  ', ' ')).toBe('Не печатает  ');
});
