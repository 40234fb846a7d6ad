import { hostname } from 'node:os';
import { join } from 'node:path';
import { engineStart } from './account/engine-start.ts';
import { createSignInChanges } from './account/sign-in-changes.ts';
import { createHandlers } from './channels/handlers.ts';
import { registerChannels } from './channels/register-channels.ts';
import { thisPerson } from './engine/paths/app-places.ts';
import { cachedHostNames } from './engine/paths/host-names.ts';
import { createProgramWindow } from './lifetime/program-window.ts';
import { createBackgroundSink } from './log/background-sink.ts';
import { createLogger } from './log/create-logger.ts';
import { LOGS_DIRECTORY_NAME } from './log/log-layout.ts';
import { installApplicationMenu } from './menu/application-menu.ts';
import { createThemeSetting } from './menu/theme-setting.ts';
import type { Program } from './prepare.ts';
import { openServerLink } from './server/connection/open-server-link.ts';
import { DEVICE_ID_FILE_NAME, loadDeviceIdentity } from './server/device-identity.ts';
import type { DesktopEnv } from './settings/desktop-env.ts';
import { startUpdates } from './updates/start-updates.ts';
import { isOwnRendererFrame, rendererLocation } from './window/renderer-location.ts';

export interface StartInputs {
  readonly env: DesktopEnv;
  /** The folder that holds the built interface page. */
  readonly interfaceFolder: string;
  readonly workArea: { readonly width: number; readonly height: number };
}

/**
 * Creates every long-lived service, in the order in which they need one another. Nothing in it waits: what the page
 * asks is answered only after the last line.
 */
export function start(program: Program, { env, interfaceFolder, workArea }: StartInputs): void {
  const { app, reporting, lifetime, tray, end } = program;
  const { desktop, logger, settings } = app;
  const { application } = desktop;
  const { data: dataFolder } = application.paths;
  const location = rendererLocation(env.rendererDevUrl);

  app.revealWindow = createProgramWindow(app, { lifetime, location, interfaceFolder, workArea }).reveal;
  tray.start();
  app.serverLink = openServerLink(app, env, createSignInChanges(app, reporting));
  app.theme = createThemeSetting({
    store: settings,
    target: desktop.theme,
    onChanged(theme) {
      app.menu?.rebuild(theme);
      app.push('appThemeChanged', theme);
    },
  });
  registerChannels(app, createHandlers(app), (sender) => isOwnRendererFrame(sender, location));
  app.menu = installApplicationMenu({
    desktop,
    settings,
    logger,
    theme: app.theme.apply(),
    mainWindow: () => app.window,
    setTheme: (choice) => void app.theme?.set(choice),
    deliver(command) {
      app.revealWindow();
      app.push('menuCommand', command);
    },
  });
  app.revealWindow();
  app.updates = application.packaged ? startUpdates(app, end.prepareForInstall) : null;

  reporting.throwAwayOldReports();
  reporting.rememberLastAccount();
  if (app.serverLink.session().state().authenticated) reporting.sessionLive();
  void app.applications.checkAtStart();
  program.engineLog = createBackgroundSink({ dir: join(dataFolder, LOGS_DIRECTORY_NAME), group: 'engine' });
  const identity = loadDeviceIdentity(join(dataFolder, DEVICE_ID_FILE_NAME), process.platform, hostname());
  logger.info(`Device identity ${identity.id} (${identity.platform})`);
  app.deviceIdentity = identity.id;
  program.device = {
    identity,
    engineStart: () => engineStart(app, env, reporting.reportError),
    engineOutput: createLogger('engine', program.engineLog),
    person: thisPerson(),
    hostNames: cachedHostNames(),
  };
  if (app.serverLink.session().state().authenticated) void app.seating.seatAccount();

  application.onActivate(app.revealWindow);
  application.onSessionEnd(() => {
    lifetime.markQuitting();
    program.saveAccount();
  });
}
