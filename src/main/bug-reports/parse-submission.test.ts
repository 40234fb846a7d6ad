/*
 * Checks what parseSubmission keeps from an untyped value and which message it throws for the
 * rest. The pictures are only a few leading bytes each, which is enough because the parser
 * compares those with the declared type.
 */
import { expect, test } from 'vitest';
import { parseSubmission } from './parse-submission.ts';

/**
 * With latin1 '\x89' becomes the single byte 0x89; utf8 would make two bytes of it and break the
 * signature.
 */
const bytesOf = (text: string) => new Uint8Array(Buffer.from(text, 'latin1'));
const png = bytesOf('\x89PNG\r\n\x1a\n…');

test('keeps a text, the kind and pictures that are what they say', () => {
  const images = [
    { mime: 'image/png', bytes: png },
    { mime: 'image/jpeg', bytes: bytesOf('\xff\xd8\xff\xe0') },
    { mime: 'image/gif', bytes: bytesOf('GIF89a') },
    { mime: 'image/webp', bytes: bytesOf('RIFF\0\0\0\0WEBPVP8') },
  ];
  expect(parseSubmission({ message: 'Не печатает', kind: 'wish', images })).toEqual({
    message: 'Не печатает',
    kind: 'wish',
    images,
  });
  // A message that is no text is dropped, not refused.
  expect(parseSubmission({ message: 5 })).toEqual({ kind: 'problem', images: [] });
});

// The huge picture is all zeros and the six pictures are empty records, so their messages also
// show that size and count are checked before content.
test.each([
  ['nothing', null, 'Bug report submission must be a record'],
  ['a foreign kind', { kind: 'praise' }, 'Bug report has an unknown kind'],
  ['no list', { images: {} }, 'Bug report images must be a list'],
  ['six pictures', { images: Array(6).fill({}) }, 'A bug report carries at most 5 images'],
  ['a drawing', { images: [{ mime: 'image/svg+xml', bytes: png }] }, 'Bug report image has an unsupported type'],
  ['a picture as text', { images: [{ mime: 'image/png', bytes: 'PNG' }] }, 'Bug report image bytes are missing'],
  [
    'a huge picture',
    { images: [{ mime: 'image/png', bytes: new Uint8Array(8_388_609) }] },
    'Bug report image exceeds 8388608 bytes',
  ],
  [
    'a picture under a wrong name',
    { images: [{ mime: 'image/jpeg', bytes: png }] },
    'Bug report image content does not match its type',
  ],
  [
    'half a signature',
    { images: [{ mime: 'image/webp', bytes: bytesOf('XXXX\0\0\0\0WEBP') }] },
    'Bug report image content does not match its type',
  ],
])('refuses %s', (_, submission, message) => {
  expect(() => parseSubmission(submission)).toThrow(message);
});
