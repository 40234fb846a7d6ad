import type { DocumentFailureCode } from '../../../src/contract/documents.ts';

/** A piece of a document, as it is read, searched and shown. */
export type Block =
  | { readonly kind: 'heading'; readonly level: number; readonly text: string }
  /** A paragraph, an item of a list, code. `text` has no marks in it: it is what is searched. */
  | { readonly kind: 'text'; readonly text: string; readonly markdown: string }
  /** The first row is the header. */
  | { readonly kind: 'table'; readonly caption: string | null; readonly rows: readonly (readonly string[])[] };

export interface Refused {
  readonly refused: DocumentFailureCode;
}

/** Null when the bytes are no such file. */
export type DocumentBlocks = readonly Block[] | null | Refused;
export type ReadBlocks = (bytes: Uint8Array, name: string) => DocumentBlocks | Promise<DocumentBlocks>;

export interface Piece {
  readonly text: string;
  /** What Markdown puts around it, such as "**". */
  readonly mark?: string;
}

/** A text of several pieces; nothing when they say nothing. A bullet is only shown, a number can be searched, too. */
export function textBlock(pieces: readonly Piece[], label = ''): Extract<Block, { kind: 'text' }>[] {
  const text = squeezed(pieces.map((piece) => piece.text).join(''));
  if (text === '') return [];
  const isMarked = pieces.some(({ mark }) => mark);
  const markdown = isMarked ? squeezed(joined(pieces).map(marked).join('')) : text;
  const number = /[\p{L}\d]/u.test(label) ? label.trimStart() : '';
  return [{ kind: 'text', text: number + text, markdown: label + markdown }];
}

/** Without the marks of where a word may be broken; what only one font has is a bullet. */
const squeezed = (text: string) =>
  text
    .replace(/[\u00ad\u200b]/g, '')
    .replace(/\p{Co}/gu, '•')
    .replace(/[^\S\n]{2,}|[^\S\n ]/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .trim();

/** Programs cut a bold sentence into many runs. */
function joined(pieces: readonly Piece[]): Piece[] {
  const wide: { text: string; mark: string }[] = [];
  for (const { text, mark = '' } of pieces) {
    const last = wide.at(-1);
    if (last && (last.mark === mark || text.trim() === '')) last.text += text;
    else wide.push({ text, mark });
  }
  return wide;
}

/** Marks count only where they touch the words. */
function marked({ text, mark = '' }: Piece): string {
  const words = text.trim();
  if (words === '' || mark === '') return text;
  const start = text.indexOf(words);
  return text.slice(0, start) + mark + words + [...mark].reverse().join('') + text.slice(start + words.length);
}

/** Nothing when it says nothing. */
export function headingBlock(level: number, words: string): Extract<Block, { kind: 'heading' }>[] {
  const text = squeezed(words.replace(/\s+/g, ' '));
  return text === '' ? [] : [{ kind: 'heading', level: Math.min(level, DEEPEST_HEADING), text }];
}

const DEEPEST_HEADING = 6;

/** A table without its empty rows, as wide everywhere; nothing when all are. */
export function tableBlock(
  caption: string | null,
  rows: readonly (readonly string[])[],
): Extract<Block, { kind: 'table' }>[] {
  const filled = rows.filter((row) => row.some((cell) => cell !== ''));
  const width = filled.reduce((most, { length }) => Math.max(most, length), 0);
  const even = filled.map((row) => Array.from({ length: width }, (_, column) => row[column] ?? ''));
  return even.length > 0 ? [{ kind: 'table', caption: caption || null, rows: even }] : [];
}

/** What the blocks say, without marks. */
export const wordsOf = (blocks: readonly Block[]): string =>
  blocks
    .map((block) => (block.kind === 'table' ? block.rows.map((row) => row.join(' ')).join('\n') : block.text))
    .join('\n');

/** A row as Markdown has it. */
export const rowLine = (cells: readonly string[]) =>
  `| ${cells.map((text) => text.replaceAll('|', '\\|').replace(/\s+/g, ' ')).join(' | ')} |`;
