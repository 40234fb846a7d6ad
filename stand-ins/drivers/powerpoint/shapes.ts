/*
 * Finds shapes in a slide's XML, identifies them and reads or sets where they stand. Slides,
 * layouts and masters share one tree structure, so the same functions serve them. A shape that is
 * a placeholder may leave out its position, which is then looked up in the layout and after that
 * in the master; modelsOf finds those counterparts and boxOf takes the first position among them.
 * Boxes are in EMU, and callers convert them to and from points.
 */
import { type XmlElement, xml } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';
import type { Presentation, Slide } from './presentation.ts';

/**
 * An inch has 914,400 EMU and 72 points.
 */
export const EMU_PER_POINT = 12_700;
/**
 * The file takes whole numbers, hence the rounding.
 */
export const toEmu = (points: number) => Math.round(points * EMU_PER_POINT);
/**
 * Two decimals keep the numbers readable but lose a little: 100,000 EMU reads as 7.87 points,
 * which toEmu turns into 99,949.
 */
export const toPoints = (emu: number) => Math.round((emu / EMU_PER_POINT) * 100) / 100;

/** In the file's own units. */
export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

const SHAPES = ['p:sp', 'p:pic', 'p:cxnSp', 'p:graphicFrame', 'p:grpSp'];
/**
 * Each kind of shape keeps its name, id and placeholder under an element of its own, so a new
 * entry in SHAPES needs its partner here.
 */
const PROPERTIES = ['p:nvSpPr', 'p:nvPicPr', 'p:nvCxnSpPr', 'p:nvGraphicFramePr', 'p:nvGrpSpPr'];

export const shapeTree = (root: XmlElement): XmlElement => {
  const tree = root.child('p:cSld')?.child('p:spTree');
  if (!tree) throw new Error('The file is damaged: a slide has no shapes.');
  return tree;
};
/**
 * Direct children only: what stands in a group is reached by calling this again with the group.
 */
export const shapesIn = (parent: XmlElement) => parent.elements.filter(({ name }) => SHAPES.includes(name));

const propertiesOf = (shape: XmlElement) => shape.elements.find(({ name }) => PROPERTIES.includes(name));
export const nameElement = (shape: XmlElement) => propertiesOf(shape)?.child('p:cNvPr') ?? null;
/**
 * NaN for a shape without a name element, which equals no id that is searched for.
 */
export const shapeIdOf = (shape: XmlElement) => Number(nameElement(shape)?.get('id'));

/** What the shape is in its layout, such as the title; null for a shape of its own. */
export const placeholderOf = (shape: XmlElement) => propertiesOf(shape)?.child('p:nvPr')?.child('p:ph') ?? null;

/**
 * Looks inside groups too, unlike shapesIn. If an id occurs twice, the first one found wins.
 */
export function shapeWith({ root }: Slide, shapeId: number): XmlElement | null {
  for (const shape of shapeTree(root).descendants(...SHAPES)) if (shapeIdOf(shape) === shapeId) return shape;
  return null;
}

export function findShape(slide: Slide, shapeId: number): XmlElement {
  const shape = shapeWith(slide, shapeId);
  if (!shape) throw new OperationFailure('not_found', `Slide ${slide.slideId} has no shape ${shapeId}.`);
  return shape;
}

/**
 * One more than the highest id, without filling gaps: 1, 4 and 7 give 8. Add the new shape before
 * asking again, or the same id comes back.
 */
export function freeShapeId({ root }: Slide): number {
  let last = 1;
  for (const named of root.descendants('p:cNvPr')) last = Math.max(last, Number(named.get('id')));
  return last + 1;
}

/** Where a shape says itself where it is. */
const ownTransform = (shape: XmlElement) =>
  shape.child('p:xfrm') ?? (shape.child('p:spPr') ?? shape.child('p:grpSpPr'))?.child('a:xfrm') ?? null;

/** The shape's place in the layout, then in the master: each says only what differs. */
export function modelsOf({ parts }: Presentation, part: string, shape: XmlElement): readonly XmlElement[] {
  const place = placeholderOf(shape);
  if (!place) return [];
  const models: XmlElement[] = [];
  const layout = parts.related(part, 'slideLayout');
  // When `part` is a layout itself, it has no layout above it and leads straight to its master.
  const master = parts.related(layout ?? part, 'slideMaster');
  const type = kindOfPlace(place);
  for (const model of [layout, master]) {
    if (model === null) continue;
    const places = shapesIn(shapeTree(parts.xml(model)));
    // A layout can have two body places, told apart by `idx`, so an exact match goes before one of
    // the same kind. In the master only the kind counts.
    const found =
      places.find((one) => model === layout && isSamePlace(placeholderOf(one), place)) ??
      places.find((one) => kindOfPlace(placeholderOf(one)) === type);
    if (found) models.push(found);
  }
  return models;
}

const isSamePlace = (one: XmlElement | null, other: XmlElement) =>
  one !== null && (one.get('idx') ?? '0') === (other.get('idx') ?? '0') && kindOfPlace(one) === kindOfPlace(other);

/** Masters have one place for each kind of text. */
export function kindOfPlace(place: XmlElement | null): string | null {
  // A null kind matches nothing in modelsOf, which leaves out the shapes that aren't places.
  if (!place) return null;
  const type = place.get('type') ?? 'obj';
  if (type === 'ctrTitle') return 'title';
  return ['obj', 'subTitle', 'body', 'chart', 'tbl', 'pic', 'clipArt', 'dgm', 'media'].includes(type) ? 'body' : type;
}

export function boxOf(presentation: Presentation, part: string, shape: XmlElement): Box {
  // The nearest position is taken whole, not mixed from several levels. If none is found, or a
  // measure is missing, the value is 0.
  const transform = [shape, ...modelsOf(presentation, part, shape)].map(ownTransform).find((found) => found !== null);
  const measure = (element: string, attribute: string) => Number(transform?.child(element)?.get(attribute) ?? 0);
  return {
    left: measure('a:off', 'x'),
    top: measure('a:off', 'y'),
    width: measure('a:ext', 'cx'),
    height: measure('a:ext', 'cy'),
  };
}

/**
 * Takes whole EMU. A placeholder without a position gets one of its own here and from then on no
 * longer follows its layout.
 */
export function setBox(shape: XmlElement, { left, top, width, height }: Box): void {
  let transform = ownTransform(shape);
  if (!transform) {
    transform = xml('<a:xfrm><a:off/><a:ext/></a:xfrm>');
    // The schema wants the position before the geometry and the fill, so it goes first.
    shape.child('p:spPr')?.prepend(transform);
  }
  transform.child('a:off')?.set('x', left).set('y', top);
  transform.child('a:ext')?.set('cx', width).set('cy', height);
}

export const tableOf = (shape: XmlElement) => shape.child('a:graphic')?.child('a:graphicData')?.child('a:tbl') ?? null;

/** The name of the part that holds the chart's data. */
export function chartPartOf({ parts }: Presentation, part: string, shape: XmlElement): string | null {
  // Relation ids count only within one part, so `part` must be the one the shape stands in.
  const id = shape.child('a:graphic')?.child('a:graphicData')?.child('c:chart')?.get('r:id');
  return (id && parts.relations(part).find((relation) => relation.id === id)?.part) || null;
}
