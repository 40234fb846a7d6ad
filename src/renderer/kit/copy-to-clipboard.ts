import { decodeDataUrl } from '../../shared/data-url.ts';
import { toast } from './toast-store.ts';

/** Tells whether the text has reached the clipboard; the person hears of a failure. */
export async function copyToClipboard(text: string): Promise<boolean> {
  const copied = await copyText(text);
  if (!copied) {
    toast({
      variant: 'destructive',
      title: 'Копирование',
      description: 'Оболочка не дала доступ к буферу обмена.',
    });
  }
  return copied;
}

/** Copies a text that keeps its form where it is pasted; the plain text alone where that is refused. */
export async function copyRichToClipboard(plain: string, html: string | Promise<string>): Promise<boolean> {
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'text/plain': plain, 'text/html': html })]);
    return true;
  } catch {
    return copyToClipboard(plain);
  }
}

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

async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copySelected(text);
  }
}

/** The browser's older way to copy, which needs neither a permission nor a focused window. */
function copySelected(text: string): boolean {
  const focused = document.activeElement;
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position: fixed; opacity: 0';
  // An open dialog takes the focus back from whatever lies outside of it.
  (focused?.closest('[role="dialog"]') ?? document.body).append(field);
  try {
    field.select();
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
}
