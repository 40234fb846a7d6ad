/*
 * Checks how answers about converted documents are read: refusals by status and body, the inner
 * consistency of a conversion, media types and file extensions, and sets of several files. Most
 * tests are tables that pair an input with the exact result, so a changed rule shows up as a
 * changed row.
 */
import { expect, test } from 'vitest';
import { documentMimeOf } from './document-mime.ts';
import {
  DOCUMENT_TRUNCATION_MARKER,
  documentConversionSchema,
  documentExtensionOf,
  documentSetAnswerSchema,
  documentSetFailureSchema,
  documentSetRequestSchema,
  readDocumentFailure,
} from './documents.ts';

// The status decides which error codes are believable: timeout under 429 is replaced by
// quota_exceeded. A retry hint survives if it is positive and the error is one where waiting
// helps, so 0 is dropped, as is the 12 sent with 413.
test.each([
  [503, '<html><h1>Bad Gateway', { error: 'converter_unavailable' }],
  [422, {}, { error: 'convert_failed' }],
  [500, null, { error: 'convert_failed' }],
  [429, { error: 'too_many_documents', retryAfterSeconds: 30 }, { error: 'too_many_documents', retryAfterSeconds: 30 }],
  [429, { error: 'timeout' }, { error: 'quota_exceeded' }],
  [503, { retryAfterSeconds: 12 }, { error: 'converter_unavailable', retryAfterSeconds: 12 }],
  [503, { retryAfterSeconds: 0 }, { error: 'converter_unavailable' }],
  [413, { retryAfterSeconds: 12 }, { error: 'too_large' }],
  [422, { error: 'convert_failed', retryAfterSeconds: 5 }, { error: 'convert_failed' }],
  [422, { error: 'no_text_layer', preparing: true, page: 1 }, { error: 'no_text_layer', preparing: true }],
])('a refusal with status %i and body %j is understood', (status, body, failure) => {
  expect(readDocumentFailure(status, body)).toEqual(failure);
});

const cut = (text: string) => text + DOCUMENT_TRUNCATION_MARKER;

// The marker doesn't count as text of the source. A cut that kept 100 characters needs a source of
// more than 100: 101 passes, 100 is refused. The token estimate has some slack, as 1 token is
// accepted for 50 characters but not for 60.
test.each([
  ['whole', { markdown: 'a'.repeat(50), truncated: false, sourceChars: 50, tokensEstimate: 1 }, []],
  ['cut', { markdown: cut('a'.repeat(100)), truncated: true, sourceChars: 101, tokensEstimate: 30 }, []],
  [
    'a cut that is not admitted',
    { markdown: cut('text'), truncated: false, sourceChars: 53, tokensEstimate: 9 },
    ['markdown: the truncation marker must mark exactly a truncated document'],
  ],
  [
    'nothing but the marker',
    { markdown: cut(' \n'), truncated: true, sourceChars: 9, tokensEstimate: 9 },
    ['markdown: markdown must carry text'],
  ],
  [
    'a cut that took nothing away',
    { markdown: cut('a'.repeat(100)), truncated: true, sourceChars: 100, tokensEstimate: 30 },
    ['truncated: truncated disagrees with the character counts'],
  ],
  [
    'text that went missing, and too few tokens',
    { markdown: 'a'.repeat(60), truncated: false, sourceChars: 61, tokensEstimate: 1 },
    [
      'truncated: truncated disagrees with the character counts',
      'tokensEstimate: token estimate disagrees with the character count',
    ],
  ],
])('a converted document must agree with itself: %s', (_, conversion, issues) => {
  const read = documentConversionSchema.safeParse(conversion);
  expect(read.error?.issues.map(({ path, message }) => `${path.join('.')}: ${message}`) ?? []).toEqual(issues);
});

// Parameters and letter case don't matter; a value without a slash or of another type gives null.
test.each([
  ['Application/PDF; charset=binary', 'application/pdf'],
  ['text', null],
  ['', null],
  [7, null],
])('content type %j names the media type %j', (value, mime) => {
  expect(documentMimeOf(value)).toBe(mime);
});

// The last dot counts, and a name that merely begins with a dot has no extension. One of 17
// characters or in Cyrillic letters is withheld.
test.each([
  ['Report.DOCX', '.docx'],
  ['archive.tar.gz', '.gz'],
  ['.bashrc', null],
  ['name.', null],
  ['noext', null],
  [`a.${'x'.repeat(17)}`, null],
  ['отчёт.док', null],
])('file %s is sent with the extension %s', (fileName, extension) => {
  expect(documentExtensionOf(fileName)).toBe(extension);
});

test('a set answer accounts for every file exactly once', () => {
  const conversion = { markdown: 'text', truncated: false, sourceChars: 4, tokensEstimate: 1 };
  const accepts = (...documents: object[]) => documentSetAnswerSchema.safeParse({ documents }).success;
  // Positions may come in any order, and two files may share one conversion.
  expect(accepts({ files: [2, 0], conversion }, { files: [1], failure: { error: 'empty_file' } })).toBe(true);
  // Position 1 is skipped, so one file would have no answer.
  expect(accepts({ files: [0, 2], conversion })).toBe(false);
  // File 0 is claimed twice.
  expect(accepts({ files: [0], conversion }, { files: [0, 1], conversion })).toBe(false);
  // Two files can't share a failure as they can a conversion.
  expect(accepts({ files: [0, 1], failure: { error: 'empty_file' } })).toBe(false);
});

test('a set takes any name that a file may have', () => {
  const accepts = (name: string) => documentSetRequestSchema.safeParse({ files: [{ name, bytes: 1 }] }).success;
  // The emoji takes two UTF-16 units, so 255 of them have a length of 510; the limit of 255 counts
  // whole characters.
  expect(['отчёт за май.docx', '📈'.repeat(255)].map(accepts)).toEqual([true, true]);
  // Refused are an empty name, control characters, among them U+007F, and a name one character too
  // long.
  expect(['', 'a\nb', 'a\u007f', 'a'.repeat(256)].map(accepts)).toEqual([false, false, false, false]);
});

test('a refused set carries a retry hint only when waiting helps', () => {
  const accepts = (error: string) => documentSetFailureSchema.safeParse({ error, retryAfterSeconds: 5 }).success;
  // A quota frees up with time, while a set that is too large stays so; there the hint makes the
  // whole failure invalid.
  expect(['quota_exceeded', 'set_too_large'].map(accepts)).toEqual([true, false]);
});
