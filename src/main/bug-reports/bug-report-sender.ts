import { pathSegment, resolveServerUrl } from '../../contract/box-requests.ts';
import { BUG_REPORT_MAX_MESSAGE_CHARS } from '../../contract/bug-report-limits.ts';
import { bugReportReceiptSchema, DEFAULT_BUG_REPORT_KIND } from '../../contract/bug-reports.ts';
import type { Logger } from '../log/logger.ts';
import { type BoxAccess, boxFetch, isPassingRefusal, readJson } from '../server/box-fetch.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import type { TelemetryGate } from '../telemetry/telemetry-gate.ts';
import type { QueuedReport } from './bug-report-queue.ts';
import type { ReportOwner, ReportRoute } from './report-route.ts';

const REPORTS_PATH = '/v1/bug-reports';
const BUNDLE_TIMEOUT_MS = 5 * 60 * 1000;
const TOO_MANY_REQUESTS = 429;

/** `failed`: the server may well take later what it has refused now. */
type Obstacle = 'no_session' | 'unreachable' | 'refused' | 'failed' | 'rate_limited';

export type PushOutcome =
  | { readonly state: 'queued'; readonly reason: Obstacle }
  | { readonly state: 'bundle_pending'; readonly code: string; readonly reason: Obstacle }
  | { readonly state: 'sent'; readonly code: string };

export interface BugReportSenderDeps {
  readonly route: Pick<ReportRoute, 'mayLeave' | 'queueOf'>;
  session(): Pick<ServerSession, 'address' | 'getToken'> | null;
  readonly telemetry: Pick<TelemetryGate, 'captureReport'>;
  readonly logger: Logger;
}

export interface BugReportSender {
  /** Sends one queued report: first the record, then its bundle. What has arrived leaves the queue. */
  push(owner: ReportOwner | null, report: QueuedReport): Promise<PushOutcome>;
  /** Sends what waits, oldest first. False when some of it is worth another try soon. */
  drain(owner: ReportOwner | null): Promise<boolean>;
}

type KnownReport = QueuedReport & { readonly remoteId: string; readonly code: string };

export function createBugReportSender({ route, session, telemetry, logger }: BugReportSenderDeps): BugReportSender {
  const running = new Map<string, Promise<PushOutcome>>();

  /** Looked at anew for each request: another person may have signed in since the last. */
  const inNameOf = async <Answer>(owner: ReportOwner | null, request: (access: BoxAccess) => Promise<Answer>) => {
    const current = session();
    if (!current || !route.mayLeave(owner)) return { outcome: 'no_session' } as const;
    return request({ address: current.address(), getToken: () => current.getToken() });
  };

  const refusalOf = (what: string, status: number): Obstacle => {
    logger.warn(`box refused ${what}`, { status });
    if (status === TOO_MANY_REQUESTS) return 'rate_limited';
    return isPassingRefusal(status) ? 'failed' : 'refused';
  };

  const makeKnown = async (
    owner: ReportOwner | null,
    report: QueuedReport,
  ): Promise<KnownReport | Extract<PushOutcome, { state: 'queued' }>> => {
    const answer = await inNameOf(owner, (access) => createReport(access, report));
    if (answer.outcome !== 'response') return { state: 'queued', reason: answer.outcome };
    if (!answer.body) {
      const reason = refusalOf('a bug report', answer.status);
      // What a person has written is worth another try; a failure reports itself again.
      if (reason === 'rate_limited' && report.kind === 'automatic') route.queueOf(owner).remove(report.id);
      return { state: 'queued', reason };
    }
    const { remoteId, code, bundleUrl } = answer.body;
    const kind = report.reportKind ?? DEFAULT_BUG_REPORT_KIND;
    const eventId = telemetry.captureReport({ code, kind, bundleUrl, message: report.message });
    const known = { ...report, remoteId, code, sentryEventId: report.sentryEventId ?? eventId ?? undefined };
    try {
      route.queueOf(owner).save(known);
    } catch (error) {
      // Told again and again, the server would have it many times; mostly the bundle follows at once.
      logger.warn('The server has a bug report, which could not be noted here', { error });
    }
    return known;
  };

  const pushNow = async (owner: ReportOwner | null, report: QueuedReport): Promise<PushOutcome> => {
    const known = isKnown(report) ? report : await makeKnown(owner, report);
    if ('state' in known) return known;
    const { id, remoteId, code, sentryEventId } = known;
    const bundle = await route.queueOf(owner).bundleOf(id);
    if (bundle) {
      const answer = await inNameOf(owner, (access) => uploadBundle(access, remoteId, bundle, sentryEventId));
      if (answer.outcome !== 'response') return { state: 'bundle_pending', code, reason: answer.outcome };
      if (!answer.body) return { state: 'bundle_pending', code, reason: refusalOf('a bundle', answer.status) };
    }
    route.queueOf(owner).remove(id);
    return { state: 'sent', code };
  };

  /** A submission and a drain may come upon one report together; the server must hear of it once. */
  const push = (owner: ReportOwner | null, report: QueuedReport): Promise<PushOutcome> => {
    const already = running.get(report.id);
    if (already) return already;
    const pushed = pushNow(owner, report).finally(() => running.delete(report.id));
    running.set(report.id, pushed);
    return pushed;
  };

  return {
    push,
    async drain(owner) {
      const queue = route.queueOf(owner);
      let isThrough = true;
      for (const { id } of queue.list()) {
        // Read again: it may have been sent while the ones before it were.
        const report = queue.read(id);
        if (!report) continue;
        try {
          const outcome = await push(owner, { ...report, attempts: report.attempts + 1 });
          if (outcome.state === 'sent' || outcome.reason === 'refused') continue;
          isThrough = false;
          // Nothing else would get through either.
          if (outcome.reason !== 'failed') return false;
        } catch (error) {
          logger.error('Draining the bug report queue failed', { error });
        }
      }
      return isThrough;
    },
  };
}

function isKnown(report: QueuedReport): report is KnownReport {
  return report.remoteId !== undefined && report.code !== undefined;
}

/** A report as the server knows it. */
interface RemoteReport {
  readonly remoteId: string;
  /** Shown to the person. */
  readonly code: string;
  /** Where its bundle will lie. */
  readonly bundleUrl: string;
}

/** Makes the report known to the server; the answer's body is null when it was refused. */
function createReport(access: BoxAccess, { message, reportKind: kind, deviceId, facts, clientTimeMs }: QueuedReport) {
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
function uploadBundle(access: BoxAccess, remoteId: string, bundle: Uint8Array, eventId: string | undefined) {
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
