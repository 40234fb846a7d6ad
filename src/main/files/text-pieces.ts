const PIECE_CHARS = 1 << 18;

/** Cuts a text between its characters. Encoded piece by piece, a long one doesn't hold the process up. */
export function* textPieces(text: string): Generator<string> {
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + PIECE_CHARS;
    if (end < text.length && isFirstHalf(text.charCodeAt(end - 1))) end -= 1;
    yield text.slice(start, end);
  }
}

/** Characters beyond the first 65,536 are two units long. */
function isFirstHalf(unit: number): boolean {
  return unit >= 0xd800 && unit <= 0xdbff;
}
