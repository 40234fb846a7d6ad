/*
 * Sends an event stream through `EventSplice` in pieces of several sizes and inserts a notice
 * after each piece. Small pieces cut through characters and empty lines alike.
 */
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { EventSplice } from './event-splice.ts';

const NOTICE = 'event: message\ndata: {"method":"новость"}\n\n';
const STREAM = 'data: Привет\r\n\r\ndata: 1\n\n\n\ndata: два\r\rdata: 😀\r\n\r\ndata: unfinished';

test.each([1, 2, 3, 5, 8, 1000])('puts an event between whole ones, in pieces of %i bytes', async (size) => {
  const splice = new EventSplice();
  const passed = text(splice);
  const bytes = Buffer.from(STREAM);
  for (let place = 0; place < bytes.length; place += size) {
    splice.write(bytes.subarray(place, place + size));
    expect(splice.insert({ method: 'новость' })).toBe(true);
  }
  splice.end();
  const heard = await passed;
  expect(splice.insert({})).toBe(false);
  expect(heard.replaceAll(NOTICE, '')).toBe(STREAM);
  const untouched = heard.split(NOTICE).slice(0, -1);
  // Two notices in a row leave an empty stretch, which is fine. The rest after the last notice is
  // dropped, as it holds the unfinished event.
  expect(untouched.filter((events) => events !== '' && !/(\r\n\r\n|\n\n|\r\r)$/.test(events))).toEqual([]);
});
