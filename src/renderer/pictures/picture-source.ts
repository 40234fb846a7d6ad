import { useEffect, useState } from 'react';
import { base64ToBytes } from '../../contract/base64-text.ts';

/** The browser reads a longer address several times over, and the page stands still meanwhile. */
const LONG_ADDRESS_CHARS = 100_000;
/** Four of them make three bytes. */
const PIECE_CHARS = 1 << 20;

/** What a picture's data URL is drawn from: for a long one a short address of the same bytes, once it is made. */
export function usePictureSource(url: string): string | undefined {
  const isLong = url.length > LONG_ADDRESS_CHARS;
  const [source, setSource] = useState<string>();
  useEffect(() => {
    if (!isLong) return;
    let made = '';
    let wanted = true;
    const use = (blob: Blob) => {
      if (!wanted) return;
      made = URL.createObjectURL(blob);
      setSource(made);
    };
    // The browser tells of a broken one itself.
    readPicture(url).then(use, () => wanted && setSource(url));
    return () => {
      wanted = false;
      URL.revokeObjectURL(made);
    };
  }, [url, isLong]);
  return isLong ? source : url;
}

async function readPicture(url: string): Promise<Blob> {
  const bodyStart = url.indexOf(',') + 1;
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  for (let start = bodyStart; start < url.length; start += PIECE_CHARS) {
    await new Promise((resolve) => setTimeout(resolve));
    pieces.push(base64ToBytes(url.slice(start, start + PIECE_CHARS)));
  }
  return new Blob(pieces, { type: url.slice('data:'.length, url.indexOf(';')) });
}

const addresses = new WeakMap<Element, string>();

/** Keeps for an image what it is made of. */
export const rememberAddress = (image: Element, url: string) => void addresses.set(image, url);
export const addressOf = (image: Element) => addresses.get(image) ?? '';
