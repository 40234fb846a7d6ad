/*
 * Checks which road a file takes and what the file chooser offers. Model capabilities and
 * convertible types are plain arguments, so no server or page is needed.
 */
import { expect, test } from 'vitest';
import { acceptAttribute, routeForFile } from './file-types.ts';

const DOCX = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';
const SEES = { acceptsImage: true };
const BLIND = { acceptsImage: false };

test.each([
  ['a picture for a model that sees it', 'a.png', 'image/png', SEES, { route: 'prompt', mime: 'image/png' }],
  ['a picture for a model that does not', 'a.png', 'image/png', BLIND, null],
  ['a document', 'a.docx', DOCX, BLIND, { route: 'convert', mime: DOCX }],
  ['a document of no declared type', 'a.DOCX', '', SEES, { route: 'convert', mime: DOCX }],
  ['a type with parameters', 'a', 'Text/Plain; charset=utf-8', SEES, { route: 'convert', mime: 'text/plain' }],
  [
    'a picture declared as anything',
    'a.jpeg',
    'application/octet-stream',
    SEES,
    { route: 'prompt', mime: 'image/jpeg' },
  ],
  ['a program', 'a.exe', 'application/x-msdownload', SEES, null],
])('%s takes its road', (_, name, type, capabilities, route) => {
  // image/png is in the convertible list as well, yet a model that sees no pictures gets null for
  // it: pictures aren't turned into text.
  expect(routeForFile({ name, type }, capabilities, [DOCX, 'text/plain', 'image/png'])).toEqual(route);
});

test('the file chooser offers what can be attached, each type once', () => {
  // image/png comes from both sources but appears once, while image/jpeg brings two extensions.
  expect(acceptAttribute(SEES, ['image/png', 'text/csv'])).toBe(
    'image/png,image/jpeg,image/webp,image/gif,text/csv,.png,.jpg,.jpeg,.webp,.gif,.csv',
  );
  // The only convertible type is a picture, which is filtered out, so nothing is left to offer.
  expect(acceptAttribute(BLIND, ['image/png'])).toBe('');
});
