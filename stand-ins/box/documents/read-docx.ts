/*
 * Reads a Word document into blocks in the order of its body. Wrappers are opened recursively down
 * to paragraphs and tables; a paragraph collects pieces of text from its runs, and the notes and
 * text boxes that hang on it come out right behind it. Which fields are open is remembered across
 * runs and paragraphs, so everything has to be read once and in document order. A last pass moves
 * caption lines into the tables below them.
 */
import type { XmlElement } from '../../drivers/files/xml-tree.ts';
import { isOn, textOfNode } from '../../drivers/word/document-text.ts';
import { countListItems } from '../../drivers/word/list-labels.ts';
import { cellsOf } from '../../drivers/word/page-layout.ts';
import { StyleSheet } from '../../drivers/word/styles.ts';
import { openWordPackage, type WordPackage } from '../../drivers/word/word-package.ts';
import {
  type Block,
  headingBlock,
  type Piece,
  type ReadBlocks,
  tableBlock,
  textBlock,
  wordsOf,
} from './document-blocks.ts';
import { readOfficeFile } from './office-file.ts';

/** About 2,000 pages. */
const LONGEST_XML_BYTES = 32 * 1024 * 1024;

/**
 * Wrappers of deleted or moved-away text are missing here, and that alone keeps such text out: an
 * element in neither set is passed over with all it holds.
 */
const BLOCK_HOLDERS = new Set(['w:sdt', 'w:sdtContent', 'w:customXml', 'w:ins', 'w:moveTo']);
const INLINE_HOLDERS = new Set([...BLOCK_HOLDERS, 'w:hyperlink', 'w:smartTag', 'w:fldSimple', 'w:dir', 'w:bdo']);
const CHARACTERS: Readonly<Record<string, string>> = {
  'w:tab': '\t',
  'w:br': '\n',
  'w:cr': '\n',
  'w:noBreakHyphen': '-',
};
const NOTES = { 'w:footnoteReference': 'footnotes', 'w:endnoteReference': 'endnotes' };
const DRAWINGS = new Set(['w:drawing', 'w:pict', 'w:object', 'mc:AlternateContent']);

export const readDocx: ReadBlocks = (bytes) =>
  readOfficeFile(bytes, LONGEST_XML_BYTES, async (contents) => readWords(await openWordPackage(contents)));

/** The document as it reads once all its pending changes are accepted. */
function readWords(document: WordPackage): Block[] {
  const styles = new StyleSheet(document);
  const labelOf = countListItems(document, styles);
  /** Fields that are open: whether their result has begun. */
  const fields: boolean[] = [];
  // One map for each kind of note, since a footnote and an endnote can have the same id.
  const notes = new Map(Object.entries(NOTES).map(([sign, part]) => [sign, notesIn(document, part)]));

  const blocksIn = (holder: XmlElement): Block[] =>
    holder.elements.flatMap((element) => {
      if (element.name === 'w:p') return paragraph(element);
      if (element.name === 'w:tbl') return table(element);
      return BLOCK_HOLDERS.has(element.name) ? blocksIn(element) : [];
    });

  function paragraph(element: XmlElement): Block[] {
    const label = labelOf(element);
    const pieces: Piece[] = [];
    const asides: XmlElement[] = [];
    readInline(element, pieces, asides);
    const beside = asides.flatMap(blocksIn);
    const level = styles.isTitle(element) ? 1 : styles.headingLevel(element);
    // A label without a letter or digit, such as •, is a bullet and becomes -, while 1. or a) is
    // kept as it is.
    const isBullet = label !== null && !/[\p{L}\d]/u.test(label.text);
    const before = label ? `${isBullet ? '-' : label.text} ` : '';
    // A heading takes the bare words without bold marks and keeps a number but no bullet. If it is
    // blank it is dropped, yet what hangs on it stays.
    if (level !== null) {
      const words = pieces.map(({ text }) => text).join('');
      return [...(words.trim() ? headingBlock(level, (isBullet ? '' : before) + words) : []), ...beside];
    }
    // Two blanks for each level of depth: the label 1.1. at depth 1 gives «  1.1. Услуги».
    return [...textBlock(pieces, '  '.repeat(label?.depth ?? 0) + before), ...beside];
  }

  function readInline(holder: XmlElement, pieces: Piece[], asides: XmlElement[]): void {
    for (const element of holder.elements) {
      if (element.name === 'w:r') readRun(element, pieces, asides);
      else if (INLINE_HOLDERS.has(element.name)) readInline(element, pieces, asides);
      else if (element.name === 'm:oMath' || element.name === 'm:oMathPara') pieces.push({ text: element.text });
    }
  }

  function readRun(run: XmlElement, pieces: Piece[], asides: XmlElement[]): void {
    const look = run.child('w:rPr');
    const isHidden = isOn(look?.child('w:vanish') ?? null);
    const mark = (isOn(look?.child('w:b') ?? null) ? '**' : '') + (isOn(look?.child('w:i') ?? null) ? '*' : '');
    for (const node of run.elements) {
      // This comes before the check for hidden runs, because their field marks count too: with an
      // end missed, the text behind it could be taken for the inside of a field.
      if (node.name === 'w:fldChar') followField(node.get('w:fldCharType'));
      // What a field is made of isn't shown.
      if (isHidden || fields.includes(false)) continue;
      const text = node.name === 'w:t' ? textOfNode(node) : CHARACTERS[node.name];
      if (text) pieces.push({ text, mark });
      else if (DRAWINGS.has(node.name)) {
        // What older programs get in its place says the same.
        const drawing = node.child('mc:Choice') ?? node;
        asides.push(...drawing.descendants('w:txbxContent'));
      } else {
        const note = notes.get(node.name)?.get(node.get('w:id'));
        if (note) asides.push(note);
      }
    }
  }

  // A field runs from begin over its code to separate, then over its result to end. The stack has
  // false during the code and true during the result. One false anywhere hides the text, so a
  // field nested in the code of another stays hidden even in its own result.
  function followField(type: string | null): void {
    if (type === 'begin') fields.push(false);
    else if (type === 'separate') fields.splice(-1, 1, true);
    else if (type === 'end') fields.pop();
  }

  function table(element: XmlElement): Block[] {
    const rows = rowsOf(element).map(cellsOf);
    // A frame around a text.
    if (rows.every(({ length }) => length < 2)) return rows.flat().flatMap(({ cell }) => blocksIn(cell));
    const read = rows.map((cells) => {
      const row: string[] = [];
      // Cells go to their column in the grid, not to the next free place: one over columns 1 and 2
      // fills only row[1], and what follows still stands under its own name. A cell that continues
      // the one above is left empty.
      for (const { cell, column, merge } of cells) row[column] = merge === 'continue' ? '' : wordsOf(blocksIn(cell));
      return row;
    });
    return tableBlock(null, read);
  }

  const body = document.root.child('w:body');
  return body ? withCaptions(blocksIn(body)) : [];
}

/**
 * Without a part for such notes the map is empty, and references to them add nothing.
 */
function notesIn({ parts, main }: WordPackage, name: string): ReadonlyMap<string | null, XmlElement> {
  const part = parts.related(main, name);
  return new Map((part ? parts.xml(part).elements : []).map((note) => [note.get('w:id'), note]));
}

const rowsOf = (holder: XmlElement): XmlElement[] =>
  holder.elements.flatMap((element) => {
    // Deletion of a whole row is marked in its properties, not by a wrapper around it, so it is
    // looked for here.
    if (element.name === 'w:tr') return element.child('w:trPr')?.child('w:del') ? [] : [element];
    return BLOCK_HOLDERS.has(element.name) ? rowsOf(element) : [];
  });

/**
 * At most 200 characters may follow the first digit, so a long paragraph that merely begins this
 * way stays a text.
 */
const CAPTION = /^(?:Таблица|Table)\s+\d.{0,200}$/i;

/** A line such as «Таблица 2. Цены» names the table below it. */
const withCaptions = (blocks: readonly Block[]): Block[] =>
  blocks.flatMap((block, place) => {
    // Both sides look at the same unchanged list: a caption goes only when a table directly
    // follows, and that table then finds it, so its words are neither lost nor doubled.
    const [before, after] = [blocks[place - 1], blocks[place + 1]];
    if (isCaption(block) && after?.kind === 'table') return [];
    return block.kind === 'table' && before && isCaption(before) ? { ...block, caption: before.text } : block;
  });

const isCaption = (block: Block): block is Extract<Block, { kind: 'text' }> =>
  block.kind === 'text' && CAPTION.test(block.text);
