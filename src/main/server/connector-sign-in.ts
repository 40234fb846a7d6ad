import { REQUEST_TIMEOUT_MS, UPSTREAM_CALL_TIMEOUT_MS } from '../../contract/box-requests.ts';
import { asJsonObject, type JsonObject } from '../../contract/json-object.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import type {
  ConnectionDrop,
  ConnectionStart,
  ConnectorKeys,
  KeySubmission,
} from '../../shared/connector-connection.ts';
import { isLoopbackName } from '../../shared/server-address.ts';
import { itemPath } from './box-fetch.ts';
import type { ServerSession } from './connection/server-session.ts';

const REFUSAL_CODE = /^[a-z][a-z0-9_]{0,63}$/;

interface Refused {
  readonly ok: false;
  readonly code: string;
}

const NOT_FOUND: Refused = { ok: false, code: 'not_found' };

export interface ConnectionStartDeps {
  readonly session: Pick<ServerSession, 'post' | 'getToken'>;
  /** Opens the address in the system's browser; rejects when that can't be done. */
  open(address: string): Promise<void>;
}

/** Sends the person to the outside service's own sign-in; the server learns there how it ended. */
export async function startConnection({ session, open }: ConnectionStartDeps, id: string): Promise<ConnectionStart> {
  const path = connectionPath(id);
  if (!path) return NOT_FOUND;
  const asking = session.getToken();
  const answer = accepted(await session.post(path, UPSTREAM_CALL_TIMEOUT_MS));
  if (!answer.ok) return answer;
  // Whoever agreed there now would lend their account to the person who has signed out meanwhile.
  if (session.getToken() !== asking) return { ok: false, code: 'no_session' };
  const address = authorizeUrl(answer.body);
  if (!address) return { ok: false, code: 'no_authorize_url' };
  try {
    await open(address);
  } catch {
    return { ok: false, code: 'browser_refused' };
  }
  const { expiresAt } = answer.body;
  return { ok: true, expiresAt: typeof expiresAt === 'string' && expiresAt !== '' ? expiresAt : null };
}

export async function dropConnection({ remove }: Pick<ServerSession, 'remove'>, id: string): Promise<ConnectionDrop> {
  const path = connectionPath(id);
  if (!path) return NOT_FOUND;
  const answer = accepted(await remove(path, REQUEST_TIMEOUT_MS));
  return answer.ok ? { ok: true } : answer;
}

export async function submitKey(
  { put }: Pick<ServerSession, 'put'>,
  { id, values }: ConnectorKeys,
): Promise<KeySubmission> {
  const path = connectionPath(id);
  if (!path) return NOT_FOUND;
  const answer = accepted(await put(path, { values }, UPSTREAM_CALL_TIMEOUT_MS));
  if (!answer.ok) return answer;
  return { ok: true, warning: answer.body.warning === 'limited_access' ? 'limited_access' : null };
}

/** What the page sent, as far as it is text. */
export function keyInput(value: unknown): ConnectorKeys {
  const { id, values } = asJsonObject(value);
  const fields = Object.entries(asJsonObject(values));
  return {
    id: typeof id === 'string' ? id : '',
    values: Object.fromEntries(fields.filter((field): field is [string, string] => typeof field[1] === 'string')),
  };
}

function connectionPath(id: string): string | null {
  const path = itemPath('/v1/connectors', id);
  return path && `${path}/connection`;
}

function accepted(reply: BoxReply): Refused | { readonly ok: true; readonly body: JsonObject } {
  if (reply.outcome !== 'response') return { ok: false, code: reply.outcome };
  const body = asJsonObject(reply.body);
  if (reply.status < 400) return { ok: true, body };
  const { error } = body;
  return { ok: false, code: typeof error === 'string' && REFUSAL_CODE.test(error) ? error : `http_${reply.status}` };
}

/** The address as the server wrote it, where a browser may be sent there: https, or a service on this machine. */
function authorizeUrl({ authorizeUrl: address }: JsonObject): string | null {
  if (typeof address !== 'string' || !URL.canParse(address)) return null;
  const { protocol, hostname } = new URL(address);
  return protocol === 'https:' || (protocol === 'http:' && isLoopbackName(hostname)) ? address : null;
}
