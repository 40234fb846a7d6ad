import { setImmediate } from 'node:timers/promises';

const SLICE_MS = 5;

let sliceBegan = 0;
let line: Promise<void> = Promise.resolve();

/**
 * Stands between the pieces of long work: once they have taken a few milliseconds, the window's requests come first.
 * Works that run at the same time go on one after another, so that their pieces don't add up.
 */
export async function breathe(): Promise<void> {
  if (performance.now() - sliceBegan < SLICE_MS) return;
  line = line.then(() => setImmediate());
  await line;
  sliceBegan = performance.now();
}
