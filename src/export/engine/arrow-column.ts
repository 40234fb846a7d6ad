import { Bool, type Data, DateDay, Float64, makeData, TimestampMillisecond, Utf8 } from 'apache-arrow';
import type { DatasetColumnType } from '../../dashboard-spec/vocabulary.ts';
import type { ReadCell } from './parquet-cells.ts';

const DAY_MS = 86_400_000;

/**
 * Cells as the engine takes them over. Whole numbers are floating-point ones, too: their sums then reach the page as numbers.
 * The library's own way is slower, and makes code out of text.
 */
export function arrowColumn(cells: readonly ReadCell[], type: DatasetColumnType): Data {
  const nullCount = cells.reduce<number>((count, cell) => count + (cell === null ? 1 : 0), 0);
  const rows = { length: cells.length, nullCount, nullBitmap: bitsOf(cells, (cell) => cell !== null) };
  switch (type) {
    case 'integer':
    case 'number':
      return makeData({ ...rows, type: new Float64(), data: Float64Array.from(cells, Number) });
    case 'boolean':
      return makeData({ ...rows, type: new Bool(), data: bitsOf(cells, (cell) => cell === true) });
    case 'date':
      return makeData({
        ...rows,
        type: new DateDay(),
        data: Int32Array.from(cells, (ms) => Math.floor(Number(ms) / DAY_MS)),
      });
    case 'timestamp':
      return makeData({
        ...rows,
        type: new TimestampMillisecond(),
        data: BigInt64Array.from(cells, (ms) => BigInt(Number(ms))),
      });
    case 'string':
      return makeData({ ...rows, type: new Utf8(), ...textBytes(cells) });
  }
}

function bitsOf(cells: readonly ReadCell[], isSet: (cell: ReadCell) => boolean): Uint8Array {
  const bits = new Uint8Array(Math.ceil(cells.length / 8));
  for (const [place, cell] of cells.entries()) if (isSet(cell)) bits[place >> 3]! |= 1 << (place & 7);
  return bits;
}

/** One UTF-16 unit takes at most as many in UTF-8. */
const MAX_UNIT_BYTES = 3;

function textBytes(cells: readonly ReadCell[]) {
  const texts = cells.map((cell) => String(cell ?? ''));
  const bytes = new Uint8Array(texts.reduce((sum, { length }) => sum + MAX_UNIT_BYTES * length, 0));
  const valueOffsets = new Int32Array(texts.length + 1);
  const encoder = new TextEncoder();
  let end = 0;
  for (const [place, text] of texts.entries()) {
    if (text) end += encoder.encodeInto(text, bytes.subarray(end)).written;
    valueOffsets[place + 1] = end;
  }
  return { valueOffsets, data: bytes.subarray(0, end) };
}
