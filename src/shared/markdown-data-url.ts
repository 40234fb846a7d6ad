import { bytesToBase64 } from '../contract/base64-text.ts';
import { utf8Bytes } from '../contract/utf8.ts';
import { decodeDataUrl } from './data-url.ts';

/** The type under which the text of an attached document travels. */
export const MARKDOWN_MIME = 'text/markdown';

export function markdownDataUrl(markdown: string): string {
  return `data:${MARKDOWN_MIME};base64,${bytesToBase64(utf8Bytes(markdown))}`;
}

export function markdownOfDataUrl(url: string): string | null {
  const content = decodeDataUrl(url);
  return content && new TextDecoder().decode(content.bytes);
}
