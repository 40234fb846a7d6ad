import type { PdfLine } from './pdf-lines.ts';

// In sizes of the letters.
const SAME_PLACE = 0.2;
/** Where a word inside a piece begins can only be estimated. */
const ABOUT = 0.6;
const FURTHEST_ROW = 3;
const CELL_APART = 0.6;
/** A number or a day. */
const FIGURE = /^[+−–-]?(?:\d{1,3}(?: \d{3})+|\d+)(?:[.,]\d+)*(?: ?[%₽])?$/;
/** Leads to the number of a page. */
const DOTS = /(?:\. ?){4}/;

type Row = readonly PdfLine[];

/** Cells that stand so close that they read like one text are told apart by the columns of the rows beside them. */
export function splitCells(lines: readonly PdfLine[]): PdfLine[] {
  const rows: PdfLine[][] = [];
  for (const line of lines) {
    const row = rows.at(-1);
    if (row && Math.abs(row[0]!.height - line.height) < SAME_PLACE * line.size) row.push(line);
    else rows.push([line]);
  }
  const down = splitBeside(rows);
  return splitBeside(down.reverse()).reverse().flat();
}

function splitBeside(rows: readonly Row[]): Row[] {
  let known: Row = [];
  return rows.map((row) => {
    const [first] = row;
    const isNear = known[0] && first && Math.abs(known[0].height - first.height) <= first.size * FURTHEST_ROW;
    if (!isNear) known = [];
    const split =
      row.length < known.length ? row.flatMap((line) => (DOTS.test(line.text) ? [line] : splitAt(line, known))) : row;
    if (split.length > 1 && split.length >= known.length) known = split;
    return split;
  });
}

function splitAt(line: PdfLine, cells: Row): PdfLine[] {
  const parts: PdfLine[] = [];
  let rest = line;
  for (let place = cells.length - 1; place > 0; place -= 1) {
    const [before, cell] = [cells[place - 1]!, cells[place]!];
    if (rest.left >= before.right || rest.right <= cell.left) continue;
    const start = startOfCell(rest, before, cell);
    if (!start) continue;
    const pieces = rest.pieces
      .filter(({ at }) => at > start.at)
      .map((piece) => ({ ...piece, at: piece.at - start.at }));
    const left = Math.max(start.left, before.right);
    parts.unshift({ ...rest, text: rest.text.slice(start.at), left, pieces: [{ at: 0, left }, ...pieces] });
    rest = {
      ...rest,
      text: rest.text.slice(0, start.at).trimEnd(),
      right: left - rest.size * CELL_APART,
      pieces: rest.pieces.filter(({ at }) => at < start.at),
    };
  }
  return [rest, ...parts];
}

interface Start {
  /** In the text. */
  readonly at: number;
  readonly left: number;
}

function startOfCell(line: PdfLine, before: PdfLine, cell: PdfLine): Start | undefined {
  const { size, text, right, pieces } = line;
  const endsAlike = Math.abs(right - cell.right) <= size * SAME_PLACE;
  const begun = pieces.find(
    ({ at, left }) => at > 0 && (endsAlike ? left >= before.right : isAt(left, cell.left, size)),
  );
  if (begun) return begun;
  return wordsOf(line).find(({ at, left }) => {
    if (at === 0 || !FIGURE.test(text.slice(at))) return false;
    return Math.abs(left - cell.left) <= size * ABOUT || (endsAlike && left >= before.right - size * SAME_PLACE);
  });
}

const isAt = (left: number, other: number, size: number) => Math.abs(left - other) <= size * SAME_PLACE;

/** Where each word begins, as if narrow signs had half the width of the others. */
function wordsOf({ text, left, right }: PdfLine): Start[] {
  const widthOf = (part: string) => part.length - (part.match(/[\s.,:;'|()ilj-]/g)?.length ?? 0) / 2;
  const unit = (right - left) / widthOf(text);
  return [...text.matchAll(/\S+/g)].map(({ index }) => ({
    at: index,
    left: left + widthOf(text.slice(0, index)) * unit,
  }));
}
