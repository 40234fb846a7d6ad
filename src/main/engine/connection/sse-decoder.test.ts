/*
 * Runs the decoder over one stream cut at each possible piece size, and over a frame longer than
 * its limit. The cuts also fall inside line ends and blank lines, where the decoder has to carry
 * state from one push to the next.
 */
import { expect, test } from 'vitest';
import { SseDecoder } from './sse-decoder.ts';

const STREAM = [
  ': a comment\n\n',
  'event: message\ndata: {"a":1}\n\n',
  'data:one space is dropped\ndata:  but not two\n\n',
  'id: 7\n\n',
  'data: "привет"\r\n\r\n',
  'data: last\n\n\n',
  'data: unfinished',
].join('');
const PAYLOADS = ['{"a":1}', 'one space is dropped\n but not two', '"привет"', 'last'];

test('gives the same frames however the stream is cut', () => {
  for (let size = 1; size <= STREAM.length; size++) {
    const decoder = new SseDecoder();
    const payloads: (string | null)[] = [];
    for (let at = 0; at < STREAM.length; at += size) payloads.push(...decoder.push(STREAM.slice(at, at + size)));
    expect(payloads, `in pieces of ${size}`).toEqual(PAYLOADS);
  }
});

test('keeps nothing of a frame that is too long, and goes on after it', () => {
  const decoder = new SseDecoder(10);
  // With a limit of 10, `data: too` (9) is still kept; ` long by far` makes it 21, and the frame
  // ends as null.
  const pieces = ['data: a', '\n\ndata: too', ' long by far', ', and', ' more\n', '\ndata: b\n\n'];
  expect(pieces.flatMap((piece) => decoder.push(piece))).toEqual(['a', null, 'b']);
});
