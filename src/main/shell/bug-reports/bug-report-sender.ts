/*
 * Brings queued bug reports to the server in two stages, the record and then the bundle, and takes
 * a report off the queue when both are done. The remote id and code are saved to the queue between
 * the stages, so a later push of a saved report goes straight to the bundle. A single push and a
 * drain share the map of running sends, which keeps one report from being sent twice at the same
 * time.
 */
import { DEFAULT_BUG_REPORT_KIND } from '../../../contract/bug-reports.ts';
import type { ServerSession } from '../../server/server-link.ts';
import type { Logger } from '../log/logger.ts';
import type { TelemetryGate } from '../telemetry/telemetry-gate.ts';
import { bundleUrl, createReport, type ReportConnection, uploadBundle } from './bug-report-requests.ts';
import type { QueuedReport } from './queued-report.ts';
import type { ReportOwner, ReportRoute } from './report-route.ts';

const TOO_MANY_REQUESTS = 429;

/**
 * In the bundle_pending state the record exists and its code can be used, but the bundle has yet
 * to be accepted.
 */
export type PushOutcome =
  | { readonly state: 'queued'; readonly reason: 'no_session' | 'unreachable' | 'refused' | 'rate_limited' }
  | { readonly state: 'bundle_pending'; readonly code: string }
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
  /** Sends what waits, oldest first. */
  drain(owner: ReportOwner | null): Promise<void>;
}

type KnownReport = QueuedReport & { readonly remoteId: string; readonly code: string };

export function createBugReportSender({ route, session, telemetry, logger }: BugReportSenderDeps): BugReportSender {
  // Keyed by the report's own id; an entry lives until its send has settled, whether well or
  // badly.
  const running = new Map<string, Promise<PushOutcome>>();

  /** Asked for each request: another person may have signed in since the last. */
  const connectionFor = (owner: ReportOwner | null): ReportConnection | null => {
    const current = session();
    // An owner whose reports may not leave and a session without a token end alike: no connection.
    const token = route.mayLeave(owner) && current?.getToken();
    return current && token ? { origin: current.address().origin, token } : null;
  };

  const makeKnown = async (
    owner: ReportOwner | null,
    report: QueuedReport,
  ): Promise<KnownReport | Extract<PushOutcome, { state: 'queued' }>> => {
    const connection = connectionFor(owner);
    if (!connection) return { state: 'queued', reason: 'no_session' };
    const answer = await createReport(connection, report);
    if (!answer) return { state: 'queued', reason: 'unreachable' };
    const { status, value: receipt } = answer;
    // This also catches an ok status with an unreadable receipt, so the logged status may be a
    // success.
    if (!receipt) {
      logger.warn('box refused a bug report', { status });
      // Other refusals leave the report in the queue; only a 429 is decided by who made it.
      if (status !== TOO_MANY_REQUESTS) return { state: 'queued', reason: 'refused' };
      // What a person has written is worth another try; a failure reports itself again.
      if (report.kind === 'manual') return { state: 'queued', reason: 'rate_limited' };
      route.queueOf(owner).remove(report.id);
      // The report is gone from the queue by now. The reason is refused rather than rate_limited,
      // so a drain goes on to the next one.
      return { state: 'queued', reason: 'refused' };
    }
    const { id: remoteId, code } = receipt;
    // Captured before the save, so that the event id is stored with the report and can go along
    // with the bundle, even in a later attempt.
    const eventId = telemetry.captureReport({
      code,
      kind: report.reportKind ?? DEFAULT_BUG_REPORT_KIND,
      bundleUrl: bundleUrl(connection.origin, remoteId),
      message: report.message,
    });
    // An event id the report already carries wins over the new one.
    const known = { ...report, remoteId, code, sentryEventId: report.sentryEventId ?? eventId ?? undefined };
    // Saved before the upload starts: if that fails, the next push finds a known report and
    // doesn't create a second record.
    route.queueOf(owner).save(known);
    return known;
  };

  const pushNow = async (owner: ReportOwner | null, report: QueuedReport): Promise<PushOutcome> => {
    const known = isKnown(report) ? report : await makeKnown(owner, report);
    // Only an outcome has a state, so this hands on the reason why the record couldn't be made.
    if ('state' in known) return known;
    const { id, remoteId, code, sentryEventId } = known;
    // A report without a bundle skips the upload and counts as sent.
    const bundle = await route.queueOf(owner).bundleOf(id);
    if (bundle) {
      const connection = connectionFor(owner);
      const answer = connection && (await uploadBundle(connection, remoteId, bundle, sentryEventId));
      // Only false is a refusal by the server; a missing connection or answer isn't logged here.
      if (answer?.value === false) logger.warn('box refused a bundle', { status: answer.status });
      // No connection, no answer and a refusal all keep the report in the queue with its bundle.
      if (!answer?.value) return { state: 'bundle_pending', code };
    }
    route.queueOf(owner).remove(id);
    return { state: 'sent', code };
  };

  /** A submission and a drain may come upon one report together; the server must hear of it once. */
  const push = (owner: ReportOwner | null, report: QueuedReport): Promise<PushOutcome> => {
    // Nothing is awaited between this look and the set below, so two callers can't both miss. The
    // second caller gets the first one's promise, and its own copy of the report is ignored.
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
      for (const { id } of queue.list()) {
        // Read again: it may have been sent while the ones before it were.
        const report = queue.read(id);
        if (!report) continue;
        try {
          const outcome = await push(owner, { ...report, attempts: report.attempts + 1 });
          // Without a session, a connection or room under the rate limit, the next report would
          // fare no better, so the drain stops. A refusal or a pending bundle concerns one report
          // only: if the first of three is refused and the second is unreachable, the third isn't
          // tried.
          if (outcome.state === 'queued' && outcome.reason !== 'refused') return;
        } catch (error) {
          // A report that throws doesn't hold up those behind it.
          logger.error('Draining the bug report queue failed', { error });
        }
      }
    },
  };
}

function isKnown(report: QueuedReport): report is KnownReport {
  return report.remoteId !== undefined && report.code !== undefined;
}
