/*
 * Checks the query strings of questions about a file or a thread's tables, and the place at which
 * a new section enters a markdown text.
 */
import { expect, test } from 'vitest';
import { afterDatasets, filePreparationPath, threadTablesPath } from './file-preparation.ts';

const FILE_ID = `fil_${'0'.repeat(32)}`;

test('questions about files ask for a wait, an opening or another try only when wanted', () => {
  expect(filePreparationPath(FILE_ID)).toBe(`/v1/files/${FILE_ID}/preparation`);
  expect(filePreparationPath(FILE_ID, undefined, true)).toBe(`/v1/files/${FILE_ID}/preparation?opening=1`);
  // A wait of 0 is still sent, since only undefined leaves `waitMs` out.
  expect(filePreparationPath(FILE_ID, 0, true)).toBe(`/v1/files/${FILE_ID}/preparation?waitMs=0&opening=1`);
  // Ids are encoded before they are joined, so the separating commas stay bare and an & inside an
  // id can't begin another parameter.
  expect(threadTablesPath('a/b', ['fil_1', 'x&y'], 500)).toBe(
    '/v1/files/threads/a%2Fb/tables?files=fil_1,x%26y&waitMs=500',
  );
  expect(threadTablesPath('a', ['fil_1'], undefined, true)).toBe('/v1/files/threads/a/tables?files=fil_1&retry=1');
});

// The third text has "Datasets" as a second-level heading, which doesn't count, so the section
// goes to the very end.
test.each([
  ['at the end of the datasets', '# Datasets\n## Май\n\n# Notes\n', '# Datasets\n## Май\n\nNEW\n\n# Notes\n'],
  [
    'at the end of a text that ends with them',
    '# File\n# Datasets\nрядов: 5\n\n',
    '# File\n# Datasets\nрядов: 5\n\nNEW\n',
  ],
  ['at the end of a text without them', '# File\n## Datasets\ntext', '# File\n## Datasets\ntext\n\nNEW\n'],
  ['in a text with the line ends of Windows', '# Datasets\r\na\r\n# Notes', '# Datasets\r\na\n\nNEW\n\n# Notes'],
])('a section is put %s', (_, markdown, result) => {
  expect(afterDatasets(markdown, 'NEW')).toBe(result);
});
