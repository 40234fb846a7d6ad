/*
 * Reads base64 data elements of the page into bytes, piece by piece with a pause after each, and
 * unpacks those that are gzipped.
 */
import { base64ByteLength, base64ToBytes } from '../contract/base64.ts';
import { takeBreath } from './take-breath.ts';

/** Whole groups of four digits. */
const PIECE_LENGTH = 4 * 1024 * 1024;

/** The bytes of a data element that holds them in base64. */
export async function readEmbeddedBlock(id: string): Promise<Uint8Array<ArrayBuffer>> {
  const text = document.getElementById(id)?.textContent.trim();
  if (!text) throw new Error(`Embedded block ${id} is missing`);
  const bytes = new Uint8Array(base64ByteLength(text));
  for (let start = 0; start < text.length; start += PIECE_LENGTH) {
    // Four digits hold three bytes, so the piece that starts at digit 4,194,304 lands at byte
    // 3,145,728.
    bytes.set(base64ToBytes(text.slice(start, start + PIECE_LENGTH)), (start / 4) * 3);
    await takeBreath();
  }
  return bytes;
}

export async function readGzippedBlock(id: string): Promise<ArrayBuffer> {
  const packed = new Blob([await readEmbeddedBlock(id)]);
  return new Response(packed.stream().pipeThrough(new DecompressionStream('gzip'))).arrayBuffer();
}
