/*
 * Drives the painted frames with a fake session, a fake capture and fake timers. What the fake
 * Chromium displays is in `shown`: `paint` changes it and tells the listener, `paintUntold` only
 * changes it, `tellLate` only tells. Stills read it and come back with the prefix "sharp", which
 * sets them apart from screencast pictures.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProtocolSession } from '../chromium/devtools-connection.ts';
import { createPaintedFrames, type PaintedFrames } from './painted-frames.ts';
import type { WebFrame } from './web-pages.ts';

const nobody = new AbortController().signal;
let session: ProtocolSession;
let frames: PaintedFrames;
let paint: (data: string) => void;
/** With too many pictures on their way Chromium tells of no other. */
let paintUntold: (data: string) => void;
/** It was painted a while ago. */
let tellLate: (data: string) => void;
let acknowledged: number;
let begun: number;
/** Each takes 50 ms, and Chromium paints what it shows once more for it. */
let stills: number;
/** Chromium has stopped to draw. */
let isBlind: boolean;

beforeEach(() => {
  // The clock is fake as well, so the pauses measured between pictures are exactly the time a test
  // advances.
  vi.useFakeTimers();
  acknowledged = 0;
  begun = 0;
  stills = 0;
  isBlind = false;
  let shown = '';
  paintUntold = (data) => {
    shown = data;
  };
  session = {
    async send(method: string) {
      if (method === 'Page.screencastFrameAck') acknowledged += 1;
      if (method !== 'Page.startScreencast') return;
      begun += 1;
      // The first start fails, so `begun` reaches 2 only when starting is tried again.
      if (begun === 1) throw new Error('Not attached to an active page');
    },
    on(_event: string, listener: (frame: { data: string; sessionId: number }) => void) {
      tellLate = (data) => listener({ data, sessionId: 1 });
      paint = (data) => {
        shown = data;
        tellLate(data);
      };
      return () => {};
    },
  } as unknown as ProtocolSession;
  frames = createPaintedFrames({
    async capture() {
      stills += 1;
      if (isBlind) return new Promise(() => {});
      const data = shown;
      // The same bytes arrive once more during the capture; only such a repeat lets the still be
      // remembered for that picture.
      paint(data);
      await new Promise((done) => setTimeout(done, 50));
      return `sharp ${data}`;
    },
    async onBlind() {
      isBlind = false;
      return true;
    },
  });
  frames.start(session);
});

afterEach(() => {
  frames.end();
  vi.useRealTimers();
});

const textOf = (frame: WebFrame | null) => frame?.base64;

test('a page that is shown while one document takes the place of another is painted, too', async () => {
  await vi.waitFor(() => expect(begun).toBe(2));
});

test('whoever draws late gets the newest picture, and Chromium is answered for each of them', async () => {
  for (const data of ['a', 'b', 'c', 'd']) paint(data);
  // Only "a" is answered at once; "b", "c" and "d" are held until a frame is handed over, which
  // makes 4.
  expect(acknowledged).toBe(1);
  const frame = await frames.next(0, nobody);
  expect(textOf(frame)).toBe('d');
  expect(acknowledged).toBe(4);
  const next = frames.next(frame?.number ?? 0, nobody);
  paint('e');
  expect(textOf(await next)).toBe('e');
  expect(acknowledged).toBe(5);
});

test('what a page painted last is seen in the end, also when nobody drew it for a while', async () => {
  for (const data of ['a', 'b', 'c']) paint(data);
  await vi.advanceTimersByTimeAsync(500);
  // Handing over "sharp c" answers the held pictures and so plans another still, whose repaint
  // brings "d" to light.
  paintUntold('d');
  const frame = await frames.next(0, nobody);
  expect(textOf(frame)).toBe('sharp c');
  const end = new AbortController();
  const next = frames.next(frame?.number ?? 0, end.signal);
  await vi.advanceTimersByTimeAsync(500);
  // If no frame came, this would turn the wait into null and fail the test instead of hanging it.
  end.abort();
  expect(textOf(await next)).toBe('sharp d');
});

test('a page at rest is sharp, and a caret that blinks in it takes no pictures after the first two', async () => {
  paint('caret');
  await vi.advanceTimersByTimeAsync(500);
  expect(textOf(await frames.next(0, nobody))).toBe('sharp caret');
  for (const data of ['none', 'caret', 'none', 'caret', 'none']) {
    paint(data);
    await vi.advanceTimersByTimeAsync(500);
    expect(textOf(await frames.next(0, nobody))).toBe(`sharp ${data}`);
  }
  // One still for "caret" and one for "none"; the later blinks find both remembered.
  expect(stills).toBe(2);
});

test('a page of another size is seen in it, though Chromium tells of no picture or of one more in the old', async () => {
  paint('old');
  await vi.advanceTimersByTimeAsync(500);
  const frame = await frames.next(0, nobody);
  frames.start(session);
  paintUntold('new');
  // The late "old" starts a still at once, but "new" is painted during it, so that still is
  // dropped and another follows after the rest.
  tellLate('old');
  await vi.advanceTimersByTimeAsync(500);
  expect(textOf(await frames.next(frame?.number ?? 0, nobody))).toBe('sharp new');
  const release = frames.hold();
  frames.start(session);
  const taken = stills;
  await vi.advanceTimersByTimeAsync(500);
  expect(stills).toBe(taken);
  // Releasing begins a still synchronously, so the count rises without any time passing.
  release();
  expect(stills).toBeGreaterThan(taken);
});

test('what Chromium no longer draws is noticed when the person does something, and seen once it draws again', async () => {
  paint('before');
  await vi.advanceTimersByTimeAsync(500);
  const frame = await frames.next(0, nobody);
  isBlind = true;
  paintUntold('after');
  frames.touched();
  const next = frames.next(frame?.number ?? 0, nobody);
  // The touch leads to a still after 1000 ms, which hangs; 5000 ms later `onBlind` runs, and the
  // next still takes 50 ms, about 6050 in all.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(textOf(await next)).toBe('sharp after');
});

test('whoever gives up, and whoever waits for a page that ends, gets none', async () => {
  const end = new AbortController();
  const given = frames.next(0, end.signal);
  end.abort();
  expect(await given).toBeNull();
  const waiting = frames.next(0, nobody);
  frames.end();
  expect(await waiting).toBeNull();
  // Once ended, a call gets null at once, since no frame would ever settle it.
  expect(await frames.next(0, nobody)).toBeNull();
});
