import { copyToClipboard } from './copy-text.ts';

/** Copies a text that keeps its form where it is pasted; the plain text alone where that is refused. */
export async function copyRichToClipboard(plain: string, html: string): Promise<boolean> {
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'text/plain': plain, 'text/html': html })]);
    return true;
  } catch {
    return copyToClipboard(plain);
  }
}
