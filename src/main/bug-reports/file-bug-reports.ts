/*
 * Creates bug reports, from a person or from the program's own failures, puts them in a queue on
 * disk and sends them. A person's report is bundled in pieces and queued before it is pushed; a
 * failure is bundled and queued before the call returns, and its sending is a separate step.
 * Saving to a file uses the same manual bundle but touches neither queue nor sender. Sender, route
 * and back-off are shared, so a push that leaves a report waiting schedules a later drain over the
 * route's senders.
 */
import { randomUUID } from 'node:crypto';
import { homedir, release } from 'node:os';
import { join } from 'node:path';
import { REQUEST_TIMEOUT_MS } from '../../contract/box-requests.ts';
import type { Application } from '../../platform/application/application.ts';
import type { BugReportOutcome } from '../../shared/bug-report-submission.ts';
import { coalesced } from '../../shared/coalesced.ts';
import type { EngineStatus } from '../../shared/engine-state.ts';
import type { FolderPick, SaveOutcome } from '../../shared/file-dialog-outcomes.ts';
import { messageOf } from '../../shared/message-of.ts';
import { fileTrouble } from '../data-folder/file-trouble.ts';
import { writeFileAtomicAsync } from '../data-folder/private-files.ts';
import { engineDirectories } from '../engine/workspace/engine-directories.ts';
import { LOGS_DIRECTORY_NAME } from '../log/log-files.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import { BackOff } from '../server/threads/back-off.ts';
import { scrubDeep } from '../telemetry/scrub.ts';
import type { QueuedReport } from './bug-report-queue.ts';
import { type BugReportSenderDeps, createBugReportSender } from './bug-report-sender.ts';
import type { BundleSource } from './bundle/bundle-members.ts';
import { collectBundle, collectBundleAtOnce } from './bundle/collect-bundle.ts';
import { parseSubmission } from './parse-submission.ts';
import type { ReportOwner, ReportRoute } from './report-route.ts';

/** Reports of the person, on disk before they are sent. */
export interface BugReports {
  /** Throws when the submission is none. */
  submit(submission: unknown): Promise<BugReportOutcome>;
  /**
   * Writes a bundle into a folder the person picks; failures come back as an outcome, not as a
   * throw.
   */
  saveToFile(): Promise<SaveOutcome>;
  /** Sends what waits; never fails. */
  drain(): Promise<void>;
}

/** Reports of the program itself. */
export interface FailureReports {
  /** The report is on disk when this returns. */
  file(failure: Readonly<Record<string, unknown>>): FiledFailure;
}

/**
 * Split from filing because the event's id may not be known yet when the report is written.
 */
export interface FiledFailure {
  /** `eventId` names the failure's event at the error-reporting service. */
  send(eventId: string | null): Promise<void>;
}

interface FactSources {
  readonly application: Pick<Application, 'version' | 'language'>;
  readonly engineVersion: string;
  session(): Pick<ServerSession, 'state'> | null;
  /** Of the seated account. */
  engine(): { readonly status: EngineStatus; readonly generation: number } | null;
  deviceId(): string | null;
}

export interface BugReportsDeps extends FactSources, Omit<BugReportSenderDeps, 'route' | 'session'> {
  readonly application: Pick<Application, 'version' | 'language' | 'paths'>;
  readonly route: ReportRoute;
  session(): Pick<ServerSession, 'address' | 'getToken' | 'state'> | null;
  /** What no report may carry. */
  secrets(): readonly string[];
  pickFolder(): Promise<FolderPick>;
}

/** By then the server knows of a report or can't be reached. Nobody waits for the bundle, which may take minutes. */
const PATIENCE_MS = REQUEST_TIMEOUT_MS;

/** Nobody signs in anew only because the server is back. */
const RETRY = { drainBaseMs: 30_000, drainMaxMs: 300_000 };

export function createBugReports(deps: BugReportsDeps): BugReports & { readonly failures: FailureReports } {
  const { application, route, secrets, pickFolder, logger } = deps;
  const sender = createBugReportSender(deps);
  // drain is assigned further down; the arrow looks it up when the back-off calls, by which time
  // it exists.
  const backOff = new BackOff(RETRY, () => void drain());

  const factsNow = (): Readonly<Record<string, unknown>> => {
    try {
      return bugReportFacts(deps);
    } catch (error) {
      // Facts that can't be gathered leave their error in the report instead of preventing it.
      return { factsFailed: messageOf(error) };
    }
  };

  // Without an owner the account is null, not undefined, which keeps the lines of named accounts
  // out of the bundle.
  const sourceOf = (owner: ReportOwner | null, now: number, facts: BundleSource['facts']) => ({
    now,
    logsDir: join(application.paths.data, LOGS_DIRECTORY_NAME),
    account: owner?.userId ?? null,
    secrets: secrets(),
    facts,
  });

  const manualSourceOf = (owner: ReportOwner | null, now: number, facts: BundleSource['facts']): BundleSource => ({
    ...sourceOf(owner, now, facts),
    kind: 'manual',
    engineDataDir: owner ? engineDirectories(owner.paths.engine).data : undefined,
    wordDriverLog: process.platform === 'win32' ? wordDriverLog() : undefined,
  });

  /** The record leaves the machine too, and lies on the disk until then. */
  const reportOf = (
    now: number,
    fields: Pick<QueuedReport, 'kind' | 'facts'> & Partial<QueuedReport>,
  ): QueuedReport => ({
    id: randomUUID(),
    createdAtMs: now,
    deviceId: deps.deviceId() ?? undefined,
    ...scrubDeep(fields, secrets()).value,
    clientTimeMs: now,
    attempts: 0,
  });

  // Doesn't reject: the report is already on disk, so a failed sending is told as queued.
  const push = async (owner: ReportOwner | null, report: QueuedReport): Promise<BugReportOutcome> => {
    try {
      const outcome = await sender.push(owner, report);
      // A refused report isn't worth another try; one that waits for a different reason gets a
      // scheduled drain.
      if (outcome.state !== 'sent' && outcome.reason !== 'refused') backOff.schedule();
      return outcome.state === 'queued' ? { state: 'queued' } : { state: 'sent', code: outcome.code };
    } catch (error) {
      logger.error('Sending a bug report failed', { error });
      return { state: 'queued' };
    }
  };

  const submit = async (submission: unknown): Promise<BugReportOutcome> => {
    const { message, kind, images } = parseSubmission(submission);
    const owner = route.owner();
    const queue = route.queueOf(owner);
    // One moment serves the bundle's window and the report's creation time, so the two agree.
    const now = Date.now();
    const facts = factsNow();
    const { archive } = await collectBundle({ ...manualSourceOf(owner, now, facts), images });
    const report = reportOf(now, { kind: 'manual', message, reportKind: kind, facts });
    // Must finish before the push, so that the report outlasts a failed sending or the end of the
    // program.
    await queue.addLarge(report, archive);
    const pushed = push(owner, report);
    // Stops waiting but doesn't cancel the push, which goes on in the background. The timer is
    // unreferenced, so it doesn't keep the process running.
    await Promise.race([pushed, new Promise((end) => setTimeout(end, PATIENCE_MS).unref())]);
    // A code in the queue is enough to answer the person while the bundle may still be uploading.
    // Without one the answer is that of the push itself, which has settled already if it won the
    // race.
    const code = queue.read(report.id)?.code;
    return code === undefined ? pushed : { state: 'sent', code };
  };

  const saveToFile = async (): Promise<SaveOutcome> => {
    try {
      const folder = await pickFolder();
      if (folder.kind === 'unavailable') return { state: 'failed', reason: 'Окно выбора папки не открылось.' };
      if (folder.kind === 'cancelled') return { state: 'cancelled' };
      const now = Date.now();
      const { archive } = await collectBundle(manualSourceOf(route.owner(), now, factsNow()));
      // The time in the name keeps bundles saved at different moments from overwriting each other.
      const path = join(folder.path, `orvanta-report-${now}.tar.gz`);
      await writeFileAtomicAsync(path, archive);
      return { state: 'saved', path };
    } catch (error) {
      logger.error('Saving a bug report bundle failed', { error });
      return { state: 'failed', reason: fileTrouble(error) };
    }
  };

  // Runs without awaiting anything, because the program may be about to end. No engine folder or
  // driver log is named for this kind of bundle.
  const file = (failure: Readonly<Record<string, unknown>>): FiledFailure => {
    const owner = route.owner();
    const now = Date.now();
    // The failure's own fields come last and win over facts of the same name.
    const facts = { ...factsNow(), ...failure };
    const { archive } = collectBundleAtOnce({ ...sourceOf(owner, now, facts), kind: 'automatic' });
    const report = reportOf(now, { kind: 'automatic', facts });
    const queue = route.queueOf(owner);
    queue.add(report, archive);
    return {
      async send(eventId) {
        const named = { ...report, sentryEventId: eventId ?? undefined };
        // The queued copy gets the id before sending, so a later drain sends it too. Without an id
        // the stored report is already right.
        if (eventId) queue.save(named);
        // Goes to the sender directly and not through push, so an error here reaches the caller
        // and no retry is scheduled.
        await sender.push(owner, named);
      },
    };
  };

  // Owners are drained one after another, and the back-off is settled once for the whole round.
  const drain = coalesced(async () => {
    let isThrough = true;
    for (const owner of route.senders()) {
      const isSent = await sender.drain(owner).catch((error: unknown) => {
        logger.error('Draining the bug report queue failed', { error });
        // A throw is logged and counts as through, so it doesn't stop the remaining owners or
        // schedule a retry by itself.
        return true;
      });
      // One owner with reports left keeps this false for the round, whatever the later ones
      // return.
      isThrough &&= isSent;
    }
    if (isThrough) backOff.succeeded();
    else backOff.schedule();
  });

  return {
    submit,
    saveToFile,
    drain,
    failures: { file },
  };
}

function wordDriverLog(): string {
  // An empty variable falls back to the usual folder as well, since || passes over an empty
  // string.
  const local = process.env.LOCALAPPDATA || join(homedir(), 'AppData', 'Local');
  return join(local, 'Orvanta', 'word-driver', 'driver.log');
}

/** What the program knows of itself at this moment; it needs neither a server nor an account. */
function bugReportFacts({ application, engineVersion, session, engine, deviceId }: FactSources) {
  const connection = session()?.state();
  // Without an engine both become null and not undefined, so the fields still appear in the JSON.
  const { status = null, generation = null } = engine() ?? {};
  return {
    appVersion: application.version,
    engineVersion,
    platform: process.platform,
    arch: process.arch,
    osVersion: release(),
    locale: application.language(),
    uptimeMs: Math.round(process.uptime() * 1000),
    rssBytes: process.memoryUsage.rss(),
    serverOrigin: connection?.serverOrigin ?? null,
    authenticated: connection?.authenticated ?? false,
    engineStatus: status,
    engineGeneration: generation,
    deviceId: deviceId(),
  };
}
