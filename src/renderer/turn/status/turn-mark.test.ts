/*
 * Tests the mark's motion as plain data: the functions get made-up times, and no component or
 * timer takes part.
 */
import { expect, test } from 'vitest';
import { eased, markCourse, markFrame, onCourse } from './turn-mark.tsx';

const working = markCourse('animated', false);
const pulsing = { amplitude: 1, speed: 1, offset: 0 };

test('a pulse goes to the deepest frame and back within two seconds', () => {
  // At 250 ms the wave stands at about 0.15, which times 5 rounds to frame 1.
  const times = [0, 250, 600, 750, 1000, 1400, 2000];
  expect(times.map((time) => markFrame(pulsing, time))).toEqual([0, 1, 3, 4, 5, 3, 0]);
});

test('a mark that slows down goes on from where it is', () => {
  // Halving the speed at 10,750 ms adds an offset of 5,375, so the phase stays the same at that
  // moment.
  const slower = onCourse(pulsing, markCourse('dim', false), 10_750);
  expect(markFrame(slower, 10_750)).toBe(markFrame(pulsing, 10_750));
  expect(markFrame(slower, 11_250)).toBe(5);
});

test('a mark comes to rest within 400 ms, or at once when the turn is over', () => {
  let motion = onCourse(pulsing, markCourse('frozen', false), 1000);
  // 24 steps of 16 ms make 384 of the 400 ms, which leaves an amplitude of 0.04.
  for (let frame = 0; frame < 24; frame++) motion = eased(motion, markCourse('frozen', false), 16);
  expect(motion.amplitude).toBeGreaterThan(0);
  expect(eased(motion, markCourse('frozen', false), 5000).amplitude).toBe(0);
  expect(onCourse(pulsing, markCourse('static', false), 1000).amplitude).toBe(0);
  // After a pause the pulse grows on instead of jumping.
  expect(eased({ ...pulsing, amplitude: 0 }, working, 5000).amplitude).toBeLessThan(0.2);
});
