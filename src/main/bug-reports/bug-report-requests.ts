import { pathSegment, resolveServerUrl } from '../../contract/box-requests.ts';
import { BUG_REPORT_MAX_MESSAGE_CHARS, bugReportReceiptSchema } from '../../contract/bug-reports.ts';
import { type BoxAccess, boxFetch, readJson } from '../server/box-fetch.ts';
import type { QueuedReport } from './queued-report.ts';

const REPORTS_PATH = '/v1/bug-reports';
const BUNDLE_TIMEOUT_MS = 5 * 60 * 1000;

/** A report as the server knows it. */
export interface RemoteReport {
  readonly remoteId: string;
  /** Shown to the person. */
  readonly code: string;
  /** Where its bundle will lie. */
  readonly bundleUrl: string;
}

/** Makes the report known to the server; the answer's body is null when it was refused. */
export function createReport(
  access: BoxAccess,
  { message, reportKind: kind, deviceId, facts, clientTimeMs }: QueuedReport,
) {
  const text = message?.slice(0, BUG_REPORT_MAX_MESSAGE_CHARS);
  const request = {
    method: 'POST',
    path: REPORTS_PATH,
    json: { message: text, kind, deviceId, facts, clientTimeMs },
  };
  return boxFetch(access, request, async (answer) =>
    answer.ok ? remoteReport(await readJson(answer), access.address.origin) : null,
  );
}

/** The answer's body is true when the server has stored the bundle. */
export function uploadBundle(access: BoxAccess, remoteId: string, bundle: Uint8Array, eventId: string | undefined) {
  const request = {
    method: 'PUT',
    path: bundlePath(remoteId),
    headers: { 'content-type': 'application/gzip', ...(eventId && { 'x-sentry-event-id': eventId }) },
    body: bundle,
    timeoutMs: BUNDLE_TIMEOUT_MS,
  };
  return boxFetch(access, request, async ({ ok }) => ok);
}

function remoteReport(body: unknown, origin: string): RemoteReport | null {
  const receipt = bugReportReceiptSchema.safeParse(body).data;
  if (!receipt) return null;
  const { id: remoteId, code } = receipt;
  try {
    return { remoteId, code, bundleUrl: resolveServerUrl(origin, bundlePath(remoteId)) };
  } catch {
    return null;
  }
}

function bundlePath(remoteId: string): string {
  return `${REPORTS_PATH}/${pathSegment(remoteId)}/bundle`;
}
