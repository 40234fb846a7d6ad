/*
 * Pins the limits of the two request parsers: which payloads pass, what is cut from them, and
 * which refusal the rest receive.
 */
import { expect, test } from 'vitest';
import { refusal, success } from '../../shared/result.ts';
import { filePreparationRequest, readDocumentRequest } from './document-requests.ts';

/**
 * The reading id has the greatest length allowed, so the case with 129 characters fails by exactly
 * one.
 */
const document = { dataUrl: 'data:,x', filename: 'план.docx', readingId: 'r'.repeat(128) };
const unreadable = refusal('Файл не удалось прочитать.');
const LONGEST = 69_906_091;

// The first case shows that unknown members are dropped, not refused.
test.each([
  ['more than it needs', { ...document, extra: 1 }, success(document)],
  ['a reading id too long', { ...document, readingId: 'r'.repeat(129) }, unreadable],
  ['no reading id', { ...document, readingId: '' }, unreadable],
  ['a name that is no text', { ...document, filename: 7 }, unreadable],
  ['nothing', undefined, unreadable],
])('a document request with %s', (_, payload, answer) => {
  expect(readDocumentRequest(payload)).toEqual(answer);
});

test('a document of the largest size is read, one character more is too large', () => {
  expect(readDocumentRequest({ ...document, dataUrl: 'x'.repeat(LONGEST) }).ok).toBe(true);
  expect(readDocumentRequest({ ...document, dataUrl: 'x'.repeat(LONGEST + 1) })).toEqual(
    refusal('Файл слишком большой.'),
  );
});

const fileId = `fil_${'0a'.repeat(16)}`;

// Fractions are cut, not rounded, and negative numbers rise to 0. Infinity gives 0 and not the
// maximum, because it isn't finite.
test.each([
  [90_000, 60_000],
  [1500.9, 1500],
  [-5, 0],
  ['10', 0],
  [Number.POSITIVE_INFINITY, 0],
  [undefined, 0],
])('a wait of %j is a wait of %i ms', (waitMs, wait) => {
  expect(filePreparationRequest({ fileId, readingId: 'r', waitMs })).toEqual(
    success({ fileId, readingId: 'r', waitMs: wait }),
  );
});

// Each differs from a valid id by little: letter case, one more character, a trailing line break;
// null isn't text at all.
test.each([fileId.toUpperCase(), `${fileId}0`, `${fileId}\n`, null])('the file id %j is unknown', (unknown) => {
  expect(filePreparationRequest({ fileId: unknown, readingId: 'r' })).toEqual(refusal('Файл не найден на сервере.'));
});
