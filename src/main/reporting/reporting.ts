/*
 * Builds telemetry, bug reports, the report route and the identity, and joins them behind one
 * interface. It is made before any session, account or window exists, so its parts reach those
 * through functions over one replaceable variable, which start() swaps for the real sources. Going
 * live then refreshes the configuration, names the person and drains the waiting reports. Several
 * of these calls run in the background and return nothing to wait for.
 */
import { join } from 'node:path';
import type { Desktop } from '../../platform/desktop.ts';
import type { Window } from '../../platform/window.ts';
import { createBugReportQueue } from '../bug-reports/bug-report-queue.ts';
import { type BugReports, createBugReports } from '../bug-reports/file-bug-reports.ts';
import { createReportRoute, type ReportOwner } from '../bug-reports/report-route.ts';
import { accountPaths } from '../data-folder/account-paths.ts';
import { PINNED_OPENCODE_VERSION } from '../engine/engine-version.ts';
import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import { pickFolder } from '../files/pick-folder.ts';
import { createLogger } from '../log/create-logger.ts';
import type { Logger } from '../log/logger.ts';
import { recordedSharedLayoutOwner } from '../migrations/shared-layout.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { rememberSecrets, telemetrySecrets } from '../telemetry/scrub.ts';
import { refreshTelemetryConfig } from '../telemetry/telemetry-config.ts';
import { createTelemetryGate } from '../telemetry/telemetry-gate.ts';
import { createTelemetryIdentity } from '../telemetry/telemetry-identity.ts';
import { createFatalReporter, type ReportFatal } from './fatal-reporter.ts';

const DEVICE_REPORTS_FOLDER = 'device-bug-reports';

type ReportingAccount = ReportOwner & {
  readonly engine: Pick<OpencodeSupervisor, 'currentState' | 'currentEnginePassword'>;
};

/** Whom reports come from and where they go. */
export interface ReportSources {
  session(): ServerSession | null;
  readonly accounts: { current(): ReportingAccount | null; active(): ReportingAccount | null };
  readonly deviceId: string | null;
  window(): Window | null;
}

/**
 * Lets a failure before start() be reported like any other: the lookups give null instead of being
 * absent.
 */
const NOBODY_YET: ReportSources = {
  session: () => null,
  accounts: { current: () => null, active: () => null },
  deviceId: null,
  window: () => null,
};

/** All that tells the organisation what goes wrong, joined. */
export interface Reporting {
  readonly bugReports: BugReports;
  readonly reportFatal: ReportFatal;
  /** Something is wrong here that a person may never notice. */
  reportError(message: string, context: Readonly<Record<string, unknown>>): void;
  /** Until then reports are filed in nobody's name, and wait on the disk. */
  start(sources: ReportSources): void;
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

export interface ReportingDeps {
  readonly desktop: Desktop;
  readonly settings: SettingsStore;
  readonly logger: Logger;
}

export function createReporting({ desktop, settings, logger }: ReportingDeps): Reporting {
  const { application, dialogs } = desktop;
  const dataFolder = application.paths.data;
  const telemetryLogger = createLogger('telemetry');
  // Read anew inside the functions below. Passing sources.session or sources.accounts themselves
  // to a part would tie it to the empty sources for good.
  let sources = NOBODY_YET;
  const session = () => sources.session();
  const engine = () => sources.accounts.current()?.engine ?? null;
  // The token and the engine password are fetched through functions because neither exists yet at
  // this point, and both can change with the session or the engine.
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
    dialogs,
    logger: telemetryLogger,
  });
  const deviceQueue = createBugReportQueue(join(dataFolder, DEVICE_REPORTS_FOLDER));
  const route = createReportRoute({
    deviceQueue,
    accounts: { current: () => sources.accounts.current(), active: () => sources.accounts.active() },
  });
  // failures is split off here for the fatal reporter alone; what remains is the public
  // bugReports.
  const { failures, ...bugReports } = createBugReports({
    application,
    engineVersion: PINNED_OPENCODE_VERSION,
    route,
    session,
    engine: () => engine()?.currentState() ?? null,
    deviceId: () => sources.deviceId,
    secrets,
    telemetry,
    pickFolder: () => pickFolder({ desktop, logger, window: sources.window() }),
    logger,
  });
  const identity = createTelemetryIdentity({
    // With no session the optional call gives undefined, which becomes the outcome 'no_session',
    // so the identity gets an answer in either case.
    ask: async () => (await session()?.request('me')) ?? { outcome: 'no_session' },
    telemetry,
  });
  const refreshConfig = () => void refreshTelemetryConfig({ session, settings, telemetry, logger: telemetryLogger });
  // The three tasks are started without waiting for one another, so a slow configuration request
  // doesn't hold up the reports.
  const sessionLive = () => {
    refreshConfig();
    void identity.signedIn();
    void bugReports.drain();
  };

  /** Reports of somebody who signed in at an earlier run still go out in their name. */
  const rememberLastAccount = () => {
    const { lastAccount } = settings.read();
    // Nobody has signed in on this device yet, so there is no account folder to look into.
    if (!lastAccount) return;
    try {
      const paths = accountPaths(dataFolder, lastAccount, recordedSharedLayoutOwner(dataFolder, settings));
      route.remember({ userId: lastAccount, paths, bugReports: createBugReportQueue(paths.bugReports) });
    } catch (error) {
      // Failing to recall the account must not stop createReporting, since the rest of the start
      // relies on it to report its own failures.
      logger.warn('The last signed-in account could not be recalled for bug reports', { error });
    }
  };
  // A start that fails is reported too.
  rememberLastAccount();

  // captureError, flush, seated and signedOut are handed out as bare functions, so their
  // implementations must not rely on `this`.
  return {
    bugReports,
    reportFatal: createFatalReporter({ telemetry, failures, logger }),
    reportError: telemetry.captureError,
    start(known) {
      // Must come first: session() reads this variable, and with the empty sources still in place
      // the check below would find no session and never go live.
      sources = known;
      deviceQueue.evict(Date.now());
      // Covers a session that was already signed in before start(). One that signs in later has to
      // be announced through sessionLive.
      if (session()?.state().authenticated) sessionLive();
    },
    accountSeated: route.seated,
    sessionLive,
    signedOut: identity.signedOut,
    identifyPerson: () => void identity.ensure(),
    refreshConfig,
    flush: telemetry.flush,
  };
}
