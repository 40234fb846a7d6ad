/*
 * Checks the message code against bytes recorded from `gdbus`, so reading and writing are each
 * measured by another program's output and not by one another. The first test decodes the
 * recording one byte short and with more bytes behind it; the second encodes the same values and
 * compares them with the recording's tail.
 */
import { expect, test } from 'vitest';
import { decodeMessage } from './bus-message.ts';
import { encode } from './wire-format.ts';

/** What `gdbus` sends for a notification with texts, numbers, a list and values of several types. */
const RECORDED = Buffer.from(
  `bAEAAawAAAADAAAAnwAAAAEBbwAeAAAAL29yZy9mcmVlZGVza3RvcC9Ob3RpZmljYXRpb25zAAACAXMAHQAAAG9yZy5mcmVlZGVza3RvcC5Ob3RpZmlj
  YXRpb25zAAAABgFzAB0AAABvcmcuZnJlZWRlc2t0b3AuTm90aWZpY2F0aW9ucwAAAAgBZwANc3Vzc3Nhc2F7c3Z9aQAAAAAAAAMBcwAGAAAATm90aWZ5
  AAAHAAAAT3J2YW50YQAAAAAAAAAAAAAAAAAMAAAA0JPQvtGC0L7QstC+AAAAAAoAAADQntGC0LLQtdGCAAARAAAABwAAAGRlZmF1bHQAAAAAAAAAAABP
  AAAABwAAAHVyZ2VuY3kAAXkAAQgAAAByZXNpZGVudAABYgABAAAAAAAAAAUAAABpbWFnZQAGKGlpYXkpAAAAAAAAAAEAAAACAAAAAwAAAAECAwD/////`,
  'base64',
);
const BODY_BYTES = 172;
const BODY = [
  'Orvanta',
  0,
  '',
  'Готово',
  'Ответ',
  ['default', ''],
  [
    ['urgency', { signature: 'y', value: 1 }],
    ['resident', { signature: 'b', value: true }],
    ['image', { signature: '(iiay)', value: [1, 2, [1, 2, 3]] }],
  ],
  -1,
];

test('reads a message as another program wrote it, however it is cut', () => {
  expect(decodeMessage(RECORDED.subarray(0, -1))).toBeNull();
  // The 20 bytes that follow must be neither read into the message nor counted in its length.
  const read = decodeMessage(Buffer.concat([RECORDED, RECORDED.subarray(0, 20)]));
  expect(read?.length).toBe(RECORDED.length);
  expect(read?.message).toMatchObject({
    kind: 'call',
    serial: 3,
    member: 'Notify',
    destination: 'org.freedesktop.Notifications',
    body: BODY,
  });
});

test('writes the same bytes as another program', () => {
  // The body can be encoded alone because in a message it begins at a multiple of 8, so the
  // padding falls alike.
  expect(encode('susssasa{sv}i', BODY)).toEqual(RECORDED.subarray(-BODY_BYTES));
});
