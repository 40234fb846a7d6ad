/*
 * Checks where a straight way meets the border of the page's area, and how the window's zoom
 * scales that area.
 */
import { expect, test } from 'vitest';
import { browserArea, crossing } from './cursor-frame.ts';

const AREA = { x: 20, y: 0, width: 100, height: 50 };

// The border belongs to the inside. From y 90 to 10 the way is -80 and the room -40, so the border
// is met halfway, at y 50.
test.each([
  { from: [10, 10], to: [30, 10], edge: [20, 10] },
  { from: [30, 10], to: [10, 10], edge: [20, 10] },
  { from: [20, 10], to: [10, 10], edge: [20, 10] },
  { from: [70, 90], to: [70, 10], edge: [70, 50] },
  { from: [25, 10], to: [30, 10], edge: null },
  { from: [10, 10], to: [130, 10], edge: null },
])('crosses the border once: $from to $to', ({ from, to, edge }) => {
  const point = ([x = 0, y = 0]: number[]) => ({ x, y });
  expect(crossing(point(from), point(to), AREA)).toEqual(edge && point(edge));
});

test('finds the page in a zoomed window', () => {
  const frame = { bounds: { x: 600, y: 80, width: 400, height: 500 }, appZoom: 1.25, pageZoom: 1 };
  expect(browserArea(frame)).toEqual({ x: 480, y: 64, width: 320, height: 400 });
  // Zero can't be divided by, so it counts as 1.
  expect(browserArea({ ...frame, appZoom: 0 })).toEqual(frame.bounds);
});
