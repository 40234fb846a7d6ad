import { setImmediate } from 'node:timers/promises';
import { base64ByteLength } from '../../contract/base64-text.ts';
import { type DataUrlContent, decodeDataUrl } from '../../shared/data-url.ts';

/** Four characters of base64 stand for three bytes: cut here, no byte is split. */
const PIECE_CHARS = 1 << 18;
const PIECE_BYTES = (PIECE_CHARS / 4) * 3;

/** Reads the address as `decodeDataUrl` does, but a long one doesn't hold the process up. */
export async function decodeLongDataUrl(url: string): Promise<DataUrlContent | null> {
  const head = url.slice(0, url.indexOf(',') + 1);
  const payload = url.slice(head.length);
  if (payload.length <= PIECE_CHARS) return decodeDataUrl(url);
  const bytes = new Uint8Array(base64ByteLength(payload));
  let mime = '';
  for (let piece = 0; piece * PIECE_CHARS < payload.length; piece += 1) {
    const content = decodeDataUrl(head + payload.slice(piece * PIECE_CHARS, (piece + 1) * PIECE_CHARS));
    const place = piece * PIECE_BYTES;
    // Blanks, early padding, another encoding: such an address makes sense only as a whole.
    if (content?.bytes.length !== Math.min(PIECE_BYTES, bytes.length - place)) return decodeDataUrl(url);
    bytes.set(content.bytes, place);
    ({ mime } = content);
    await setImmediate();
  }
  return { bytes, mime };
}
