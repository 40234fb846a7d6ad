import { ASSISTANT_AUTHOR } from '../../../src/contract/word-driver.ts';
import type { XmlElement } from '../files/xml-tree.ts';

/** What stands around a text: pending changes that put it there or take it away. */
interface Pending {
  readonly inserted: XmlElement | null;
  readonly deleted: XmlElement | null;
}

/** Why a text can't be replaced, or what stands in the text without being one. */
export type Obstacle = 'field' | 'hidden' | 'object' | 'note' | 'locked' | 'comment';

/** The text of one element of a run. */
export interface Piece extends Pending {
  /** Empty for what is no text. */
  readonly text: string;
  /** Counted in characters from the document's start, pending changes and the ends of paragraphs included. */
  readonly start: number;
  readonly end: number;
  readonly run: XmlElement;
  readonly node: XmlElement;
  readonly obstacle: Obstacle | null;
}

/** `inserted` and `deleted` are those of its end: without it, the text runs on into the next paragraph. */
export interface Paragraph extends Pending {
  readonly element: XmlElement;
  readonly pieces: readonly Piece[];
  readonly start: number;
  /** Where its end stands. */
  readonly end: number;
  /** Whether a paragraph follows into which its text could run on. */
  readonly runsOn: boolean;
  /** Whether a field begins before it and ends in it or later, such as a table of contents. */
  readonly startsInField: boolean;
  readonly endsInField: boolean;
  readonly isLocked: boolean;
}

/** A comment's place. */
export interface Anchor {
  start: number;
  end: number;
}

export interface DocumentText {
  readonly paragraphs: readonly Paragraph[];
  /** Pending changes of a table's or a section's look. */
  readonly layoutChanges: readonly { readonly change: XmlElement; readonly position: number }[];
  /** By the comments' ids. */
  readonly anchors: ReadonlyMap<string, Anchor>;
}

const TEXT_OF_NODE: Readonly<Record<string, string>> = {
  'w:tab': '\t',
  'w:ptab': '\t',
  'w:cr': '\v',
  'w:noBreakHyphen': '\u001e',
  'w:softHyphen': '\u001f',
};
/** Nothing that a reader would see. */
const SILENT_NODES = new Set(['w:rPr', 'w:lastRenderedPageBreak', 'w:instrText', 'w:delInstrText', 'w:annotationRef']);
const NOTES = new Set(['w:footnoteReference', 'w:endnoteReference']);
const INSERTIONS = new Set(['w:ins', 'w:moveTo']);
const DELETIONS = new Set(['w:del', 'w:moveFrom']);
/** Hold text inside a paragraph, beside runs. */
const WRAPPERS = new Set(['w:hyperlink', 'w:smartTag', 'w:customXml', 'w:dir', 'w:bdo', 'w:sdt', 'w:sdtContent']);
const MATHS = new Set(['m:oMath', 'm:oMathPara']);
const BLOCKS = new Set(['w:p', 'w:tbl', 'w:sdt', 'w:customXml']);
const BLOCK_HOLDERS = new Set([...BLOCKS, 'w:sdtContent', 'w:tr', 'w:tc', ...INSERTIONS, ...DELETIONS]);

/** Reads the main text in its order, tables included. */
export function readDocumentText(root: XmlElement): DocumentText {
  const paragraphs: Paragraph[] = [];
  const layoutChanges: { change: XmlElement; position: number }[] = [];
  const anchors = new Map<string, Anchor>();
  let position = 0;
  /** Fields that are open, the innermost last: whether their result has begun. */
  const fields: boolean[] = [];

  function walkBlocks(holder: XmlElement, around: Pending, isLocked: boolean): void {
    const { elements } = holder;
    for (const [index, element] of elements.entries()) {
      if (element.name === 'w:p') {
        let next = index + 1;
        while (next < elements.length && !BLOCKS.has(elements[next]?.name ?? '')) next += 1;
        readParagraph(element, around, elements[next]?.name === 'w:p', isLocked);
      } else if (BLOCK_HOLDERS.has(element.name)) {
        const own = element.name === 'w:tr' ? pendingOf(element.child('w:trPr')) : pendingAround(element, around);
        walkBlocks(element, { ...around, ...given(own) }, isLocked || locksText(element));
      } else if (element.name.endsWith('Pr')) {
        const changes = element.elements.filter(({ name }) => name.endsWith('Change'));
        layoutChanges.push(...changes.map((change) => ({ change, position })));
      } else noteAnchor(element);
    }
  }

  function readParagraph(element: XmlElement, around: Pending, runsOn: boolean, isLocked: boolean): void {
    const start = position;
    const startsInField = fields.length > 0;
    const pieces: Piece[] = [];
    walkInline(element, { pending: around, isField: false, isLocked, pieces });
    const mark = { ...around, ...given(pendingOf(element.child('w:pPr')?.child('w:rPr') ?? null)) };
    const endsInField = fields.length > 0;
    paragraphs.push({ element, pieces, start, end: position, runsOn, startsInField, endsInField, isLocked, ...mark });
    position += 1;
  }

  interface Inline {
    readonly pending: Pending;
    readonly isField: boolean;
    readonly isLocked: boolean;
    readonly pieces: Piece[];
  }

  function walkInline(holder: XmlElement, inline: Inline): void {
    for (const element of holder.elements) {
      const { name } = element;
      if (name === 'w:r') readRun(element, inline);
      else if (INSERTIONS.has(name) || DELETIONS.has(name)) {
        walkInline(element, { ...inline, pending: pendingAround(element, inline.pending) });
      } else if (name === 'w:fldSimple') walkInline(element, { ...inline, isField: true });
      else if (WRAPPERS.has(name)) {
        walkInline(element, { ...inline, isLocked: inline.isLocked || locksText(element) });
      } else if (MATHS.has(name)) addPiece(inline, { run: element, node: element, text: '', obstacle: 'object' });
      else noteAnchor(element);
    }
  }

  function readRun(run: XmlElement, inline: Inline): void {
    const isHidden = isOn(run.child('w:rPr')?.child('w:vanish') ?? null);
    for (const node of run.elements) {
      if (SILENT_NODES.has(node.name)) continue;
      if (node.name === 'w:fldChar') followField(node.get('w:fldCharType'));
      const { text, obstacle } = readNode(node);
      // A field's instruction isn't shown.
      if (fields.includes(false) && node.name !== 'w:fldChar') continue;
      if (isHidden) addPiece(inline, { run, node, text: '', obstacle: 'hidden' });
      else if (inline.isField || fields.length > 0) addPiece(inline, { run, node, text, obstacle: 'field' });
      else if (inline.isLocked) addPiece(inline, { run, node, text, obstacle: 'locked' });
      else addPiece(inline, { run, node, text, obstacle });
    }
  }

  function addPiece(
    { pending, pieces }: Inline,
    piece: { run: XmlElement; node: XmlElement; text: string; obstacle: Obstacle | null },
  ): void {
    const start = position;
    position += piece.text.length;
    pieces.push({ ...pending, ...piece, start, end: position });
  }

  function followField(type: string | null): void {
    if (type === 'begin') fields.push(false);
    else if (type === 'separate') fields.splice(-1, 1, true);
    else if (type === 'end') fields.pop();
  }

  function noteAnchor(element: XmlElement): void {
    const id = element.get('w:id') ?? '';
    if (element.name === 'w:commentRangeStart') anchors.set(id, { start: position, end: position });
    const anchor = element.name === 'w:commentRangeEnd' ? anchors.get(id) : undefined;
    if (anchor) anchor.end = position;
  }

  const body = root.child('w:body');
  if (body) walkBlocks(body, { inserted: null, deleted: null }, false);
  return { paragraphs, layoutChanges, anchors };
}

function readNode(node: XmlElement): { readonly text: string; readonly obstacle: Obstacle | null } {
  const { name } = node;
  if (name === 'w:t' || name === 'w:delText') return { text: textOfNode(node), obstacle: null };
  const text = TEXT_OF_NODE[name];
  if (text) return { text, obstacle: null };
  if (name === 'w:br')
    return { text: (node.get('w:type') ?? 'textWrapping') === 'textWrapping' ? '\v' : '\f', obstacle: null };
  if (name === 'w:commentReference') return { text: '', obstacle: 'comment' };
  return { text: '', obstacle: NOTES.has(name) ? 'note' : name === 'w:fldChar' ? 'field' : 'object' };
}

/** As Word shows it: line ends are blanks, and those at the edges count only where the file says so. */
export function textOfNode(node: XmlElement): string {
  const text = node.text.replace(/[\t\r\n]/g, ' ');
  return node.get('xml:space') === 'preserve' ? text : text.replace(/^ +| +$/g, '');
}

function pendingAround(element: XmlElement, around: Pending): Pending {
  if (INSERTIONS.has(element.name)) return { ...around, inserted: element };
  return DELETIONS.has(element.name) ? { ...around, deleted: element } : around;
}

/** The pending changes of a paragraph's end or a table's row, which stand among its properties. */
function pendingOf(properties: XmlElement | null): Pending {
  const find = (names: ReadonlySet<string>) => properties?.elements.find(({ name }) => names.has(name)) ?? null;
  return { inserted: find(INSERTIONS), deleted: find(DELETIONS) };
}

const given = ({ inserted, deleted }: Pending) => ({ ...(inserted && { inserted }), ...(deleted && { deleted }) });

function locksText(element: XmlElement): boolean {
  const lock = element.name === 'w:sdt' ? element.child('w:sdtPr')?.child('w:lock')?.get('w:val') : null;
  return lock === 'contentLocked' || lock === 'sdtContentLocked';
}

/** Whether a property that can be on or off is on. */
export function isOn(property: XmlElement | null): boolean {
  return property !== null && !['0', 'false', 'off', 'none'].includes(property.get('w:val') ?? '');
}

export function isOwn(change: XmlElement | null): change is XmlElement {
  return change?.get('w:author') === ASSISTANT_AUTHOR;
}

/**
 * Ways to read a text with pending changes: without insertions and with deletions, the assistant's changes made, or
 * everything that is there.
 */
export type TextLayer = 'approved' | 'own' | 'all';

/** A paragraph as a layer reads it: of several, where the ends between them don't count. */
export interface LayerParagraph {
  readonly start: number;
  readonly text: string;
  readonly members: readonly Paragraph[];
  /** Those with text in this layer. */
  readonly pieces: readonly Piece[];
}

export function readLayer({ paragraphs }: DocumentText, layer: TextLayer): LayerParagraph[] {
  const read: LayerParagraph[] = [];
  let members: Paragraph[] = [];
  for (const paragraph of paragraphs) {
    members.push(paragraph);
    const hasEnd = isSeen(paragraph, layer);
    if (!hasEnd && paragraph.runsOn) continue;
    const seen = members.map((member) => member.pieces.filter((piece) => piece.text && isSeen(piece, layer)));
    const pieces = seen.flat();
    const text = pieces.map((piece) => piece.text).join('');
    // Its place is where its text begins, so that a new paragraph before it has an address of its own.
    const { start } = members[seen.findIndex(({ length }) => length > 0)] ?? paragraph;
    if (hasEnd || text) read.push({ start, text, members, pieces });
    members = [];
  }
  return read;
}

function isSeen({ inserted, deleted }: Pending, layer: TextLayer): boolean {
  if (layer === 'all') return true;
  const isAssistantsWay = layer === 'own';
  if (inserted && !(isAssistantsWay && isOwn(inserted))) return false;
  return !(isAssistantsWay && isOwn(deleted));
}
