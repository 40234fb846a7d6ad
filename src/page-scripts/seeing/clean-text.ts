import { cutText } from '../../shared/cut-text.ts';
import { searchKey } from '../../shared/search-key.ts';

export const cleanText = (text: string | null | undefined) => (text ?? '').replace(/\s+/g, ' ').trim();

/** Cleaned, and with "…" in place of what is too long. */
export function shortText(text: string | null | undefined, maxLength: number): string {
  const clean = cleanText(text);
  return clean.length > maxLength ? `${cutText(clean, maxLength - 1)}…` : clean;
}

/** For comparing texts. */
export const normalText = (text: string | null | undefined) => searchKey(cleanText(text));

/** Without what the page's styles hide, and with their line breaks as blanks. */
export const renderedText = (element: Element) =>
  // biome-ignore lint/performance/useDomNodeTextContent: what a person reads is asked for
  cleanText((element as Partial<HTMLElement>).innerText ?? element.textContent);
