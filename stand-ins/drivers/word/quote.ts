import { escapeXml, type XmlElement } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';
import {
  type DocumentText,
  isOwn,
  type LayerParagraph,
  type Obstacle,
  type Paragraph,
  type Piece,
  readDocumentText,
  readLayer,
  type TextLayer,
  textOfNode,
} from './document-text.ts';

/** Text that an operation names, found in the document. */
export interface Quote {
  readonly layer: TextLayer;
  readonly paragraph: LayerParagraph;
  /** The paragraph of the file that stands at the address. */
  readonly member: Paragraph;
  readonly start: number;
  readonly end: number;
}

interface Named {
  readonly paragraph: number;
  readonly expected: string;
}

/**
 * Finds a quote in the first of the layers in which it stands.
 * @param namesParagraph The quote only says which paragraph is meant, so it may occur there more than once.
 */
export function findQuote(
  text: DocumentText,
  layers: readonly TextLayer[],
  { paragraph: address, expected }: Named,
  namesParagraph = false,
): Quote {
  for (const layer of layers) {
    const paragraph = readLayer(text, layer).find(({ start }) => start === address);
    const at = paragraph?.text.indexOf(expected) ?? -1;
    if (!paragraph || at < 0 || (expected === '' && paragraph.text !== '')) continue;
    if (expected !== '' && !namesParagraph && paragraph.text.includes(expected, at + 1)) {
      throw new OperationFailure('ambiguous_text', 'The quoted text occurs in that paragraph more than once.');
    }
    const member = paragraph.members.find(({ start }) => start === address);
    if (member) return { layer, paragraph, member, ...placeOf(paragraph, at, at + expected.length) };
  }
  throw new OperationFailure('expected_text_not_found', `The quoted text is not in the paragraph at ${address}.`);
}

/** Where a part of a paragraph's text stands in the document. */
export function placeOf({ pieces, start: address }: LayerParagraph, from: number, to: number) {
  let start = address;
  let end = address;
  let offset = 0;
  for (const piece of pieces) {
    const next = offset + piece.text.length;
    if (offset <= from && from < next) start = piece.start + from - offset;
    if (offset < to && to <= next) end = piece.start + to - offset;
    offset = next;
  }
  return { start, end };
}

const OBSTACLE_NAMES: Readonly<Record<Exclude<Obstacle, 'comment'>, string>> = {
  field: 'a field',
  hidden: 'hidden text',
  object: 'an object, such as a picture',
  note: 'the mark of a footnote',
  locked: 'text that is locked against changes',
};

/** Refuses a quote that runs over a pending change of somebody else, or over what an edit would damage. */
export function checkWay({ layer, paragraph, start, end }: Quote, obstacles: readonly Obstacle[]): void {
  const isInside = (piece: Piece) =>
    piece.text ? piece.start < end && piece.end > start : piece.start > start && piece.start < end;
  const isForeign = (change: XmlElement | null) => change !== null && !(layer === 'own' && isOwn(change));
  const holdsWhole = start === end;
  for (const member of paragraph.members) {
    const endsInside = member.end >= start && member.end < end;
    const pieces = member.pieces.filter((piece) => holdsWhole || isInside(piece));
    if (endsInside || (!holdsWhole && pieces.some((piece) => isForeign(piece.inserted) || isForeign(piece.deleted)))) {
      throw new OperationFailure('revision_in_the_way', 'The quoted text overlaps a pending change.');
    }
    const obstacle = pieces.map((piece) => piece.obstacle).find((one) => one !== null && obstacles.includes(one));
    if (obstacle === 'comment') {
      if (holdsWhole) continue;
      throw new OperationFailure('revision_in_the_way', "The quoted text runs over a comment's mark.");
    }
    if (obstacle) throw new OperationFailure('unsupported_paragraph', `That place holds ${OBSTACLE_NAMES[obstacle]}.`);
  }
}

/** Splits the runs at both ends of a place. Answers with its pieces, whose runs hold nothing else. */
export function isolate(root: XmlElement, { start, end }: { readonly start: number; readonly end: number }): Piece[] {
  const read = () => readDocumentText(root).paragraphs.flatMap(({ pieces }) => pieces);
  const before = read();
  // The end first: the beginning of a text keeps its place when the rest is taken off.
  const splits = [end, start].flatMap((position) => {
    const piece = before.find((one) => one.start < position && one.end > position);
    return piece ? [{ node: piece.node, offset: position - piece.start }] : [];
  });
  for (const { node, offset } of splits) splitText(node, offset);
  const pieces = splits.length > 0 ? read() : before;
  const inside = pieces.filter((piece) => piece.text && piece.start >= start && piece.end <= end);
  for (const run of runsOf(inside)) {
    const covered = new Set(inside.map(({ node }) => node));
    const nodes = run.elements.filter(({ name }) => name !== 'w:rPr');
    const first = nodes.findIndex((node) => covered.has(node));
    const last = nodes.findLastIndex((node) => covered.has(node));
    if (first > 0) run.before(emptyRunLike(run).append(...nodes.slice(0, first)));
    if (last < nodes.length - 1) run.after(emptyRunLike(run).append(...nodes.slice(last + 1)));
  }
  return inside;
}

export const runsOf = (pieces: readonly Piece[]) => [...new Set(pieces.map(({ run }) => run))];

function emptyRunLike(run: XmlElement): XmlElement {
  const copy = run.clone();
  for (const node of copy.elements) if (node.name !== 'w:rPr') node.remove();
  return copy;
}

function splitText(node: XmlElement, offset: number): void {
  const text = textOfNode(node);
  const rest = node.clone();
  node.after(rest);
  setText(node, text.slice(0, offset));
  setText(rest, text.slice(offset));
}

function setText(node: XmlElement, text: string): void {
  node.children.splice(0, node.children.length, escapeXml(text));
  node.set('xml:space', 'preserve');
}
