/*
 * Checks the id, type and size read from a data address against ones computed directly from the
 * same bytes, and that an address which can't be read gives null.
 */
import { createHash, randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { fileFromDataUrl } from './attached-file.ts';

const describe = (bytes: Uint8Array | string, mime: string) => ({
  id: createHash('sha256').update(bytes).digest('hex'),
  mime,
  size: Buffer.from(bytes).length,
});

/**
 * Encoded, these bytes are 933,336 characters, which makes four pieces of at most 262,144.
 */
const PICTURE = randomBytes(700_000);
const ENCODED = PICTURE.toString('base64');

// Line breaks make the first piece decode short, so the text is stripped of them and read anew.
// The asterisk at 300,000 falls into the second piece and no stripping removes it.
test.each([
  ['a picture', `data:image/png;base64,${ENCODED}`, describe(PICTURE, 'image/png')],
  ['lines', `data:image/png;base64,${ENCODED.replace(/.{76}/g, '$&\r\n')}`, describe(PICTURE, 'image/png')],
  ['text', 'data:,a%20b', describe('a b', 'application/octet-stream')],
  ['nothing', 'data:text/plain;base64,', describe('', 'text/plain')],
  ['further parameters', 'data:text/plain;charset=utf-8,a', null],
  ['another address', 'file:///home/anna/a.png', null],
  ['a broken escape', 'data:text/plain,100%', null],
  ['broken base64', `data:image/png;base64,${ENCODED.slice(0, 300_000)}*${ENCODED.slice(300_000)}`, null],
])('a file is described by what its address carries: %s', async (_, url, file) => {
  expect(await fileFromDataUrl(url)).toEqual(file);
});
