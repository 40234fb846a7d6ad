/*
 * Loads the worker's code into the test's own window and checks that a broken picture doesn't end
 * its loop.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import './draw-frames.ts';

test('a frame that can’t be drawn is asked for once more', async () => {
  const drawn = new OffscreenCanvas(3, 2);
  drawn.getContext('2d');
  const picture = await drawn.convertToBlob();
  // The loop asks ahead before it decodes, so the endless answer goes to that request and the
  // picture to the one after the failure.
  const frames = [new Response('cut off'), new Promise(() => {}), new Response(picture)];
  const fetched = vi.spyOn(window, 'fetch').mockImplementation(async () => {
    return (frames.shift() ?? new Promise(() => {})) as Promise<Response>;
  });
  onTestFinished(() => fetched.mockRestore());
  const canvas = new OffscreenCanvas(1, 1);
  dispatchEvent(new MessageEvent('message', { data: { canvas, tabId: 'tab-1' } }));
  await expect.poll(() => [canvas.width, canvas.height]).toEqual([3, 2]);
});
