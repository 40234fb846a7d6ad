import { base64ToBytes } from '../contract/base64-text.ts';
import { FILE_MAX_BYTES } from '../contract/file-limits.ts';
import { utf8Bytes } from '../contract/utf8.ts';

const SCHEME = 'data:';
const BASE64_MARK = ';base64';
const UNKNOWN_MIME = 'application/octet-stream';

/** Room for what stands before a picture's bytes. */
export const DATA_URL_OVERHEAD = 64;
export const PICTURE_DATA_URL_LIMIT = dataUrlLimit(FILE_MAX_BYTES, DATA_URL_OVERHEAD);

/** Longest address that so many bytes may take, to refuse a longer one before it is decoded. */
export function dataUrlLimit(maxBytes: number, overhead: number): number {
  return Math.ceil((maxBytes * 4) / 3) + overhead;
}

export interface DataUrlContent {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** Lower-case type without its parameters. */
  readonly mime: string;
}

export function decodeDataUrl(url: string): DataUrlContent | null {
  const comma = url.indexOf(',');
  if (!url.startsWith(SCHEME) || comma === -1) return null;
  const head = url.slice(SCHEME.length, comma).toLowerCase();
  const payload = url.slice(comma + 1);
  try {
    const bytes = head.endsWith(BASE64_MARK) ? base64ToBytes(payload) : utf8Bytes(decodeURIComponent(payload));
    return { bytes, mime: head.split(';', 1)[0]!.trim() || UNKNOWN_MIME };
  } catch {
    return null;
  }
}
