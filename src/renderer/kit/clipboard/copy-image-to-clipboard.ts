import { decodeDataUrl } from '../../../shared/data-url.ts';

const PNG = 'image/png';

/** Takes the picture as a data URL; tells whether it has reached the clipboard, where every program reads PNG. */
export async function copyImageToClipboard(url: string): Promise<boolean> {
  try {
    const png = pngOf(blobOfPictureUrl(url));
    // A clipboard that refuses doesn't wait for the picture, and nobody hears of its failure.
    png.catch(() => {});
    // Begun before the picture is ready: later it would no longer count as the person's wish.
    await navigator.clipboard.write([new ClipboardItem({ [PNG]: png })]);
    return true;
  } catch {
    return false;
  }
}

function blobOfPictureUrl(url: string): Blob {
  const picture = decodeDataUrl(url);
  if (!picture) throw new Error('Not a data URL');
  return new Blob([picture.bytes], { type: picture.mime });
}

async function pngOf(picture: Blob): Promise<Blob> {
  if (picture.type === PNG) return picture;
  const bitmap = await createImageBitmap(picture);
  const canvas = document.createElement('canvas');
  canvas.width = bitmap.width;
  canvas.height = bitmap.height;
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0);
  bitmap.close();
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, PNG));
  if (!png) throw new Error('Failed to encode the picture');
  return png;
}
