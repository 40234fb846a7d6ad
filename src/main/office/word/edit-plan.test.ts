/*
 * Checks `planEdit` on its own: which batches it refuses and in what words, the order it gives to
 * accepted operations, and the name it makes for the undo list. Cases are built from a few valid
 * operations on paragraph 10, often with a wrong field spread over them; no editor takes part.
 */
import { expect, test } from 'vitest';
import { HUB_POLICY } from '../../../contract/document-driver.ts';
import { planEdit } from './edit-plan.ts';

/**
 * These arguments pass by themselves, so a refusal comes from what the case puts into `operations`
 * or `rest`. `rest` is spread last and can also take a default away, as `documentId: undefined`
 * does.
 */
const plan = (operations: unknown, rest: object = {}) =>
  planEdit({ documentId: 'doc-1', readMark: 'm', undoLabel: 'срок оплаты', operations, ...rest }, HUB_POLICY.forbidden);
const place = { paragraph: 10, expected: 'срок' };
const replace = { op: 'replace_text', ...place, replacement: 'день' };
const comment = { op: 'add_comment', ...place, text: 'Какой?' };
const bold = { op: 'format_text', ...place, bold: true };
const after = (text: string, paragraph = 10) => ({
  op: 'insert_paragraph',
  paragraph,
  expected: '',
  position: 'after',
  text,
});

// Columns are the case, the operations, the arguments laid over the defaults, and the message: a
// string has to match whole, a pattern in part. The `save` row lacks a documentId too, which shows
// that forbidden operations are looked for first.
test.each([
  [
    'a forbidden operation before anything else',
    [{ op: 'save' }],
    { documentId: undefined },
    /^operations\[0\]\.op save is not/,
  ],
  ['an unknown argument', [replace], { force: true }, 'force is not a field of document_edit.'],
  ['a label without a word', [replace], { undoLabel: 'ИИ: \n ' }, /^undoLabel is required/],
  ['too many edits', Array(101).fill(replace), {}, 'operations is a list of 1 to 100 edits.'],
  ['an unknown operation', [{ op: 'toString' }], {}, /^operations\[0\]\.op is one of replace_text, .* revoke_own\.$/],
  [
    'a field of another operation',
    [{ ...replace, text: 'x' }],
    {},
    'operations[0].text is not a field of replace_text. replace_text takes paragraph, expected, replacement.',
  ],
  [
    'a field that an export has not',
    [{ op: 'export_pdf', path: '/x' }],
    {},
    'operations[0].path is not a field of export_pdf.',
  ],
  [
    'a line end in a text',
    [{ ...comment, text: 'один\nдва' }],
    {},
    /^operations\[0\]\.text is the comment's plain text on one line/,
  ],
  ['a comment on nothing', [{ ...comment, expected: '' }], {}, /a comment and rewrite_own need text to be on\.$/],
  ['a replacement by itself', [{ ...replace, expected: '', replacement: '' }], {}, /is the same as expected/],
  [
    'a measure that is none',
    [{ op: 'format_paragraph', ...place, leftIndent: null }],
    {},
    'operations[0].leftIndent is centimetres from 0 to 10.',
  ],
  ['a look without a look', [{ op: 'format_text', ...place }], {}, /name at least one of bold, italic, underline\.$/],
  [
    'quotes that overlap',
    [replace, { ...comment, expected: 'срок оплаты' }],
    {},
    /^operations\[1\] quotes text that overlaps/,
  ],
  [
    'a rewrite beside a replacement',
    [replace, { ...replace, op: 'rewrite_own' }],
    {},
    /rewrites your own text in the same paragraph where operations\[0\] replaces text/,
  ],
  [
    'a look where text is reworked',
    [{ op: 'revoke_own', ...place }, bold],
    {},
    /^operations\[1\] formats a paragraph where operations\[0\] reworks/,
  ],
  [
    'two paragraphs before one',
    [0, 1].map(() => ({ ...after('x'), position: 'before' })),
    {},
    /^operations\[1\] inserts a second paragraph before/,
  ],
])('refuses %s', (_, operations, rest, message) => {
  const refused = plan(operations, rest);
  expect(refused).toMatchObject({
    ok: false,
    message: typeof message === 'string' ? message : expect.stringMatching(message),
  });
  // The other rows hold no `save`, so they must be refused with `forbidden` false.
  expect(refused).toMatchObject({ forbidden: JSON.stringify(operations).includes('save') });
});

test('applies the edits from the end of the document to its start', () => {
  const planned = plan([
    { op: 'export_pdf' },
    after('A'),
    after('B'),
    bold,
    comment,
    after('C'),
    { ...after('D'), position: 'before' },
    after('E', 700),
  ]);
  const order = planned.ok && planned.operations.map((one) => ('text' in one ? one.text : one.op));
  // E stands furthest down, at 700. At paragraph 10 the comment goes first, then the inserts after
  // it in reverse, so that the document reads A, B, C; the format and the insert before it follow,
  // and the export comes last.
  expect(order).toEqual(['E', 'Какой?', 'C', 'B', 'A', 'format_text', 'D', 'export_pdf']);
});

// The second label is cut before the emoji: prefix and letters make 4 + 59 = 63 units, and the
// emoji's two would make 65 where 64 are allowed.
test.each([
  ['ИИ:    срок   оплаты ', 'ИИ: срок оплаты'],
  [`${'я'.repeat(59)}😀 и ещё`, `ИИ: ${'я'.repeat(59)}`],
])('names the change in the undo list: %s', (undoLabel, name) => {
  expect(plan([replace], { undoLabel })).toMatchObject({ ok: true, undoLabel: name });
});
