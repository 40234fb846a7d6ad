/** The organisation's server as the program talks to it: scheme, host and port, nothing else. */
export interface ServerAddress {
  readonly origin: string;
}

/** Until the person names one: nothing is sent anywhere. */
export const NO_SERVER: ServerAddress = { origin: '' };

export type ServerAddressDefect =
  'empty' | 'not_absolute' | 'protocol' | 'credentials' | 'path' | 'query' | 'fragment' | 'insecure';

const LOOPBACK_NAMES = ['localhost', '127.0.0.1', '::1', '[::1]'];

export const RECENT_SERVERS_LIMIT = 5;

const WINDOW_TEXTS: Readonly<Record<ServerAddressDefect, string>> = {
  empty: 'Укажите адрес сервера.',
  not_absolute: 'Это не похоже на адрес. Пример: https://orvanta.example.ru',
  protocol: 'Адрес должен начинаться с https:// (или http:// для сервера на этой машине).',
  credentials: 'Адрес не должен содержать имя и пароль.',
  path: 'Укажите только адрес сервера, без пути после него.',
  query: 'Укажите только адрес сервера, без параметров после «?».',
  fragment: 'Укажите только адрес сервера, без «#».',
  insecure: 'Для внешнего адреса нужен https — по http можно обращаться только к этой машине.',
};

/** What the person reads of an address that isn't one. */
export const serverAddressTrouble = (reason: ServerAddressDefect) => WINDOW_TEXTS[reason];

export class ServerAddressError extends Error {
  readonly reason: ServerAddressDefect;

  constructor(reason: ServerAddressDefect, message: string) {
    super(message);
    this.name = 'ServerAddressError';
    this.reason = reason;
  }
}

export function parseServerAddress(text: string): ServerAddress {
  const trimmed = text.trim();
  if (trimmed === '') throw new ServerAddressError('empty', 'Server address must not be empty');
  const url = parseUrl(trimmed);
  if (!url) {
    throw new ServerAddressError('not_absolute', 'Server address must be an absolute http or https URL');
  }
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new ServerAddressError('protocol', `Server address must use http or https, got ${url.protocol}`);
  }
  if (url.username || url.password) {
    throw new ServerAddressError('credentials', 'Server address must not carry credentials');
  }
  if (url.pathname !== '/') {
    throw new ServerAddressError('path', `Server address must not carry a path, got ${url.pathname}`);
  }
  if (url.search) throw new ServerAddressError('query', 'Server address must not carry a query string');
  if (url.hash) throw new ServerAddressError('fragment', 'Server address must not carry a fragment');
  if (url.protocol === 'http:' && !isLoopbackName(url.hostname)) {
    throw new ServerAddressError(
      'insecure',
      `Server address must use https for ${url.hostname}; plain http is allowed only for loopback`,
    );
  }
  return { origin: url.origin };
}

/** The names under which a server on this machine may be addressed. */
export function isLoopbackName(host: string): boolean {
  return LOOPBACK_NAMES.includes(host.toLowerCase());
}

export type PlannedAddressChange =
  | { readonly kind: 'invalid'; readonly message: string }
  | { readonly kind: 'unchanged' }
  | { readonly kind: 'change'; readonly origin: string };

/** What typing this address would do, in the words of the sign-in screen. */
export function plannedAddressChange(current: ServerAddress, text: string): PlannedAddressChange {
  try {
    const { origin } = parseServerAddress(text);
    return origin === current.origin ? { kind: 'unchanged' } : { kind: 'change', origin };
  } catch (error) {
    const reason = error instanceof ServerAddressError ? error.reason : 'not_absolute';
    return { kind: 'invalid', message: serverAddressTrouble(reason) };
  }
}

export interface AddressSources {
  readonly envUrl?: string | undefined;
  readonly storedUrl?: string | undefined;
  /** The organisation's own server, where the build names it. */
  readonly defaultUrl?: string | undefined;
}

/** A bad address from the environment stops the start; a bad stored one gives way to the default. */
export function resolveServerAddress({ envUrl, storedUrl, defaultUrl }: AddressSources): ServerAddress {
  if (envUrl) return parseServerAddress(envUrl);
  return (storedUrl && validOrigin(storedUrl)) || (defaultUrl ? parseServerAddress(defaultUrl) : NO_SERVER);
}

/** The servers offered at sign-in: the current one first, each once. */
export function recentServers(stored: readonly string[], current: string): string[] {
  const origins = stored.map((text) => validOrigin(text)?.origin).filter((origin) => origin !== undefined);
  const known = current === NO_SERVER.origin ? origins : [current, ...origins];
  return [...new Set(known)].slice(0, RECENT_SERVERS_LIMIT);
}

export function recentServersAfterSwitch(stored: readonly string[], current: string, next: string): string[] {
  return recentServers(recentServers(stored, current), next);
}

function validOrigin(text: string): ServerAddress | null {
  try {
    return parseServerAddress(text);
  } catch {
    return null;
  }
}

function parseUrl(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}
