import {
  AUTHORIZATION_HEADER,
  bearer,
  CONTENT_TYPE_JSON,
  pathSegment,
  REDIRECTS_REFUSED,
  REQUEST_TIMEOUT_MS,
  resolveServerUrl,
} from '../../contract/box-requests.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import { messageOf } from '../../shared/message-of.ts';
import { NO_SERVER, type ServerAddress } from '../../shared/server-address.ts';
import type { CertificateFault } from '../../shared/session-state.ts';
import { patientFetch } from './patient-fetch.ts';

/** However long it is given. */
const FETCH_GIVES_UP_AFTER_MS = 300_000;

export interface BoxRequest {
  readonly method?: string;
  /** Path and query on the server. */
  readonly path: string;
  readonly headers?: Readonly<Record<string, string>> | undefined;
  /** Sent as JSON, in place of a body. */
  readonly json?: unknown;
  readonly body?: Uint8Array | Blob | FormData | null;
  /** For the whole exchange, the answer's body included; otherwise it takes as long as an ordinary request may. */
  readonly timeoutMs?: number;
  /** Lets the caller abandon the request. */
  readonly signal?: AbortSignal | undefined;
}

/** The server, and the token with which the signed-in person is known there. */
export interface BoxAccess {
  readonly address: ServerAddress;
  getToken(): string | null;
  /** Once it is over, nobody hears of an answer any more. */
  readonly over?: AbortSignal;
  /** Hears of every request that was made and not withdrawn. */
  noteAnswer?(answer: { readonly outcome: string; readonly status?: number }): void;
}

const NOWHERE: BoxSilence = { outcome: 'unreachable', reason: 'No server is chosen', mayBeDone: false };

/** Takes what the caller needs from the answer; what it leaves unread is given up. */
export type AnswerReader<Body> = (answer: Response) => Promise<Body>;

export interface BoxSilence {
  readonly outcome: 'unreachable';
  readonly reason: string;
  /** Where the server is there, and its certificate is what stands in the way. */
  readonly certificate?: CertificateFault | undefined;
  /** The server may have done what was asked: only its answer is missing. */
  readonly mayBeDone: boolean;
}

export type BoxAnswer<Body> =
  ({ readonly outcome: 'response'; readonly body: Body } & Pick<Response, 'ok' | 'status' | 'headers'>) | BoxSilence;

/**
 * Sends a request in the signed-in person's name; every such request goes through here. Trouble on the way is an
 * outcome; an address outside the server is a fault of the caller, and told as one even when nobody is signed in.
 */
export async function boxFetch<Body>(
  { address, getToken, over, noteAnswer }: BoxAccess,
  request: BoxRequest,
  read: AnswerReader<Body>,
): Promise<BoxAnswer<Body> | { readonly outcome: 'no_session' }> {
  if (address.origin === NO_SERVER.origin) return NOWHERE;
  const url = resolveServerUrl(address.origin, request.path);
  const token = getToken();
  if (token === null) return { outcome: 'no_session' };
  // Whatever the caller names, and however it is spelt, the session's own token is sent.
  const headers = new Headers(request.headers);
  headers.set(AUTHORIZATION_HEADER, bearer(token));
  const answer = await exchange(url, request, { headers, redirect: REDIRECTS_REFUSED }, read, over);
  if (!request.signal?.aborted) noteAnswer?.(answer);
  return answer;
}

export type BoxJsonAnswer = BoxAnswer<unknown> | { readonly outcome: 'no_session' };

/** The same for those who read the answer as JSON. */
export function askBox(access: BoxAccess, request: BoxRequest): Promise<BoxJsonAnswer> {
  return boxFetch(access, request, readJson);
}

/** The same without a token, for what comes before the sign-in. */
export async function boxFetchSignedOut<Body>(
  { origin }: ServerAddress,
  request: BoxRequest & { readonly redirect?: 'follow' | 'error' },
  read: AnswerReader<Body>,
): Promise<BoxAnswer<Body>> {
  if (origin === NO_SERVER.origin) return NOWHERE;
  const { redirect = REDIRECTS_REFUSED } = request;
  const headers = new Headers(request.headers);
  return exchange(resolveServerUrl(origin, request.path), request, { headers, redirect }, read);
}

/** The answer's body as JSON; null when it is empty or anything else. */
export async function readJson(answer: Response): Promise<unknown> {
  const text = await answer.text();
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

export async function readNothing(): Promise<null> {
  return null;
}

/** Below 500, these say "not now" and not "no": the session has expired, or the server is busy. */
const NOT_NOW: ReadonlySet<number> = new Set([401, 408, 425, 429]);

/** Whether the server may well take later what it has refused with this status. */
export function isPassingRefusal(status: number): boolean {
  return status >= 500 || NOT_NOW.has(status);
}

/** Null when what it is built from can't name anything on the server. */
export function pathOf(build: () => string): string | null {
  try {
    return build();
  } catch {
    return null;
  }
}

export const itemPath = (collection: string, id: string) => pathOf(() => `${collection}/${pathSegment(id)}`);

async function exchange<Body>(
  url: string,
  { method = 'GET', json, body = null, timeoutMs = REQUEST_TIMEOUT_MS, signal }: BoxRequest,
  { headers, redirect }: { readonly headers: Headers; readonly redirect: 'follow' | 'error' },
  read: AnswerReader<Body>,
  over?: AbortSignal,
): Promise<BoxAnswer<Body>> {
  if (json !== undefined) headers.set('content-type', CONTENT_TYPE_JSON);
  // Where a page's types are known too, they don't take bytes for a body.
  const sent = (json === undefined ? body : JSON.stringify(json)) as string;
  // Node may collect what AbortSignal.any joins, and the deadline with it: the timer holds this one.
  const stop = new AbortController();
  const timer = setTimeout(() => stop.abort(new Error(`No whole answer within ${timeoutMs} ms`)), timeoutMs).unref();
  const ends = [signal, over].filter((end) => end !== undefined);
  const abandon = () => stop.abort(ends.find(({ aborted }) => aborted)?.reason);
  for (const end of ends) end.addEventListener('abort', abandon);
  if (ends.some(({ aborted }) => aborted)) abandon();
  const send = timeoutMs > FETCH_GIVES_UP_AFTER_MS ? patientFetch : fetch;
  try {
    const answer = await send(url, { method, headers, redirect, body: sent, signal: stop.signal });
    const { ok, status } = answer;
    return { outcome: 'response', ok, status, headers: answer.headers, body: await read(answer) };
  } catch (error) {
    const cause = (error instanceof Error && error.cause) || error;
    const certificate = CERTIFICATE_FAULTS[String(asJsonObject(cause).code)];
    const mayBeDone = !certificate && !isFailedConnection(cause);
    return { outcome: 'unreachable', reason: messageOf(cause), certificate, mayBeDone };
  } finally {
    clearTimeout(timer);
    for (const end of ends) end.removeEventListener('abort', abandon);
    stop.abort();
  }
}

/** By the code of the failed connection. */
const CERTIFICATE_FAULTS: Readonly<Record<string, CertificateFault>> = {
  DEPTH_ZERO_SELF_SIGNED_CERT: 'untrusted',
  SELF_SIGNED_CERT_IN_CHAIN: 'untrusted',
  UNABLE_TO_GET_ISSUER_CERT: 'untrusted',
  UNABLE_TO_GET_ISSUER_CERT_LOCALLY: 'untrusted',
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: 'untrusted',
  CERT_SIGNATURE_FAILURE: 'untrusted',
  CERT_UNTRUSTED: 'untrusted',
  INVALID_CA: 'untrusted',
  INVALID_PURPOSE: 'untrusted',
  CERT_HAS_EXPIRED: 'out_of_date',
  CERT_NOT_YET_VALID: 'out_of_date',
  ERR_TLS_CERT_ALTNAME_INVALID: 'other_address',
};

const CONNECTING: readonly unknown[] = ['getaddrinfo', 'connect'];

function isFailedConnection(cause: unknown): boolean {
  // A name with several addresses fails once for each.
  const { code, syscall, errors } = asJsonObject(cause);
  const [first] = Array.isArray(errors) ? errors : [];
  return code === 'UND_ERR_CONNECT_TIMEOUT' || CONNECTING.includes(syscall ?? asJsonObject(first).syscall);
}
