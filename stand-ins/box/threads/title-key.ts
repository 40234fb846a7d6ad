import { plainLetters } from '../../plain-letters.ts';

/** Longer titles are told apart by their beginning. */
const KEY_LENGTH = 200;
/** Latin letters come after the Russian ones, as they do in a Russian list. */
const AFTER_RUSSIAN = 0x1000;

/** By which titles are compared and searched: without regard to case, "ё" as "е", in one line. */
export function titleKey(title: string): string {
  return plainLetters(title)
    .replace(/\p{Cc}+/gu, ' ')
    .slice(0, KEY_LENGTH)
    .replace(/[a-z]/g, (letter) => String.fromCharCode(letter.charCodeAt(0) + AFTER_RUSSIAN));
}
