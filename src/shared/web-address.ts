const WEB_SCHEMES = ['http:', 'https:'];

/** The address of a page that anybody may open; null for anything else. */
export function webPageAddress(text: string): URL | null {
  if (!URL.canParse(text)) return null;
  const address = new URL(text);
  const { protocol, hostname, username, password } = address;
  return WEB_SCHEMES.includes(protocol) && hostname !== '' && username === '' && password === '' ? address : null;
}

/** Of the document itself, whatever place within it is meant. */
export const withoutFragment = (address: string) => address.replace(/#.*/s, '');

/** Whether a fragment is an address of its own: sites of one document keep their pages behind a "#". */
export const isRoute = (fragment: string) => /^#!?\//.test(fragment);

export const siteOf = ({ hostname }: URL) => hostname.replace(/^www\./, '');

/** The same for addresses that differ in scheme, fragment, closing slashes and escapes only. */
export function pageKey(address: URL): string {
  const { port, pathname, search } = address;
  // A run of slashes is tried at its first one only: from each, a million would take hours.
  return `${siteOf(address)}:${port}${decoded(pathname).replace(/(?<!\/)\/+$/, '')}${decoded(search)}`;
}

function decoded(part: string): string {
  try {
    return decodeURI(part);
  } catch {
    return part;
  }
}
