/*
 * Reads a span of a document as text within a budget of tokens. The blocks are turned into rows
 * one at a time, and each row is added whole, cut or held back. At the first row that isn't shown
 * to its end, reading stops, and the answer closes with an address that starts exactly there. The
 * sizes in that closing line are estimated from the token counts that the map holds.
 */
import { cutText } from '../../../src/shared/cut-text.ts';
import { rowLine } from '../documents/document-blocks.ts';
import { countTokens } from '../language-model/count-tokens.ts';
import type { Point, Span } from './addresses.ts';
import type { DocumentMap } from './document-map.ts';
import { headerLines } from './map-table.ts';

interface Row extends Point {
  readonly text: string;
  /** What stands above the first row that an answer shows of a table. */
  readonly header: string;
}

/** A smaller piece of a long text isn't worth cutting it for. */
const SMALLEST_PIECE_TOKENS = 50;

/** As much of a part as fits, and how to read on. */
export function readPart(map: DocumentMap, span: Span, budget: number): string {
  let shown = '';
  let tokens = 0;
  // No place has this number, so the first row shown brings its table's header along, even when
  // reading starts in the middle of the table.
  let place = -1;
  let { skipped } = span;
  for (const row of rowsOf(map, span)) {
    const between = shown && (row.place === place ? '\n' : '\n\n');
    const above = between + (row.place === place ? '' : row.header);
    const rest = row.text.slice(skipped);
    const piece = whatFits(rest, budget - tokens - countTokens(above), budget, shown === '');
    if (piece.length > 0) {
      shown += above + piece;
      tokens += countTokens(above + piece);
    }
    skipped += piece.length;
    if (piece.length < rest.length) return `${shown}\n\n${readOn(map, span, row, skipped, tokens)}`;
    // Only the first row of a span can begin in its middle.
    skipped = 0;
    place = row.place;
  }
  return `${shown}\n\n[This is all of it: about ${tokens} tokens.]`;
}

/** Only what no answer could hold is cut: everything else stands whole in the next one. */
function whatFits(text: string, room: number, budget: number, isFirst: boolean): string {
  const size = countTokens(text);
  if (size <= room) return text;
  // A later row waits for the next answer if it fits into a whole budget, or if too little room is
  // left for a useful piece. The first row is never held back here, since the next address would
  // then be the same.
  if (!isFirst && (size <= budget || room < SMALLEST_PIECE_TOKENS)) return '';
  // Characters in proportion to tokens: of 8000 characters with 2000 tokens, a room of 500 takes
  // 2000 characters.
  const length = Math.ceil((text.length * Math.max(room, SMALLEST_PIECE_TOKENS)) / size);
  if (length >= text.length) return text;
  const piece = cutText(text, length);
  // Ends the piece after a word, unless that would give up half of it or more.
  const lastSpace = piece.lastIndexOf(' ') + 1;
  return lastSpace > piece.length / 2 ? piece.slice(0, lastSpace) : piece;
}

function* rowsOf({ places }: DocumentMap, { from, to }: Span): Generator<Row> {
  for (let place = from.place; place <= to.place; place++) {
    const { address, block } = places[place]!;
    if (block.kind === 'heading') {
      yield { place, row: 1, text: `${'#'.repeat(Math.min(block.level, 6))} ${block.text} [${address}]`, header: '' };
    } else if (block.kind === 'text') {
      yield { place, row: 1, text: block.markdown, header: '' };
    } else {
      const title = [`[${address}]`, block.caption].filter(Boolean).join(' ');
      const header = `${title}\n${headerLines(block)}\n`;
      if (block.rows.length === 0) yield { place, row: 1, text: '(no rows)', header };
      // The end of a span may lie beyond the last row, even at Infinity. Rows count from 1.
      const last = place === to.place ? Math.min(to.row, block.rows.length) : block.rows.length;
      for (let row = place === from.place ? from.row : 1; row <= last; row++) {
        yield { place, row, text: rowLine(block.rows[row - 1]!), header };
      }
    }
  }
}

function readOn(map: DocumentMap, span: Span, next: Point, skipped: number, shownTokens: number): string {
  const { place, row } = span.to;
  const end = row === Infinity ? tokensUpTo(map, place + 1) : tokensUpTo(map, place, row + 1);
  const left = end - tokensUpTo(map, next.place, next.row, skipped);
  const address = addressFrom(map, span, next, skipped);
  return `[Shown: about ${shownTokens} of ${shownTokens + left} tokens. Read on with address "${address}".]`;
}

/**
 * Estimates the tokens before a point by sharing out the size of its block evenly: in a table of
 * 10 rows and 1000 tokens, row 4 starts 300 tokens in. A place after the last one gives the total.
 * A share of 0/0, from an empty table, counts as 0.
 */
function tokensUpTo({ places, tokens }: DocumentMap, place: number, row = 1, skipped = 0): number {
  const before = places[place]?.tokensBefore ?? tokens;
  const block = places[place]?.block;
  if (!block) return before;
  const size = (places[place + 1]?.tokensBefore ?? tokens) - before;
  const share = block.kind === 'table' ? (row - 1) / block.rows.length : skipped / block.text.length;
  return before + Math.round(size * Math.min(share || 0, 1));
}

/** The part from there to its end. */
function addressFrom({ places }: DocumentMap, { to, end }: Span, { place, row }: Point, skipped: number): string {
  const { address, block } = places[place]!;
  const from = skipped > 0 ? `@${skipped}` : '';
  const isLast = place === to.place;
  // Within the last place of the span the address needs no end after "..", but a table still names
  // its last row, so that reading on doesn't run past the part that was asked for.
  if (block.kind !== 'table') return isLast ? address + from : `${address}${from}..${end}`;
  return isLast
    ? `${address}:r${row}-${Math.min(to.row, block.rows.length)}${from}`
    : `${address}:r${row}${from}..${end}`;
}
