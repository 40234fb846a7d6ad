import { shortText } from '../../seeing/clean-text.ts';
import { seen } from '../page-sight.ts';

export const NAME_CHARS = 150;
export const TEXT_CHARS = 300;
export const ADDRESS_CHARS = 2000;

const INVISIBLE = /[\p{Cf}\p{Variation_Selector}\u{E0000}-\u{E007F}]/gu;
const BLANKS = /[\p{Cc}\s]+/gu;

/** Without the characters that nobody sees. */
export const squash = (text: string | null | undefined) => spaced(text ?? '').trim();

/** A blank at either end stays. */
export const spaced = (text: string) => text.replace(INVISIBLE, '').replace(BLANKS, ' ');

/** The text of a page can't pass for the number of an element. */
export const plain = (text: string) => text.replace(/\[ref=/gi, '[ref:');

export const quote = (text: string, maxLength = NAME_CHARS) => JSON.stringify(plain(shortText(text, maxLength)));

/** What a person sees of a label or a caption. */
export function shownText(element: Element | null | undefined): string {
  const { text, folded } = element ? seen.read(element) : { text: '', folded: true };
  return folded ? '' : squash(text);
}
