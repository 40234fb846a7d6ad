/*
 * Tries `AppSpirit` in a real browser, with fakes for the frame, the crossing and the arrival.
 * `open` decides whether the page takes the spirit, and cleans up after the test.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Point } from '../../shared/cursor-frame.ts';
import { AppSpirit } from './app-spirit.ts';

/**
 * The page begins at x 600, so a way from 400 to 700 at height 300 leaves the app at 600, 300.
 */
const FRAME = { bounds: { x: 600, y: 0, width: 400, height: 600 }, appZoom: 1, pageZoom: 1 };

function open(enters: boolean) {
  const mount = document.body.appendChild(document.createElement('div'));
  let arrive = (_: Point) => {};
  const spirit = new AppSpirit(mount, {
    frame: async () => FRAME,
    cross: async () => (enters ? { x: 0, y: 300 } : null),
    onArrive(listener) {
      arrive = listener;
      return () => {};
    },
  });
  onTestFinished(() => {
    spirit.destroy();
    // `destroy` has to take out all that was put into the mount.
    expect(mount.childElementCount).toBe(0);
    mount.remove();
  });
  return { mount, spirit, arrive: (at: Point) => arrive(at) };
}

test('comes over from the page, and goes back there', async () => {
  const { mount, spirit, arrive } = open(true);
  // Before it has appeared there is nothing to send across, and nothing is drawn.
  expect([await spirit.intoBrowser({ x: 700, y: 300 }), spirit.at(), mount.childElementCount]).toEqual([null, null, 0]);
  arrive({ x: 600, y: 300 });
  await vi.waitFor(() => expect(spirit.arrived()?.x).toBeCloseTo(600, 0), 15_000);
  await spirit.play({ primitive: 'click', target: { x: 400, y: 300 } });
  const crossed = await spirit.intoBrowser({ x: 700, y: 300 });
  expect(crossed).toEqual({
    left: { x: expect.closeTo(600, 0), y: expect.closeTo(300, 0) },
    entered: { x: 0, y: 300 },
  });
  expect(spirit.at()).toBeNull();
});

test('comes back when the page does not take it', async () => {
  const { spirit } = open(false);
  await spirit.play({ primitive: 'show', target: { x: 500, y: 300 } });
  // The refused crossing gives null, but the spirit stays in the app at its old height.
  expect(await spirit.intoBrowser({ x: 700, y: 300 })).toBeNull();
  expect(spirit.at()?.y).toBeCloseTo(300, 0);
});
