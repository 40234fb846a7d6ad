import { LABEL_LINE_HEIGHT, textWidth } from './labels.ts';

/** A mark on the plot, in pixels. */
export interface Spot {
  readonly x: number;
  readonly y: number;
  readonly radius: number;
}

interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

const SIDES = ['right', 'left', 'top', 'bottom'] as const;
export type Side = (typeof SIDES)[number];

/** Between a mark and its name, in pixels. */
const DISTANCE = 5;
/** So many parts of a line are looked at. */
const LINE_PARTS = 24;
/** What a name must not cover, by how much that would hurt. */
const WEIGHTS = { edge: 100, name: 30, spot: 10, line: 3 };

function boxBeside({ x, y, radius }: Spot, width: number, side: Side, room: Box): Box {
  const away = radius + DISTANCE;
  // Labels that would leave the chart are moved back into it.
  const centred = Math.min(x - width / 2, room.right - width);
  const left = { right: x + away, left: x - away - width, top: centred, bottom: centred }[side];
  const middle = y - LABEL_LINE_HEIGHT / 2;
  const top = { right: middle, left: middle, top: y - away - LABEL_LINE_HEIGHT, bottom: y + away }[side];
  return { left, top, right: left + width, bottom: top + LABEL_LINE_HEIGHT };
}

/** As a part of the first. */
function covered(one: Box, other: Box): number {
  const width = Math.min(one.right, other.right) - Math.max(one.left, other.left);
  const height = Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top);
  return (Math.max(0, width) * Math.max(0, height)) / ((one.right - one.left) * (one.bottom - one.top));
}

const isInside = ({ x, y }: Pick<Spot, 'x' | 'y'>, { left, top, right, bottom }: Box) =>
  x > left && x < right && y > top && y < bottom;

const boxOf = ({ x, y, radius }: Spot): Box => ({
  left: x - radius,
  top: y - radius,
  right: x + radius,
  bottom: y + radius,
});

/** Points along a line from one mark to the next. */
const partsOf = ([from, to]: readonly [Spot, Spot]) =>
  Array.from({ length: LINE_PARTS }, (_, part) => {
    const share = (part + 0.5) / LINE_PARTS;
    return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
  });

interface Surroundings {
  /** Where names may stand. */
  readonly room: Box;
  readonly spots: readonly Spot[];
  readonly lines: readonly (readonly [Spot, Spot])[];
}

/** On which side of its mark each name covers the least. */
export function sidesOfNames(
  names: ReadonlyMap<Spot, string>,
  { room, spots, lines }: Surroundings,
): ReadonlyMap<Spot, Side> {
  const marks = spots.map((spot) => ({ spot, box: boxOf(spot) }));
  const parts = lines.map(partsOf);
  const placed: Box[] = [];
  const sides = new Map<Spot, Side>();
  for (const [spot, name] of names) {
    const width = textWidth(name);
    const costOf = (box: Box) =>
      WEIGHTS.edge * (1 - covered(box, room)) +
      WEIGHTS.name * placed.reduce((sum, other) => sum + covered(box, other), 0) +
      WEIGHTS.spot * marks.reduce((sum, other) => sum + (other.spot === spot ? 0 : covered(box, other.box)), 0) +
      WEIGHTS.line * parts.filter((line) => line.some((part) => isInside(part, box))).length;
    const places = SIDES.map((side) => ({ side, box: boxBeside(spot, width, side, room) }));
    const best = places.reduce((found, place) => (costOf(place.box) < costOf(found.box) ? place : found));
    placed.push(best.box);
    sides.set(spot, best.side);
  }
  return sides;
}
