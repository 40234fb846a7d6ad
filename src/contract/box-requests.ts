export const AUTH_SIGN_IN_PATH = '/api/auth/sign-in/email';
export const AUTH_SIGN_OUT_PATH = '/api/auth/sign-out';

/** Answer header of a successful e-mail sign-in; carries the session token. */
export const SET_AUTH_TOKEN_HEADER = 'set-auth-token';
export const AUTHORIZATION_HEADER = 'authorization';
export const ORIGIN_HEADER = 'origin';
/** Seconds to wait after a rate-limited sign-in. */
export const RETRY_AFTER_HEADER = 'x-retry-after';

export const CONTENT_TYPE_JSON = 'application/json';
export const EMPTY_JSON_BODY = '{}';

export const REQUEST_TIMEOUT_MS = 15_000;
/** For requests during which the server itself waits for an outside service. */
export const UPSTREAM_CALL_TIMEOUT_MS = 60_000;

/** Redirect mode of every request: followed, a redirect could carry the token elsewhere. */
export const REDIRECTS_REFUSED = 'error';

export function bearer(token: string): string {
  return `Bearer ${token}`;
}

/** The only way from a path to an address that is requested with the person's token. */
export function resolveServerUrl(serverAddress: string, path: string): string {
  const { origin } = new URL(serverAddress);
  const url = new URL(path, origin);
  if (url.origin !== origin) {
    throw new Error(`Refusing to reach ${url.origin}: only the configured server origin ${origin} is allowed`);
  }
  return url.href;
}

/** One segment of a path. Encoding leaves "." and ".." as they are, and they would lead to another route. */
export function pathSegment(value: string): string {
  if (value === '' || value === '.' || value === '..') {
    throw new Error(`Refusing ${JSON.stringify(value)} as a path segment`);
  }
  return encodeURIComponent(value);
}
