/*
 * Makes the two HTTP requests of a bug report: a POST that creates its record, then a PUT that
 * stores the gzip bundle under the id from the receipt. Both go through send, which turns a failed
 * exchange into null. Callers can therefore tell no answer (null) from a refusal (a status with a
 * null or false value) and from success.
 */
import {
  AUTHORIZATION_HEADER,
  bearer,
  CONTENT_TYPE_JSON,
  pathSegment,
  REDIRECTS_REFUSED,
  REQUEST_TIMEOUT_MS,
  resolveServerUrl,
} from '../../../contract/box-requests.ts';
import {
  BUG_REPORT_MAX_MESSAGE_CHARS,
  type BugReportReceipt,
  bugReportReceiptSchema,
} from '../../../contract/bug-reports.ts';
import type { QueuedReport } from './queued-report.ts';

const REPORTS_PATH = '/v1/bug-reports';
/**
 * 300,000 ms, a limit of its own for the upload of a whole bundle.
 */
const BUNDLE_TIMEOUT_MS = 5 * 60 * 1000;

/** Where reports go, and in whose name. */
export interface ReportConnection {
  readonly origin: string;
  readonly token: string;
}

/** Null when the server could not be reached. */
type Answer<Value> = { readonly status: number; readonly value: Value } | null;

/** Makes the report known to the server; the receipt is null when it was refused. */
export async function createReport(
  connection: ReportConnection,
  { message, reportKind: kind, deviceId, facts, clientTimeMs }: QueuedReport,
): Promise<Answer<BugReportReceipt | null>> {
  // A missing message stays undefined, and JSON.stringify then leaves the key out of the body.
  const text = message?.slice(0, BUG_REPORT_MAX_MESSAGE_CHARS);
  const answer = await send(connection, REPORTS_PATH, REQUEST_TIMEOUT_MS, {
    method: 'POST',
    headers: { 'content-type': CONTENT_TYPE_JSON },
    body: JSON.stringify({ message: text, kind, deviceId, facts, clientTimeMs }),
  });
  // An ok answer whose body is no valid receipt also gives a null value, with its success status
  // kept.
  return answer && { status: answer.status, value: answer.ok ? receiptOf(answer.text) : null };
}

/** True when the server has stored the bundle. */
export async function uploadBundle(
  connection: ReportConnection,
  remoteId: string,
  bundle: Uint8Array<ArrayBuffer>,
  eventId: string | undefined,
): Promise<Answer<boolean>> {
  // The event id header is added only when there is an id; spreading undefined adds nothing.
  const answer = await send(connection, bundlePath(remoteId), BUNDLE_TIMEOUT_MS, {
    method: 'PUT',
    headers: { 'content-type': 'application/gzip', ...(eventId && { 'x-sentry-event-id': eventId }) },
    body: bundle,
  });
  return answer && { status: answer.status, value: answer.ok };
}

export function bundleUrl(origin: string, remoteId: string): string {
  return resolveServerUrl(origin, bundlePath(remoteId));
}

function bundlePath(remoteId: string): string {
  return `${REPORTS_PATH}/${pathSegment(remoteId)}/bundle`;
}

async function send({ origin, token }: ReportConnection, path: string, timeoutMs: number, request: RequestInit) {
  try {
    // The authorization header is set after the request's own headers are spread, so it wins over
    // one of the same name.
    const answer = await fetch(resolveServerUrl(origin, path), {
      ...request,
      headers: { ...request.headers, [AUTHORIZATION_HEADER]: bearer(token) },
      redirect: REDIRECTS_REFUSED,
      signal: AbortSignal.timeout(timeoutMs),
    });
    // The body is read inside the try and under the same time limit: a connection that breaks
    // halfway gives null, even though a status had already come.
    return { status: answer.status, ok: answer.ok, text: await answer.text() };
  } catch {
    return null;
  }
}

function receiptOf(text: string): BugReportReceipt | null {
  try {
    const receipt = bugReportReceiptSchema.parse(JSON.parse(text));
    // The result isn't used. If the call throws for this id, the receipt counts as unreadable
    // here, and bundlePath doesn't meet the id later.
    pathSegment(receipt.id);
    return receipt;
  } catch {
    return null;
  }
}
