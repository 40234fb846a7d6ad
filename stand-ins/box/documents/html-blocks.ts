/*
 * Turns a page into blocks by walking the tree that parse5 makes of it. Inline content is gathered
 * in pieces until a block element begins or ends, and then becomes one text; headings,
 * preformatted text, lists and tables are handled on their own. Headings, cells and captions go
 * through the same walk again and are reduced to their words. Tables that only arrange things are
 * walked like any other container.
 */
import { type DefaultTreeAdapterTypes, parse } from 'parse5';
import { type Block, headingBlock, type Piece, tableBlock, textBlock, wordsOf } from './document-blocks.ts';

type Node = DefaultTreeAdapterTypes.ChildNode;
type Element = DefaultTreeAdapterTypes.Element;

const UNSEEN = new Set([
  'head',
  'script',
  'style',
  'template',
  'noscript',
  'svg',
  'math',
  'select',
  'iframe',
  'object',
]);
/**
 * A tag that is neither here nor among the unseen ones counts as a block and so ends the text
 * before it, unknown tags included.
 */
const INLINE = new Set(
  'a abbr b bdi bdo big cite code data del dfn em font i img ins kbd label mark q s samp small span strike strong sub sup time tt u var wbr'.split(
    ' ',
  ),
);
const MARKS: Readonly<Record<string, string>> = {
  b: '**',
  strong: '**',
  i: '*',
  em: '*',
  code: '`',
  s: '~~',
  del: '~~',
};

/** What a reader sees of a page. */
export function htmlBlocks(html: string): Block[] {
  return blocksIn(parse(html).childNodes);
}

interface Place {
  readonly mark: string;
  /** How deep in lists it stands. */
  readonly depth: number;
}

/**
 * Each call has its own pieces and label, so the text of a cell or heading can't run into what
 * surrounds it.
 */
function blocksIn(nodes: readonly Node[]): Block[] {
  const blocks: Block[] = [];
  let pieces: Piece[] = [];
  let label = '';

  // The label is used up only when a block really comes out. In a list item with two paragraphs,
  // the blanks before the first one leave the bullet waiting, the first paragraph takes it, and
  // the second gets none.
  function endText(): void {
    const [block] = textBlock(pieces, label);
    pieces = [];
    if (!block) return;
    blocks.push(block);
    label = '';
  }

  function visit(node: Node, place: Place): void {
    if ('value' in node) pieces.push({ text: node.value.replace(/\s+/g, ' '), mark: place.mark });
    if (!('tagName' in node) || UNSEEN.has(node.tagName)) return;
    const { tagName } = node;
    if (tagName === 'br') pieces.push({ text: '\n', mark: place.mark });
    else if (INLINE.has(tagName)) {
      const mark = MARKS[tagName] ?? '';
      // A mark that is already open isn't added again, so strong inside b stays at two asterisks.
      // Inline tags without a mark leave the place as it is.
      const inner = place.mark.includes(mark) ? place : { ...place, mark: place.mark + mark };
      for (const child of node.childNodes) visit(child, inner);
    } else {
      // Ended on both sides: text before the block must not flow into it, nor its text into what
      // follows.
      endText();
      visitBlock(node, place);
      endText();
    }
  }

  function visitBlock(element: Element, place: Place): void {
    const { tagName, childNodes } = element;
    const [, level] = /^h([1-6])$/.exec(tagName) ?? [];
    if (level) blocks.push(...headingBlock(Number(level), wordsOf(blocksIn(childNodes))));
    else if (tagName === 'pre') {
      // Taken raw because the usual walk would collapse the line breaks and indentation that
      // matter here.
      const text = rawText(element).replace(/^\n/, '').trimEnd();
      if (text) blocks.push({ kind: 'text', text, markdown: `\`\`\`\n${text}\n\`\`\`` });
    } else if (tagName === 'table' && !isLayout(element)) blocks.push(...readTable(element));
    else if (tagName === 'ul' || tagName === 'ol') {
      // A list that starts at 5 gives "5. " and "6. "; a missing start, or one that isn't a
      // number, gives 1.
      let number = Number(attribute(element, 'start') ?? 1) || 1;
      for (const child of childNodes) {
        if (isElement(child, 'li')) {
          label = '  '.repeat(place.depth) + (tagName === 'ol' ? `${number}. ` : '- ');
          number += 1;
        }
        visit(child, { ...place, depth: place.depth + 1 });
        // An item without text, or with just a table, hasn't used its label; without this the next
        // text after the list would get it.
        if (isElement(child, 'li')) label = '';
      }
    } else for (const child of childNodes) visit(child, place);
  }

  for (const node of nodes) visit(node, { mark: '', depth: 0 });
  endText();
  return blocks;
}

const isElement = (node: Node, ...names: readonly string[]): node is Element =>
  'tagName' in node && names.includes(node.tagName);
const attribute = ({ attrs }: Element, wanted: string) => attrs.find(({ name }) => name === wanted)?.value;

function rawText(node: Node): string {
  if ('value' in node) return node.value;
  return 'childNodes' in node ? node.childNodes.map(rawText).join('') : '';
}

/** Letters and older pages use tables to put things beside each other. */
function isLayout(table: Element): boolean {
  const rows = rowsOf(table);
  const holdsTable = (node: Node): boolean =>
    'tagName' in node && (node.tagName === 'table' || node.childNodes.some(holdsTable));
  // A table counts as layout if no row has two cells, which includes a table without rows, or if
  // some cell holds another table at any depth.
  return rows.every(({ length }) => length < 2) || rows.flat().some(holdsTable);
}

/**
 * Goes into the sections of a table but not into its cells, so the rows of a nested table are
 * never mixed with the outer ones.
 */
const rowsOf = (holder: Element): Element[][] =>
  holder.childNodes.flatMap((child) => {
    if (isElement(child, 'thead', 'tbody', 'tfoot')) return rowsOf(child);
    return isElement(child, 'tr') ? [child.childNodes.filter((cell) => isElement(cell, 'td', 'th'))] : [];
  });

/** More than any table spans: pages ask for thousands. */
const WIDEST_SPAN = 100;

/**
 * Lays the cells out on a grid. If A spans two rows with B beside it, and the second row has just
 * C, then A also claims the first place of the second row, C moves on to the second place and
 * stands below B.
 */
function readTable(table: Element): Block[] {
  const rows = rowsOf(table);
  const filled: string[][] = rows.map(() => []);
  for (const [at, cells] of rows.entries()) {
    let column = 0;
    for (const cell of cells) {
      // Compares with undefined because a place covered by a span is taken although it holds no
      // text.
      while (filled[at]?.[column] !== undefined) column += 1;
      const end = column + spanOf(cell, 'colspan');
      const text = wordsOf(blocksIn(cell.childNodes));
      // The slice ends with the last row, so a rowspan that reaches beyond the table adds no rows.
      // Only the upper left place gets the text, so it isn't repeated.
      for (const [below, row] of filled.slice(at, at + spanOf(cell, 'rowspan')).entries()) {
        for (let covered = column; covered < end; covered += 1) row[covered] = '';
        if (below === 0) row[column] = text;
      }
      column = end;
    }
  }
  const caption = table.childNodes.find((child) => isElement(child, 'caption'));
  return tableBlock(caption ? wordsOf(blocksIn([caption])) : null, filled);
}

/**
 * Missing, zero, negative or unreadable spans count as 1, and 5000 becomes 100, which bounds the
 * loop that fills the grid.
 */
const spanOf = (cell: Element, name: string) => Math.min(Math.max(Number(attribute(cell, name)) || 1, 1), WIDEST_SPAN);
