import { type Block, headingBlock, tableBlock, textBlock } from './document-blocks.ts';

/** A piece of text, or where a part of the page begins or ends. */
export type PdfItem =
  | {
      readonly str: string;
      readonly width: number;
      /** The last two numbers are its place, counted from the lower left corner. */
      readonly transform: readonly number[];
      readonly hasEOL: boolean;
    }
  | { readonly type: string; readonly id?: string | null; readonly tag?: string };

/** Words that stand beside each other without a wide gap. */
export interface PdfLine {
  text: string;
  readonly size: number;
  readonly height: number;
  readonly left: number;
  right: number;
  /** Those between which there is a gap, by their places in the text. */
  readonly pieces: { readonly at: number; readonly left: number }[];
}

/** Lines below each other, at least one: a paragraph, or what a cell of a table holds. */
type Lines = readonly PdfLine[];
/** What stands beside each other. */
type Row = Lines[];

// In sizes of the letters.
const WORD_GAP = 0.15;
const WIDE_GAP = 0.5;
const CELL_GAP = 1;
const TOLERANCE = 0.5;
const INDENT = 1;
const LONG_WORD = 8;

/** Compared with the lines of one paragraph. */
const WIDER_GAP = 1.25;
const HEADING_SIZE = 1.12;
const LONGEST_HEADING = 200;
const ITEM = /^(?:[\p{Co}•·▪–—-]|\d+(?:\.\d+)*[.)]) /u;

/** In the order in which the page was written: cell by cell, if it has tables. */
export function readLines(items: readonly PdfItem[]): PdfLine[] {
  const lines: PdfLine[] = [];
  for (const item of items) {
    if (!('str' in item) || item.str.trim() === '') continue;
    const [, , skew = 0, scale = 0, left = 0, height = 0] = item.transform;
    const size = Math.hypot(skew, scale);
    const right = left + item.width;
    const last = lines.at(-1);
    const gap = left - (last?.right ?? 0);
    if (last && Math.abs(last.height - height) < size * TOLERANCE && gap > -size && gap <= size * CELL_GAP) {
      if (gap > size * WORD_GAP) last.text += ' ';
      if (gap > size * WIDE_GAP) last.pieces.push({ at: last.text.length, left });
      last.text += item.str;
      last.right = right;
    } else lines.push({ text: item.str, size, height, left, right, pieces: [{ at: 0, left }] });
  }
  return lines;
}

/** The blocks of pages that don't say what they consist of: larger lines are headings, gaps make columns. */
export function seenBlocks(pages: readonly (readonly PdfLine[])[]): Block[][] {
  const sizes = count(pages.flat().map((line) => [rounded(line.size), line.text.length]));
  const usualSize = mostOf(sizes);
  const larger = [...sizes.keys()].filter((size) => size > usualSize * HEADING_SIZE).sort((one, other) => other - one);
  const gaps = pages.flatMap((lines) => lines.slice(1).map((line, at) => gapBetween(lines[at]!, line)));
  const widestGap = mostOf(count(gaps.filter((gap) => gap > 0).map((gap) => [gap, 1]))) * WIDER_GAP;

  const blocksOfRow = (row: Row): Block[] =>
    row.flatMap((lines): Block[] => {
      const text = wordsOfLines(lines);
      const level = text.length > LONGEST_HEADING ? 0 : larger.indexOf(rounded(lines[0]!.size)) + 1;
      return level === 0 ? textBlock([{ text }]) : headingBlock(level, text);
    });

  return pages.map((lines) => {
    const rows = rowsOf(paragraphsOf(lines, widestGap));
    const blocks: Block[] = [];
    for (let at = 0; at < rows.length; ) {
      const length = tableLength(rows, at);
      blocks.push(...(length > 1 ? tableBlock(null, columnsOf(rows.slice(at, at + length))) : blocksOfRow(rows[at]!)));
      at += length;
    }
    return blocks;
  });
}

function count(found: readonly (readonly [value: number, weight: number])[]): ReadonlyMap<number, number> {
  const counts = new Map<number, number>();
  for (const [value, weight] of found) counts.set(value, (counts.get(value) ?? 0) + weight);
  return counts;
}

const mostOf = (counts: ReadonlyMap<number, number>) =>
  [...counts].reduce((most, one) => (one[1] > most[1] ? one : most), [0, 0])[0];

const rounded = (size: number) => Math.round(size * 2) / 2;
/** In sizes of the letters, to a tenth. */
const gapBetween = (upper: PdfLine, lower: PdfLine) =>
  Math.round(((upper.height - lower.height) / lower.size) * 10) / 10;

function paragraphsOf(lines: readonly PdfLine[], widestGap: number): Lines[] {
  const paragraphs: PdfLine[][] = [];
  for (const line of lines) {
    const last = paragraphs.at(-1);
    const before = last?.at(-1);
    const gap = before ? gapBetween(before, line) : 0;
    const goesOn =
      before &&
      rounded(before.size) === rounded(line.size) &&
      gap > TOLERANCE &&
      gap <= widestGap &&
      line.left < before.right &&
      line.right > before.left &&
      line.left <= before.left + line.size * INDENT &&
      !ITEM.test(line.text);
    if (last && goesOn) last.push(line);
    else paragraphs.push([line]);
  }
  return paragraphs;
}

/** A line that ends early was meant to end there. */
function wordsOfLines(lines: Lines): string {
  const edge = rightOf(lines) - lines[0]!.size * LONG_WORD;
  const ended = lines.map(({ text, right }) => {
    if (right < edge) return `${text}\n`;
    return /\p{L}-$/u.test(text) ? text : `${text} `;
  });
  return ended.join('').trim();
}

const heightOf = (lines: Lines) => ({ top: lines[0]!.height, bottom: lines.at(-1)!.height });
const rightOf = (lines: Lines) => Math.max(...lines.map(({ right }) => right));

function rowsOf(paragraphs: readonly Lines[]): Row[] {
  const rows: Row[] = [];
  for (const lines of paragraphs) {
    const row = rows.at(-1);
    const [first, last] = [row?.[0], row?.at(-1)];
    if (!row || !first || !last || !isBeside(first, last, lines)) {
      rows.push([lines]);
      continue;
    }
    const start = row.length > 1 ? 0 : startOfCell(first, lines[0]!);
    // What stands below the table was taken for the end of its last cell.
    const end = lines.findIndex(({ left }) => left < rightOf(last));
    if (start > 0) rows.splice(-1, 1, [first.slice(0, start)], [first.slice(start)]);
    rows.at(-1)!.push(end < 0 ? lines : lines.slice(0, end));
    if (end > 0) rows.push([lines.slice(end)]);
  }
  return rows;
}

/** What stands above a table is taken for the beginning of its first cell, until another cell comes beside it. */
function startOfCell(lines: Lines, beside: PdfLine): number {
  const level = lines.findIndex(({ height, size }) => Math.abs(height - beside.height) < size * TOLERANCE);
  const isCentred = level * 2 === lines.length - 1;
  return isCentred ? 0 : Math.max(level, 0);
}

function isBeside(first: Lines, last: Lines, lines: Lines): boolean {
  const { size, left } = lines[0]!;
  const [row, own] = [heightOf(first), heightOf(lines)];
  const overlaps = own.top > row.bottom - size * TOLERANCE && own.bottom < row.top + size * TOLERANCE;
  return overlaps && left > rightOf(last) + size * TOLERANCE;
}

/** How many rows from here on are one table; 1 for a text. A row may have one cell alone, the first and the last can't. */
function tableLength(rows: readonly Row[], start: number): number {
  const isFull = (at: number) => (rows[at]?.length ?? 0) > 1;
  if (!isFull(start)) return 1;
  let end = start + 1;
  while (isFull(end) || (isFull(end + 1) && isPart(rows[end - 1]!, rows[end]!, rows[end + 1]!))) end += 1;
  return end - start;
}

/** Whether a single text stands as close to the rows around it as rows do. */
function isPart([before]: Row, [lines]: Row, [after]: Row): boolean {
  if (!before || !lines || !after) return false;
  const [upper, lower] = [gapBetween(before.at(-1)!, lines[0]!), gapBetween(lines.at(-1)!, after[0]!)];
  return upper > 0 && lower > 0 && Math.max(upper, lower) <= Math.min(upper, lower) * WIDER_GAP;
}

/** Cells that stand below each other, however they are aligned, are a column. */
function columnsOf(rows: readonly Row[]): string[][] {
  const extentOf = (lines: Lines) => ({ left: Math.min(...lines.map(({ left }) => left)), right: rightOf(lines) });
  const most = rows.reduce((width, { length }) => Math.max(width, length), 0);
  const columns: { left: number; right: number }[] = [];
  const full = rows.filter(({ length }) => length === most).flatMap((row) => row.map(extentOf));
  for (const { left, right } of full.sort((one, other) => one.left - other.left)) {
    const last = columns.at(-1);
    if (last && left < last.right) last.right = Math.max(last.right, right);
    else columns.push({ left, right });
  }
  return rows.map((row) => {
    const cells = columns.map(() => '');
    for (const lines of row) {
      const { left, right } = extentOf(lines);
      const overlaps = columns.map((column) => Math.min(column.right, right) - Math.max(column.left, left));
      const place = overlaps.indexOf(Math.max(...overlaps));
      cells[place] = `${cells[place]} ${wordsOfLines(lines).replace(/\s+/g, ' ')}`.trim();
    }
    return cells;
  });
}
