import { join } from 'node:path';
import type { Desktop } from '../platform/desktop.ts';
import { messageOf } from '../shared/message-of.ts';
import { AccountSeat } from './account/account-seat.ts';
import { createAccountSeating } from './account/account-seating.ts';
import { type AccountDevice, buildAccountBlock } from './account/build-account.ts';
import { identifyAccount } from './account/identify-account.ts';
import type { App } from './app.ts';
import { createPush } from './channels/push.ts';
import { createSaving } from './files/saving.ts';
import { type AppLifetime, createAppLifetime } from './lifetime/app-lifetime.ts';
import { createProgramEnd, type ProgramEnd } from './lifetime/program-end.ts';
import type { BackgroundSink } from './log/background-sink.ts';
import type { Logger } from './log/logger.ts';
import { createApplicationSwitches } from './office/applications/application-switches.ts';
import { createSettingsStore } from './settings/settings-store.ts';
import { createReporting, type Reporting } from './telemetry/reporting.ts';
import { type AppTray, createAppTray } from './window/app-tray.ts';
import { createBackgroundHint } from './window/background-hint.ts';
import { createOpenOutside } from './window/open-outside.ts';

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
