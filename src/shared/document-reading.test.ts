/*
 * Checks what the request schemas accept, what they change on the way, and which sentence a
 * refused request gives the person.
 */
import { expect, test } from 'vitest';
import { documentRequestSchema, filePreparationRequestSchema } from './document-reading.ts';

const document = { dataUrl: 'data:,x', filename: 'план.docx', readingId: 'r'.repeat(128) };
const unreadable = 'Файл не удалось прочитать.';
/**
 * 52,428,800 bytes take 69,905,067 characters of Base64, and 1024 more are allowed for what
 * precedes them.
 */
const LONGEST = 69_906_091;

/**
 * Undefined when the payload passes, so a test can tell acceptance from a fault.
 */
const faultOf = (payload: unknown) => documentRequestSchema.safeParse(payload).error?.issues[0]?.message;

test.each([
  ['a reading id too long', { ...document, readingId: 'r'.repeat(129) }],
  ['no reading id', { ...document, readingId: '' }],
  ['a name that is no text', { ...document, filename: 7 }],
  ['nothing', undefined],
])('a document request with %s is unreadable', (_, payload) => {
  expect(faultOf(payload)).toBe(unreadable);
});

test('a document of the largest size is read, one character more is too large', () => {
  // Unknown keys are dropped, not refused. The next check can use a bare run of "x" because the
  // schema looks at the length, not at the form of the address.
  expect(documentRequestSchema.parse({ ...document, extra: 1 })).toEqual(document);
  expect(faultOf({ ...document, dataUrl: 'x'.repeat(LONGEST) })).toBeUndefined();
  expect(faultOf({ ...document, dataUrl: 'x'.repeat(LONGEST + 1) })).toBe('Файл слишком большой.');
});

const fileId = `fil_${'0a'.repeat(16)}`;

// Fractions are cut off before the range is applied; whatever the number schema refuses, infinity
// included, becomes 0 and doesn't fail the request.
test.each([
  [90_000, 60_000],
  [1500.9, 1500],
  [-5, 0],
  ['10', 0],
  [Number.POSITIVE_INFINITY, 0],
  [undefined, 0],
])('a wait of %j is a wait of %i ms', (waitMs, wait) => {
  const request = { fileId, readingId: 'r' };
  expect(filePreparationRequestSchema.parse({ ...request, waitMs })).toEqual({ ...request, waitMs: wait });
});

test.each([fileId.toUpperCase(), `${fileId}0`, `${fileId}\n`, null])('the file id %j is unknown', (unknown) => {
  expect(filePreparationRequestSchema.safeParse({ fileId: unknown, readingId: 'r' }).success).toBe(false);
});
