import { hasHiddenCharacters } from '../../shared/hidden-characters.ts';
import { listedUrl, titleWithoutSecrets } from '../browser/address-secrets.ts';

const ENCODED_LETTERS = /(?:%[89a-f][\da-f])+/gi;

/** As the model reads it: without secrets, and with letters of any language in place of their codes. */
export const shownAddress = (address: string) => listedUrl(address).replace(ENCODED_LETTERS, lettersOf);

export const shownTitle = ({ title, url }: { readonly title: string; readonly url: string }) =>
  titleWithoutSecrets(title, url);

function lettersOf(codes: string): string {
  try {
    const letters = decodeURIComponent(codes);
    return hasHiddenCharacters(letters) || /\s/.test(letters) ? codes : letters;
  } catch {
    return codes;
  }
}
