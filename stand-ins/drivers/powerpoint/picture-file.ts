export interface PictureFile {
  readonly mimeType: string;
  readonly extension: string;
  /** In points, as the picture's pixels are shown on a usual screen. */
  readonly width: number;
  readonly height: number;
}

const POINTS_PER_PIXEL = 0.75;
const PNG = Buffer.from('89504e470d0a1a0a', 'hex');

/** Tells pictures by how they begin; null for anything that PowerPoint wouldn't show everywhere. */
export function openPictureFile(contents: Buffer): PictureFile | null {
  const picture = (mimeType: string, extension: string, width: number, height: number) =>
    width > 0 && height > 0
      ? { mimeType, extension, width: width * POINTS_PER_PIXEL, height: height * POINTS_PER_PIXEL }
      : null;
  if (contents.length < 24) return null;
  if (contents.subarray(0, PNG.length).equals(PNG)) {
    return picture('image/png', '.png', contents.readUInt32BE(16), contents.readUInt32BE(20));
  }
  if (contents.toString('latin1', 0, 4) === 'GIF8') {
    return picture('image/gif', '.gif', contents.readUInt16LE(6), contents.readUInt16LE(8));
  }
  const frame = contents.readUInt16BE(0) === 0xffd8 ? jpegFrame(contents) : null;
  return frame && picture('image/jpeg', '.jpeg', frame.width, frame.height);
}

/** The picture's size stands in the first segment that begins a frame. */
function jpegFrame(contents: Buffer): { readonly width: number; readonly height: number } | null {
  let at = 2;
  while (at + 9 < contents.length && contents[at] === 0xff) {
    const marker = contents[at + 1] ?? 0;
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) return { height: contents.readUInt16BE(at + 5), width: contents.readUInt16BE(at + 7) };
    at += 2 + contents.readUInt16BE(at + 2);
  }
  return null;
}
