/*
 * Keeps connector lines in step with the shapes that they join. Routing reads the two linked shape
 * ids, picks the pair of sides with the widest gap between the boxes, and rewrites both the site
 * numbers and the line's transform. Rerouting repeats this for each line of one shape, while
 * freeing cuts the links and leaves the geometry alone.
 */
import { type XmlElement, xml } from '../files/xml-tree.ts';
import type { Presentation, Slide } from './presentation.ts';
import { type Box, boxOf, shapeTree, shapeWith } from './shapes.ts';

/** The places where a line meets a shape, by the number that a file has for each. */
const SITES = { top: 0, left: 1, bottom: 2, right: 3 };
type Site = keyof typeof SITES;
/** Some shapes have more of them. */
const SITES_OF: Readonly<Record<string, typeof SITES>> = {
  ellipse: { top: 0, left: 2, bottom: 4, right: 6 },
  parallelogram: { top: 1, left: 5, bottom: 3, right: 2 },
};
interface Point {
  readonly x: number;
  readonly y: number;
}

/** Lays the line between the shapes that it joins, on the sides that face each other. */
export function routeConnector(presentation: Presentation, slide: Slide, connector: XmlElement): void {
  const links = connector.child('p:nvCxnSpPr')?.child('p:cNvCxnSpPr');
  const [start, end] = ['a:stCxn', 'a:endCxn'].map((name) => links?.child(name) ?? null);
  const geometry = connector.child('p:spPr');
  // A line that lacks one of its links keeps the geometry it has.
  if (!start || !end || !geometry) return;
  const [first, last] = [start, end].map((link) => shapeWith(slide, Number(link.get('id'))));
  if (!first || !last) return;
  const from = boxOf(presentation, slide.part, first);
  const to = boxOf(presentation, slide.part, last);
  const [leaves, arrives] = facingSides(from, to);
  // The number of a side depends on the shape: the right side is 3 on a rectangle but 6 on an
  // ellipse.
  start.set('idx', sitesOf(first)[leaves]);
  end.set('idx', sitesOf(last)[arrives]);
  const isStraight = geometry.child('a:prstGeom')?.get('prst') !== 'bentConnector3';
  const isUpright = !isStraight && (leaves === 'top' || leaves === 'bottom');
  // The transform must occur once and stand first in p:spPr, so the old one goes and the new one
  // is prepended.
  geometry.child('a:xfrm')?.remove();
  geometry.prepend(transformBetween(pointOn(from, leaves), pointOn(to, arrives), isUpright));
}

export function rerouteConnectorsOf(presentation: Presentation, slide: Slide, shapeId: number): void {
  for (const connector of shapeTree(slide.root).descendants('p:cxnSp')) {
    const joins = [...connector.descendants('a:stCxn', 'a:endCxn')].some((link) => Number(link.get('id')) === shapeId);
    if (joins) routeConnector(presentation, slide, connector);
  }
}

/** The lines stay where they are, as PowerPoint leaves them. */
export function freeConnectorsOf({ root }: Slide, shapeId: number): void {
  // The links are copied into an array first, so that removing them doesn't disturb the walk
  // through the tree.
  for (const link of [...shapeTree(root).descendants('a:stCxn', 'a:endCxn')]) {
    if (Number(link.get('id')) === shapeId) link.remove();
  }
}

const sitesOf = (shape: XmlElement) => SITES_OF[shape.child('p:spPr')?.child('a:prstGeom')?.get('prst') ?? ''] ?? SITES;

function facingSides(from: Box, to: Box): readonly [Site, Site] {
  const between = {
    right: to.left - (from.left + from.width),
    left: from.left - (to.left + to.width),
    bottom: to.top - (from.top + from.height),
    top: from.top - (to.top + to.height),
  };
  const opposite = { right: 'left', left: 'right', bottom: 'top', top: 'bottom' } as const;
  const sides = ['right', 'bottom', 'left', 'top'] as const;
  // The widest gap wins, and on a tie the side that comes first in the list. From a box at left 0
  // to one at left 300 with the same top, both 100 wide, right is 200 and left is -400, so the
  // line runs from the right side to the left side.
  const side = sides.reduce((best, one) => (between[one] > between[best] ? one : best));
  return [side, opposite[side]];
}

function pointOn({ left, top, width, height }: Box, site: Site): Point {
  const x = { left, right: left + width, top: left + width / 2, bottom: left + width / 2 }[site];
  const y = { top, bottom: top + height, left: top + height / 2, right: top + height / 2 }[site];
  return { x: Math.round(x), y: Math.round(y) };
}

/** A bent line begins sideways; one that begins up or down is the same turned by a quarter. */
function transformBetween(start: Point, end: Point, isUpright: boolean): XmlElement {
  const [width, height] = [Math.abs(end.x - start.x), Math.abs(end.y - start.y)];
  const [left, top] = [Math.min(start.x, end.x), Math.min(start.y, end.y)];
  const transform = xml('<a:xfrm><a:off/><a:ext/></a:xfrm>');
  // After a quarter turn clockwise, the line's own across points down the slide and its own down
  // points left. So an end above the start asks for flipH, and an end to the right of it for
  // flipV.
  const [flipsAcross, flipsDown] = isUpright ? [end.y < start.y, end.x > start.x] : [end.x < start.x, end.y < start.y];
  if (isUpright) transform.set('rot', 5_400_000);
  if (flipsAcross) transform.set('flipH', 1);
  if (flipsDown) transform.set('flipV', 1);
  // The file gives the box as it is before turning about its centre, so width and height swap
  // while the centre stays. For a span 200 wide and 100 high the shift is 50: the box moves 50
  // right and 50 up and measures 100 by 200.
  const shift = isUpright ? Math.round((width - height) / 2) : 0;
  transform
    .child('a:off')
    ?.set('x', left + shift)
    .set('y', top - shift);
  transform
    .child('a:ext')
    ?.set('cx', isUpright ? height : width)
    .set('cy', isUpright ? width : height);
  return transform;
}
