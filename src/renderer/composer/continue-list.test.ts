/*
 * Feeds texts with a marked caret to the list continuation, then compares the edited text, with
 * the mark put back at the new caret, or null where nothing is to be edited.
 */
import { expect, test } from 'vitest';
import { continueList } from './continue-list.ts';

/** The caret is written as |. */
test.each([
  ['1. один|', '1. один\n2. |'],
  ['9)  а|б', '9)  а\n10)  |б'],
  ['007. а|', '007. а\n8. |'],
  ['итог\n  -\tа|\nдальше', 'итог\n  -\tа\n  -\t|\nдальше'],
  ['• а\n• |', '• а\n|'],
  ['1. а\n 2.  |б', '1. а\n|б'],
  ['1.|', null],
  ['-а|', null],
  ['а\n|- б', null],
  ['|', null],
])('a new line in %j gives %j', (before, after) => {
  const edit = continueList(before.replace('|', ''), before.indexOf('|'));
  expect(edit && `${edit.text.slice(0, edit.caret)}|${edit.text.slice(edit.caret)}`).toBe(after);
});
