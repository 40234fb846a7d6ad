import { pathSegment, REQUEST_TIMEOUT_MS, UPSTREAM_CALL_TIMEOUT_MS } from '../../../contract/box-requests.ts';
import { ADMIN_OPERATIONS, type AdminOperation } from '../../../shared/admin-operations.ts';
import type { AdminRequest } from '../../../shared/server-requests.ts';
import type { BoxRequest } from '../box-fetch.ts';

const UPLOAD_TIMEOUT_MS = 120_000;

/** What takes longer than other requests. */
const LONG_TIMEOUT_MS: Partial<Record<AdminOperation, number>> = {
  // Several megabytes, over whatever line the person has.
  skillUpload: UPLOAD_TIMEOUT_MS,
  skillArchiveUpload: UPLOAD_TIMEOUT_MS,
  // The server itself calls an outside service before it answers.
  connectorCreate: UPSTREAM_CALL_TIMEOUT_MS,
  connectorUpdate: UPSTREAM_CALL_TIMEOUT_MS,
  connectorProbe: UPSTREAM_CALL_TIMEOUT_MS,
  connectorPersonalCheck: UPSTREAM_CALL_TIMEOUT_MS,
};

/** The request behind an operation; an unknown name or a missing identifier is a fault of the caller. */
export function adminRequest({ operation, params = {}, query = {}, body, bytes }: AdminRequest): BoxRequest {
  if (!isAdminOperation(operation)) throw new Error(`Unknown admin operation: ${operation}`);
  const [method = '', template = ''] = ADMIN_OPERATIONS[operation].split(' ');
  const [path = '', fixedQuery] = template
    .replace(/\{(\w+)\}/g, (_, key: string) => pathSegment(identifier(params, key)))
    .split('?');
  const search = new URLSearchParams(fixedQuery);
  for (const [name, value] of Object.entries(query)) search.set(name, value);
  return {
    method,
    path: search.size > 0 ? `${path}?${search}` : path,
    ...(bytes ? { headers: { 'content-type': 'application/zip' }, body: bytes } : { json: body }),
    timeoutMs: LONG_TIMEOUT_MS[operation] ?? REQUEST_TIMEOUT_MS,
  };
}

function isAdminOperation(name: string): name is AdminOperation {
  return Object.hasOwn(ADMIN_OPERATIONS, name);
}

function identifier(params: Readonly<Record<string, string>>, key: string): string {
  const value = params[key];
  if (!value) throw new Error(`Admin operation is missing the ${key} parameter`);
  return value;
}
