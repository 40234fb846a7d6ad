/*
 * Builds the telemetry gate, the bug report queue and route, the person's identity and the config
 * refresh, and joins them behind one object. The parts share one `secrets` function and read the
 * session and engine through closures, so they follow sign-in and sign-out without being rebuilt.
 * `sessionLive` is the point where work that needs the server starts: config, identity and the
 * waiting reports.
 */
import { join } from 'node:path';
import type { App } from '../app.ts';
import { createBugReportQueue } from '../bug-reports/bug-report-queue.ts';
import { type BugReports, createBugReports } from '../bug-reports/bug-reports.ts';
import { createReportRoute, type ReportOwner } from '../bug-reports/report-route.ts';
import { accountPaths } from '../data-folder/account-paths.ts';
import { recordedSharedLayoutOwner } from '../data-folder/shared-layout.ts';
import { PINNED_OPENCODE_VERSION } from '../engine/engine-version.ts';
import { createLogger } from '../log/create-logger.ts';
import { createFatalReporter, type ReportFatal } from './fatal-reporter.ts';
import { refreshTelemetryConfig } from './telemetry-config.ts';
import { createTelemetryGate } from './telemetry-gate.ts';
import { createTelemetryIdentity } from './telemetry-identity.ts';
import { rememberSecrets, telemetrySecrets } from './telemetry-secrets.ts';

const DEVICE_REPORTS_FOLDER = 'device-bug-reports';

/** All that tells the organisation what goes wrong, joined. */
export interface Reporting {
  readonly bugReports: BugReports;
  readonly reportFatal: ReportFatal;
  /** Something is wrong here that a person may never notice. */
  reportError(message: string, context: Readonly<Record<string, unknown>>): void;
  /** Reports of somebody who signed in at an earlier run still go out in their name. */
  rememberLastAccount(): void;
  throwAwayOldReports(): void;
  accountSeated(account: ReportOwner): void;
  /** The server can be asked in the person's name from now on. */
  sessionLive(): void;
  signedOut(): void;
  /** Where the person could not be named before, asks again. */
  identifyPerson(): void;
  refreshConfig(): void;
  /** Before the program ends: settles when the service has heard of what was captured, or can't. */
  flush(): Promise<void>;
}

type ReportingApp = Pick<
  App,
  'accounts' | 'desktop' | 'settings' | 'logger' | 'serverLink' | 'deviceIdentity' | 'saving'
>;

export function createReporting(app: ReportingApp): Reporting {
  const { desktop, settings } = app;
  const { application } = desktop;
  const dataFolder = application.paths.data;
  const logger = createLogger('telemetry');
  // Looked up at each use, since the session comes and goes while this object lives; null when
  // there is none.
  const session = () => app.serverLink?.session() ?? null;
  const engine = () => app.accounts.current()?.engine ?? null;
  // Keeps each token and password it has seen, so a report that goes out after sign-out is still
  // scrubbed of them.
  const secrets = rememberSecrets(() =>
    telemetrySecrets({
      sessionToken: () => session()?.getToken() ?? null,
      enginePassword: () => engine()?.currentEnginePassword() ?? null,
    }),
  );

  const telemetry = createTelemetryGate({
    settings: settings.read().telemetry,
    version: application.version,
    packaged: application.packaged,
    secrets,
    dialogs: desktop.dialogs,
    logger,
  });
  // Lies directly in the data folder, apart from the queues kept under an account's own paths.
  const deviceQueue = createBugReportQueue(join(dataFolder, DEVICE_REPORTS_FOLDER));
  const route = createReportRoute({ deviceQueue, accounts: app.accounts });
  // `failures` is split off for the fatal reporter below and isn't part of the public
  // `bugReports`.
  const { failures, ...bugReports } = createBugReports({
    application,
    engineVersion: PINNED_OPENCODE_VERSION,
    route,
    session,
    engine: () => engine()?.currentState() ?? null,
    deviceId: () => app.deviceIdentity,
    secrets,
    telemetry,
    pickFolder: () => app.saving.pickFolder(),
    logger: app.logger,
  });
  const identity = createTelemetryIdentity({
    // Without a session the answer is `no_session` instead of a rejection.
    ask: async () => (await session()?.request('me')) ?? { outcome: 'no_session' },
    telemetry,
  });
  // Takes `session` as a function, so that the refresh can notice when the session was replaced
  // while it waited.
  const refreshConfig = () => void refreshTelemetryConfig({ session, settings, telemetry, logger });

  return {
    bugReports,
    reportFatal: createFatalReporter({ telemetry, failures, logger: app.logger }),
    reportError: telemetry.captureError,
    rememberLastAccount() {
      const { lastAccount } = settings.read();
      // Nobody has signed in on this device yet, so there is no queue to recall.
      if (!lastAccount) return;
      // Working out the paths may throw; that costs only the old account's reports, and the caller
      // goes on.
      try {
        const paths = accountPaths(dataFolder, lastAccount, recordedSharedLayoutOwner(dataFolder, settings));
        route.remember({ userId: lastAccount, paths, bugReports: createBugReportQueue(paths.bugReports) });
      } catch (error) {
        app.logger.warn('The last signed-in account could not be recalled for bug reports', { error });
      }
    },
    // Touches the device queue only; the accounts' queues are left alone.
    throwAwayOldReports: () => void deviceQueue.evict(Date.now()),
    accountSeated: route.seated,
    // Starts three tasks and awaits none, so identity and draining may run before the new config
    // has arrived.
    sessionLive() {
      refreshConfig();
      void identity.signedIn();
      void bugReports.drain();
    },
    signedOut: identity.signedOut,
    identifyPerson: () => void identity.ensure(),
    refreshConfig,
    flush: telemetry.flush,
  };
}
