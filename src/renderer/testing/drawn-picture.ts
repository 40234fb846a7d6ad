import { base64ToBytes, bytesToBase64 } from '../../contract/base64-text.ts';

/** A picture of this size, in a data URL. */
export function drawnPicture(width: number, height: number, type = 'image/png', quality?: number): string {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('The browser has no canvas');
  context.fillStyle = 'teal';
  context.fillRect(width / 4, height / 4, width / 2, height / 2);
  return canvas.toDataURL(type, quality);
}

/** A photo of this size by a camera that was held this way, as the EXIF standard counts the ways. */
export function drawnPhoto(width: number, height: number, orientation: number, order: 'II' | 'MM' = 'II'): string {
  const [head = '', body = ''] = drawnPicture(width, height, 'image/jpeg').split(',');
  const jpeg = base64ToBytes(body);
  const exif = new DataView(new ArrayBuffer(36));
  const little = order === 'II';
  exif.setUint16(0, 0xffe1);
  exif.setUint16(2, 34);
  new Uint8Array(exif.buffer).set(new TextEncoder().encode(`Exif\0\0${order}`), 4);
  exif.setUint16(12, 42, little);
  exif.setUint32(14, 8, little);
  exif.setUint16(18, 1, little);
  exif.setUint16(20, 0x0112, little);
  exif.setUint16(22, 3, little);
  exif.setUint32(24, 1, little);
  exif.setUint16(28, orientation, little);
  const photo = new Uint8Array([...jpeg.slice(0, 2), ...new Uint8Array(exif.buffer), ...jpeg.slice(2)]);
  return `${head},${bytesToBase64(photo)}`;
}
