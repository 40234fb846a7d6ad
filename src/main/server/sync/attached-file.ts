import { createHash } from 'node:crypto';
import { breathe } from './breathe.ts';

const DATA_URL_HEAD = /^data:([^;,]*)(;base64)?,/;
const UNKNOWN_MIME = 'application/octet-stream';
/** Four characters of base64 stand for three bytes: cut here, no byte is split. */
const PIECE_CHARS = 1 << 18;

export interface AttachedFile {
  /** SHA-256 of the bytes, in hexadecimal digits. */
  readonly id: string;
  readonly mime: string;
  readonly size: number;
}

/** Describes what the address carries; null for an address that carries nothing, or nothing that can be read. */
export async function fileFromDataUrl(url: string): Promise<AttachedFile | null> {
  const [head, mime, base64] = DATA_URL_HEAD.exec(url) ?? [];
  if (head === undefined) return null;
  const content = url.slice(head.length);
  const digest = base64 ? await digestOfBase64(content) : digestOfText(content);
  return digest && { ...digest, mime: mime || UNKNOWN_MIME };
}

type Digest = Pick<AttachedFile, 'id' | 'size'>;

function digestOfText(escaped: string): Digest | null {
  try {
    const bytes = Buffer.from(decodeURIComponent(escaped));
    return { id: createHash('sha256').update(bytes).digest('hex'), size: bytes.length };
  } catch {
    return null;
  }
}

async function digestOfBase64(text: string): Promise<Digest | null> {
  const digits = text.replace(/={1,2}$/, '');
  const hash = createHash('sha256');
  let size = 0;
  for (let at = 0; at < digits.length; at += PIECE_CHARS) {
    const piece = digits.slice(at, at + PIECE_CHARS);
    const bytes = Buffer.from(piece, 'base64');
    // The platform skips what is no base64: the bytes are then fewer.
    if (bytes.length !== Math.floor((piece.length * 3) / 4)) {
      const joined = text.replace(/\s+/g, '');
      return joined.length < text.length ? digestOfBase64(joined) : null;
    }
    hash.update(bytes);
    size += bytes.length;
    await breathe();
  }
  return { id: hash.digest('hex'), size };
}
