import type { Copied } from '../../messages/web-view.ts';
import { base64 } from '../base64.ts';

const PNG = 'image/png';
const SAME_COPY_MS = 1000;
/** It lies there for a moment while something else is copied. */
const NOTHING = JSON.stringify({ text: '', html: '', image: null } satisfies Copied);

/** In the DOM's types it is missing still. */
interface UnsanitizedReading {
  read(options: { readonly unsanitized: readonly string[] }): Promise<ClipboardItem[]>;
}

/** Runs in a page of the platform's own, which has the focus: Chromium lends the clipboard to such a page alone. */
export function watchClipboard(tell: (copied: Copied) => void): (content: Copied) => Promise<void> {
  /** Chromium tells of what was written here, too, and of one copy several times. */
  let known = '';
  let writing = false;
  const remember = (content: string) => {
    known = content;
    // Later it may have been replaced by another program, and then copied here again.
    setTimeout(() => {
      if (known === content) known = '';
    }, SAME_COPY_MS);
  };
  const tellNews = async () => {
    const copied = await read();
    const content = JSON.stringify(copied);
    if (writing || content === known || content === NOTHING) return;
    remember(content);
    tell(copied);
  };
  navigator.clipboard.addEventListener('clipboardchange', () => void tellNews());
  return async (content) => {
    writing = true;
    try {
      if (content.image === null) writeTexts(content);
      else await navigator.clipboard.write([itemOf(content)]);
      remember(JSON.stringify(await read()));
    } finally {
      writing = false;
    }
  };
}

/** Clipboards take pictures as PNG only. */
export async function copyPicture(url: string): Promise<void> {
  const picture = new Image();
  picture.src = url;
  await picture.decode();
  const canvas = new OffscreenCanvas(picture.naturalWidth, picture.naturalHeight);
  canvas.getContext('2d')?.drawImage(picture, 0, 0);
  await navigator.clipboard.write([new ClipboardItem({ [PNG]: canvas.convertToBlob({ type: PNG }) })]);
}

async function read(): Promise<Copied> {
  const clipboard = navigator.clipboard as unknown as UnsanitizedReading;
  const [item] = await clipboard.read({ unsanitized: ['text/html'] });
  const find = async (type: string) => (item?.types.includes(type) ? item.getType(type) : null);
  const [text, html, image] = await Promise.all(['text/plain', 'text/html', PNG].map(find));
  return {
    text: (await text?.text()) ?? '',
    html: (await html?.text()) ?? '',
    image: image ? base64.encode(new Uint8Array(await image.arrayBuffer())) : null,
  };
}

/** Unlike a clipboard item, this keeps the HTML as it is. */
function writeTexts({ text, html }: Copied): void {
  const fill = (copy: ClipboardEvent) => {
    copy.preventDefault();
    copy.clipboardData?.setData('text/plain', text);
    if (html) copy.clipboardData?.setData('text/html', html);
  };
  document.addEventListener('copy', fill, { once: true });
  document.execCommand('copy');
  document.removeEventListener('copy', fill);
}

function itemOf({ text, html, image }: Copied): ClipboardItem {
  return new ClipboardItem({
    ...(text && { 'text/plain': text }),
    ...(html && { 'text/html': html }),
    ...(image && { [PNG]: new Blob([base64.decode(image) as Uint8Array<ArrayBuffer>], { type: PNG }) }),
  });
}
