const SCHEME = /^[a-z][a-z0-9+.-]*:/i;
/** Its colon stands before a port, not after a scheme: "localhost:8080". */
const HOST_WITH_PORT = /^[^/:]+:\d+(?:\/|$)/;
const SINGLE_LABEL = /^[a-z0-9](?:[a-z0-9-]*[a-z0-9])?$/i;
const SEARCH_PAGE = 'https://yandex.ru/search/';

export interface TypedAddress {
  readonly url: string;
  /** Where to go when nobody knows the name in `url`. */
  readonly ifUnresolved?: string;
  /** Nobody has asked for https. */
  readonly schemeAdded?: true;
}

/** The web address that somebody means; a bare host is reached by https. */
export function addressFromInput(text: string): string | null {
  const typed = text.trim();
  if (typed === '' || /\s/.test(typed)) return null;
  const url = readAddress(hasScheme(typed) ? typed : `https://${typed}`);
  if (!url || !['http:', 'https:'].includes(url.protocol) || url.hostname === '') return null;
  return url.username === '' && url.password === '' ? url.href : null;
}

/** The address of a host within the organisation's network, such as "wiki" or "wiki:8080/start". */
export function shortNameAddress(text: string): string | null {
  if (/\s/.test(text) || hasScheme(text)) return null;
  const name = leadingName(text);
  if (!SINGLE_LABEL.test(name) || /^\d+$/.test(name) || name.toLowerCase() === 'localhost') return null;
  const url = readAddress(`http://${text}`);
  // "0x7f" is a number to whoever reads addresses, not a name.
  return url?.hostname === name.toLowerCase() ? url.href : null;
}

/** What the address bar does with a text: an address to open, or a search for the words. */
export function addressOrSearch(text: string): TypedAddress | null {
  const typed = text.trim();
  if (typed === '') return null;
  const shortName = shortNameAddress(typed);
  if (shortName !== null) return { url: shortName, ifUnresolved: searchAddress(typed) };
  const address = addressFromInput(typed);
  if (hasScheme(typed)) {
    if (address !== null) return { url: address };
    if (!/\s/.test(typed)) return null;
  } else if (address !== null && namesHost(typed, new URL(address))) return { url: address, schemeAdded: true };
  return { url: searchAddress(typed) };
}

const hasScheme = (text: string) => SCHEME.test(text) && !HOST_WITH_PORT.test(text);

const leadingName = (text: string) => text.replace(/[/:?#].*/s, '');

const namesHost = (typed: string, { port, hostname }: URL) =>
  leadingName(typed).includes('.') || port !== '' || hostname === 'localhost';

const searchAddress = (text: string) => `${SEARCH_PAGE}?text=${encodeURIComponent(text.toWellFormed())}`;

const readAddress = (text: string) => (URL.canParse(text) ? new URL(text) : null);
