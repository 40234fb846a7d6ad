import { shownName } from '../../../shared/hidden-characters.ts';

/** An address as people read it. */
export interface AddressView {
  /** With the port. */
  readonly host: string;
  readonly rest: string;
  readonly security: 'secure' | 'insecure' | 'none';
}

const SECURITY: Readonly<Record<string, AddressView['security']>> = { 'https:': 'secure', 'http:': 'insecure' };

export function addressView(address: string): AddressView {
  if (!URL.canParse(address)) return { host: address, rest: '', security: 'none' };
  const { protocol, host, pathname, search, hash } = new URL(address);
  const rest = `${pathname}${search}${hash}`;
  return { host, rest: rest === '/' ? '' : readable(rest), security: SECURITY[protocol] ?? 'none' };
}

/** Null for an address without one. */
export const hostOfAddress = (address: string): string | null =>
  (URL.canParse(address) && new URL(address).host) || null;

/** Letters in the place of their escapes. */
function readable(path: string): string {
  try {
    return shownName(decodeURI(path));
  } catch {
    return path;
  }
}
