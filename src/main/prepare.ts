import { join } from 'node:path';
import type { Desktop } from '../platform/desktop.ts';
import { messageOf } from '../shared/message-of.ts';
import type { App } from './app.ts';
import { AccountSeat } from './server/account/account-seat.ts';
import { identifyAccount } from './server/account/identify-account.ts';
import { createAccountSeating } from './shell/account/account-seating.ts';
import { type AccountDevice, buildAccountBlock } from './shell/account/build-account.ts';
import { createPush } from './shell/channels/push.ts';
import { type AppLifetime, createAppLifetime } from './shell/lifetime/app-lifetime.ts';
import { createProgramEnd, type ProgramEnd } from './shell/lifetime/program-end.ts';
import { createOpenOutside } from './shell/links/open-outside.ts';
import { createApplicationSwitches } from './shell/local-applications/application-switches.ts';
import type { BackgroundSink } from './shell/log/background-sink.ts';
import type { Logger } from './shell/log/logger.ts';
import { createSaving } from './shell/saving/saving.ts';
import { createSettingsStore } from './shell/settings/settings-store.ts';
import { createReporting, type Reporting } from './shell/telemetry/reporting.ts';
import { type AppTray, createAppTray } from './shell/tray/app-tray.ts';
import { createBackgroundHint } from './shell/tray/background-hint.ts';

type Filled = { -readonly [Member in keyof App]: App[Member] };

/** What `start` fills the record into, and what only it and the end of the program need. */
export interface Program {
  readonly app: Filled;
  readonly reporting: Reporting;
  readonly lifetime: AppLifetime;
  readonly tray: AppTray;
  readonly end: ProgramEnd;
  engineLog: BackgroundSink | null;
  device: AccountDevice | null;
  /** Writes what isn't on the disk yet, without waiting. Never fails: the program ends all the same. */
  saveAccount(): void;
}

const NOT_STARTED = {
  window: null,
  serverLink: null,
  theme: null,
  menu: null,
  updates: null,
  deviceIdentity: null,
  browserTabs: null,
  spiritBorder: null,
  agentSites: null,
  hubRegistry: null,
  officeAddins: null,
  blender: null,
  scriptApprovals: null,
  exports: null,
};

/** Builds what must stand before anything else, so that every failure can be reported and every quit is orderly. */
export function prepare(desktop: Desktop, logger: Logger): Program {
  const { application } = desktop;
  const { data: dataFolder, resources } = application.paths;
  const settings = createSettingsStore({ file: join(dataFolder, 'settings.json'), logger });
  const app = { ...NOT_STARTED, desktop, logger, settings } as Filled;

  app.push = createPush(() => app.window);
  app.revealWindow = () => {};
  app.openOutside = createOpenOutside({ opener: desktop.opener, logger });
  app.saving = createSaving({ desktop, logger, window: () => app.window });
  app.applications = createApplicationSwitches(app);
  app.accounts = new AccountSeat({
    identify: async () => app.serverLink && identifyAccount(app.serverLink.session()),
    build: (userId) => buildAccountBlock(app, program, userId),
    warn: logger.warn,
  });
  const reporting = createReporting(app);
  app.bugReports = reporting.bugReports;
  app.reportFatal = reporting.reportFatal;
  app.seating = createAccountSeating(app, reporting);

  const { quit } = application;
  const revealWindow = () => app.revealWindow();
  const tray = createAppTray({ tray: desktop.tray, icon: join(resources, 'icon.png'), logger, revealWindow, quit });
  const lifetime = createAppLifetime({
    onHidden: createBackgroundHint({ settings, tray, logger }).onWindowHidden,
    keepsRunning: () => process.platform !== 'win32' || tray.isShown,
    quit,
  });
  const saveAccount = () => {
    try {
      app.accounts.current()?.saveNow();
    } catch (error) {
      logger.error(`The account's data could not be saved before the end: ${messageOf(error)}`);
    }
  };
  const end = createProgramEnd({
    application,
    lifetime,
    stopWatching() {
      tray.stop();
      app.updates?.stop();
    },
    saveAccount,
    services: () => ({
      driverListener: Promise.resolve(null),
      browserTabs: app.browserTabs,
      accounts: app.accounts,
      engineLog: program.engineLog,
      errorReporting: reporting,
      warn: logger.warn,
    }),
  });
  const program: Program = { app, reporting, lifetime, tray, end, saveAccount, engineLog: null, device: null };
  return program;
}
