import { unzipSync } from 'fflate';

const CONTENT = 'word/document.xml';
const LONGEST_CONTENT_BYTES = 100 * 1024 * 1024;

const WHAT_SHOWS = /<w:t(?: [^>]*)?>([^<]*)<\/w:t>|<w:(tab|br)(?: [^>]*)?\/>|<\/w:(p)>/g;

/** The words of a Word document, a line for each paragraph; null when it is none. */
export function readDocx(bytes: Uint8Array): string | null {
  const content = unpacked(bytes);
  if (!content) return null;
  const text = new TextDecoder().decode(content);
  const pieces = Array.from(text.matchAll(WHAT_SHOWS), ([, words, mark, end]) => {
    if (words !== undefined) return unescaped(words);
    return end ? '\n\n' : mark === 'tab' ? '\t' : '\n';
  });
  return pieces
    .join('')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

function unpacked(bytes: Uint8Array): Uint8Array | undefined {
  try {
    const filter = ({ name, originalSize }: { readonly name: string; readonly originalSize: number }) =>
      name === CONTENT && originalSize <= LONGEST_CONTENT_BYTES;
    return unzipSync(bytes, { filter })[CONTENT];
  } catch {
    return undefined;
  }
}

const unescaped = (text: string) =>
  text
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&apos;', "'")
    .replaceAll('&amp;', '&');
