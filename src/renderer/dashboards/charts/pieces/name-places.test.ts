/*
 * Tries a lone name in four settings, each of which leaves a different side of its mark as the
 * cheapest.
 */
import { expect, test } from 'vitest';
import { type Side, type Spot, sidesOfNames } from './name-places.ts';

const room = { left: 0, top: 0, right: 300, bottom: 200 };
const at = (x: number, y: number, radius = 5): Spot => ({ x, y, radius });
const NAMED = at(150, 100);

// At x 290 with radius 5, a name on the right would start at 300, wholly outside the room, so left
// wins.
test.each<[string, Spot, Spot[], [Spot, Spot][], Side]>([
  ['stands right of a mark that is alone', NAMED, [], [], 'right'],
  ['leaves the chart at no edge', at(290, 100), [], [], 'left'],
  ['covers no other mark', NAMED, [at(185, 100, 20), at(115, 100, 20)], [], 'top'],
  [
    'lies on no line',
    NAMED,
    [],
    [
      [NAMED, at(290, 100)],
      [NAMED, at(10, 100)],
      [NAMED, at(150, 10)],
    ],
    'bottom',
  ],
])('a name %s', (_, named, others, lines, side) => {
  // The mark goes in among the spots as the same object, since identity is what exempts it from
  // its own name's cost.
  const sides = sidesOfNames(new Map([[named, 'Тверская']]), { room, spots: [named, ...others], lines });
  expect(sides.get(named)).toBe(side);
});
