import { base64ToBytes } from '../../contract/base64-text.ts';

export interface PictureSize {
  readonly width: number;
  readonly height: number;
}

const PREFIX_CHARS = 64;
const BASE64_HEAD = /^data:image\/[^;,]+;base64,/;
/** Of a photo, the size may stand behind a small copy of it. */
const HEAD_CHARS = 256 * 1024;

/** The size of the picture that a data URL holds, read without drawing it; null when it can't be told. */
export function imageSize(url: string): PictureSize | null {
  const head = BASE64_HEAD.exec(url.slice(0, PREFIX_CHARS))?.[0];
  if (!head) return null;
  const digits = url.slice(head.length, head.length + HEAD_CHARS);
  try {
    const { buffer } = base64ToBytes(digits.slice(0, digits.length - (digits.length % 4)));
    const size = sizeOf(new DataView(buffer));
    return size && size.width > 0 && size.height > 0 ? size : null;
  } catch {
    // Not base64, or it ends before the size.
    return null;
  }
}

const PNG = 0x89504e47;
const JPEG = 0xffd8;

function sizeOf(bytes: DataView): PictureSize | null {
  if (bytes.getUint32(0) === PNG) return { width: bytes.getUint32(16), height: bytes.getUint32(20) };
  if (textAt(bytes, 0) === 'GIF8') return { width: bytes.getUint16(6, true), height: bytes.getUint16(8, true) };
  if (bytes.getUint16(0) === JPEG) return jpegSize(bytes);
  return textAt(bytes, 0) === 'RIFF' && textAt(bytes, 8) === 'WEBP' ? webpSize(bytes) : null;
}

const textAt = (bytes: DataView, at: number) =>
  String.fromCharCode(...new Uint8Array(bytes.buffer, bytes.byteOffset + at, 4));

const FILL = 0xff;
const APP1 = 0xe1;
/** Among the markers of frames, these begin something else. */
const NOT_FRAMES: readonly number[] = [0xc4, 0xc8, 0xcc];

function jpegSize(bytes: DataView): PictureSize | null {
  let sideways = false;
  for (let at = 2; at + 4 <= bytes.byteLength; ) {
    if (bytes.getUint8(at) !== FILL) return null;
    const marker = bytes.getUint8(at + 1);
    if (marker === FILL) {
      at += 1;
      continue;
    }
    if (marker >= 0xc0 && marker <= 0xcf && !NOT_FRAMES.includes(marker)) {
      const [height, width] = [bytes.getUint16(at + 5), bytes.getUint16(at + 7)];
      return sideways ? { width: height, height: width } : { width, height };
    }
    if (marker === APP1) sideways ||= isSideways(bytes, at + 4);
    at += 2 + bytes.getUint16(at + 2);
  }
  return null;
}

const LITTLE_ENDIAN = 0x4949;
const ENTRY_BYTES = 12;
const ORIENTATION = 0x0112;

/** Whether a camera was held upright: the picture is drawn turned by a quarter. */
function isSideways(bytes: DataView, start: number): boolean {
  if (textAt(bytes, start) !== 'Exif') return false;
  const tiff = start + 6;
  const little = bytes.getUint16(tiff) === LITTLE_ENDIAN;
  const directory = tiff + bytes.getUint32(tiff + 4, little);
  const entries = bytes.getUint16(directory, little);
  for (let entry = directory + 2; entry < directory + 2 + entries * ENTRY_BYTES; entry += ENTRY_BYTES) {
    if (bytes.getUint16(entry, little) !== ORIENTATION) continue;
    const orientation = bytes.getUint16(entry + 8, little);
    return orientation >= 5 && orientation <= 8;
  }
  return false;
}

function webpSize(bytes: DataView): PictureSize | null {
  switch (textAt(bytes, 12)) {
    case 'VP8X':
      // Three bytes each, one less than the size.
      return { width: (bytes.getUint32(24, true) & 0xffffff) + 1, height: (bytes.getUint32(26, true) >>> 8) + 1 };
    case 'VP8L': {
      const bits = bytes.getUint32(21, true);
      return { width: (bits & 0x3fff) + 1, height: ((bits >>> 14) & 0x3fff) + 1 };
    }
    case 'VP8 ':
      return { width: bytes.getUint16(26, true) & 0x3fff, height: bytes.getUint16(28, true) & 0x3fff };
    default:
      return null;
  }
}

const LEAST_SIDE = 48;

/** The place of a picture that is drawn no higher than this, known before it loads. */
export function thumbnailBox(size: PictureSize | null, limit: number): PictureSize {
  if (!size) return { width: limit, height: limit };
  const height = Math.min(limit, size.height);
  const width = Math.round((size.width * height) / size.height);
  return { width: Math.max(LEAST_SIDE, width), height: Math.max(LEAST_SIDE, height) };
}
