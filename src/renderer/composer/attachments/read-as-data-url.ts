/** Whole groups of three bytes, which base64 writes as four characters. */
const PIECE_BYTES = 3 * 1024 * 1024;

/** In pieces: the page stands still while it encodes one. */
export async function readAsDataUrl(file: Blob): Promise<string> {
  let url = `data:${file.type};base64,`;
  for (let start = 0; start < file.size; start += PIECE_BYTES) {
    const piece = await readPiece(file.slice(start, start + PIECE_BYTES));
    url += piece.slice(piece.indexOf(',') + 1);
  }
  return url;
}

function readPiece(piece: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error('Failed to read file'));
    reader.readAsDataURL(piece);
  });
}
