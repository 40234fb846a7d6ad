import type { BrowserTab } from '../../../shared/browser-thread.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import { shownHost } from '../../../shared/shown-host.ts';

type ConnectedTab = Pick<BrowserTab, 'url' | 'asked' | 'failure' | 'certificateUntrusted'>;

/** An address as people read it. */
interface AddressView {
  /** With the port. */
  readonly host: string;
  readonly rest: string;
}

export function addressView(address: string): AddressView {
  const { host, pathname, search, hash } = URL.parse(address) ?? { host: '' };
  if (!host) return { host: address, rest: '' };
  const rest = `${pathname}${search}${hash}`;
  return { host: shownHost(host), rest: rest === '/' ? '' : readable(rest) };
}

export type Connection = 'secure' | 'insecure' | 'untrusted';

/** How the page of a tab has come; null for one that hasn't, and while the address of the next one stands there. */
export function connectionOf({ url, asked, failure, certificateUntrusted }: ConnectedTab): Connection | null {
  if (asked !== undefined) return null;
  if (certificateUntrusted) return 'untrusted';
  if (failure !== null) return null;
  return url.startsWith('https:') ? 'secure' : url.startsWith('http:') ? 'insecure' : null;
}

/** Null for an address without one. */
export const hostOfAddress = (address: string): string | null =>
  (URL.canParse(address) && shownHost(new URL(address).host)) || null;

/** As it stands in the address bar, where it can be changed and opened again. */
export function editableAddress(address: string): string {
  const host = URL.canParse(address) ? new URL(address).host : '';
  return host === '' ? address : address.replace(host, shownHost(host));
}

/** Letters in the place of their escapes. */
function readable(path: string): string {
  try {
    return shownName(decodeURI(path));
  } catch {
    return path;
  }
}
