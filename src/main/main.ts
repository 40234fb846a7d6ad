/*
 * Starts the program: it takes the single-instance lock, brings the data folder up to date, shows
 * an empty window and loads the services behind it. The top level runs in order and ends in one
 * try, whose failures go to giveUp. Starting and failure reporting share the promise in loadBase,
 * so the services are prepared once. The quitting flag is set by the quit handler and stops a
 * start that was overtaken while it waited for imports.
 */
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { MissingBrowser } from '../platform/application/application.ts';
import { RunsElsewhere } from '../platform/application/running-computer.ts';
import { SilentInstance } from '../platform/application/single-instance-lock.ts';
import { createDesktop } from '../platform/create-desktop.ts';
import type { Window } from '../platform/window.ts';
import { messageOf } from '../shared/message-of.ts';
import { parseServerAddress } from '../shared/server-address.ts';
import { readThemeChoice } from '../shared/theme.ts';
import { checkDataFolder, DEVICE_ID_FILE_NAME } from './data-folder/check-data-folder.ts';
import { announceWhenUsable } from './development/announce-when-usable.ts';
import { namedHosts } from './development/named-hosts.ts';
import { startEventLoopWatchdog } from './lifetime/event-loop-watchdog.ts';
import { installFatalHandlers } from './lifetime/fatal-handlers.ts';
import { importLateParts } from './lifetime/import-late-parts.ts';
import { quitByShortcut } from './lifetime/program-end.ts';
import { refuseDebugging } from './lifetime/refuse-debugging.ts';
import { startTrouble, type Trouble } from './lifetime/start-trouble.ts';
import { offerAnotherStart, refuseNewerData, reportMigrationFailure } from './lifetime/start-up-dialogs.ts';
import { tellWithoutWindow } from './lifetime/tell-without-window.ts';
import { createLogger, guardConsoleStreams, useSink } from './log/create-logger.ts';
import { createRotatingSink, LOGS_DIRECTORY_NAME } from './log/log-files.ts';
import { LOCAL_MIGRATIONS } from './migrations/local-migrations.ts';
import { runLocalMigrations } from './migrations/run-local-migrations.ts';
import type { Base } from './prepare.ts';
import type { FatalSource, ReportFatal } from './reporting/fatal-reporter.ts';
import { type DesktopEnv, loadDesktopEnv } from './settings/desktop-env.ts';
import { createSettingsStore, SETTINGS_FILE_NAME } from './settings/settings-store.ts';
import { boundedZoomLevel } from './settings/zoom-level.ts';
import { emptyWindow, type WorkArea } from './window/empty-window.ts';
import { editingTexts, fileBrowserTexts, platformLook } from './window/platform-appearance.ts';
import { RENDERER_ORIGIN } from './window/renderer-location.ts';

const { ORVANTA_PACKAGED: packaged, ORVANTA_VERSION: version } = import.meta.env;
// Comes before the desktop is created, so a refused start has not touched the data folder yet.
if (packaged) refuseDebugging();

/**
 * For a module at /x/app/main/main.js the program folder is /x/app, and the resources are then
 * looked for in /x/resources, beside it.
 */
const programFolder = dirname(dirname(fileURLToPath(import.meta.url)));
const resourcesFolder = join(dirname(programFolder), 'resources');
/**
 * Both switches count only in an unpackaged build; a packaged one ignores them.
 */
const headless = !packaged && process.argv.includes('--headless');
/** Tells whoever drives the program from outside how to reach its page. */
const announces = headless || (!packaged && process.argv.includes('--announce'));

const logger = createLogger('main');
/**
 * The two environment variables are heeded only in an unpackaged build. When one is unset or
 * empty, the spread adds nothing, so the key is absent and not present as undefined.
 */
const desktop = createDesktop({
  name: 'Orvanta',
  version,
  packaged,
  ...(!packaged && process.env.ORVANTA_DATA_DIR && { dataFolder: process.env.ORVANTA_DATA_DIR }),
  ...(!packaged && process.env.ORVANTA_WEB_HOSTS && { lookUp: namedHosts(process.env.ORVANTA_WEB_HOSTS) }),
  resourcesFolder,
  icon: join(resourcesFolder, 'icon.png'),
  headless,
  log: (message, fields) => logger.warn(message, fields),
  look: platformLook,
  editingTexts,
  fileBrowserTexts,
});
const { application, dialogs } = desktop;
const dataFolder = application.paths.data;

// The log files belong in the data folder, whose path is known only once the desktop exists. That
// is why the logger is made first and gets its files here.
useSink(createRotatingSink({ dir: join(dataFolder, LOGS_DIRECTORY_NAME) }));
// A development build ends with the script that started it.
if (!packaged) process.on('disconnect', application.quit);
guardConsoleStreams([process.stdout, process.stderr]);
const settings = createSettingsStore({ file: join(dataFolder, SETTINGS_FILE_NAME), logger });
/**
 * Set before the try below runs, because bootstrap reads it after its awaits.
 */
let quitting = false;
application.onQuit(() => {
  quitting = true;
});
/** The window manager is asked at once: it answers while the lock is taken. */
const workArea = desktop.display.workArea();

/**
 * The promise is kept, not its result, so a caller that comes while the import is still running
 * waits for the same one. A rejection is kept as well: later calls fail at once with the same
 * error.
 */
let base: Promise<Base> | null = null;
/** Loading the services takes as long as starting Chromium: this file imports only what must come before it. */
function loadBase(): Promise<Base> {
  base ??= import('./prepare.ts').then(({ prepare }) => prepare(desktop, settings, logger));
  return base;
}
/** Settles once the report is filed, or can't be. */
async function reportFatal(...failure: Parameters<ReportFatal>): Promise<void> {
  // The catch keeps this promise from rejecting. The fatal handlers drop it with void, and giveUp
  // must get past it to reach its quit.
  try {
    const { reporting } = await loadBase();
    reporting.reportFatal(...failure);
  } catch (error) {
    logger.error('There is nobody to report a failure to', { error });
  }
}
installFatalHandlers({ logger, reportFatal: (...failure) => void reportFatal(...failure) });

// The functions below are hoisted and can be called from here, but constants are not: whatever
// those functions read must be set above this line.
try {
  if (await application.takeSingleInstanceLock()) {
    // Done under the lock, so two instances do not check or migrate the same folder at once. The
    // check comes before the first migration step changes anything.
    checkDataFolder(dataFolder, [SETTINGS_FILE_NAME, DEVICE_ID_FILE_NAME]);
    await migrateThenBootstrap();
  } else {
    logger.warn('Another Orvanta instance is already running; quitting this one');
    application.quit();
  }
} catch (error) {
  await giveUp('startup', 'Startup failed', error);
}

/** Nothing else touches the data folder until it has the form that this version knows. */
async function migrateThenBootstrap(): Promise<void> {
  // There are three outcomes: applied goes on to bootstrap, newer is refused with a dialog, and a
  // failed step is reported before its dialog. The last two end in quit.
  const outcome = await runLocalMigrations(dataFolder, LOCAL_MIGRATIONS, logger);
  if (outcome.kind === 'applied') {
    startEventLoopWatchdog(logger);
    return bootstrap();
  }
  await application.ready();
  if (outcome.kind === 'newer') await refuseNewerData(dialogs);
  else {
    // The report is filed before the dialog opens, so it does not depend on the person answering.
    // If the services can't be loaded, this line only logs that; the next one rejects and leads to
    // giveUp by way of the outer catch.
    await reportFatal('migration', outcome.error, { migrationStep: outcome.step, migrationName: outcome.name });
    const { reporting } = await loadBase();
    await reportMigrationFailure(dialogs, reporting.bugReports.saveToFile);
  }
  application.quit();
}

async function bootstrap(): Promise<void> {
  let env: DesktopEnv;
  try {
    env = loadDesktopEnv(process.env, { packaged });
    // The parsed address is not kept. The call is here for its throw, so that a bad address ends
    // the start before a window is shown.
    if (env.serverUrl) parseServerAddress(env.serverUrl);
  } catch (error) {
    // Handled here, so the failure is reported under 'bootstrap' and not under the outer catch's
    // 'startup'.
    return giveUp('bootstrap', 'Configuration is invalid', error);
  }
  quitByShortcut(application);
  await application.ready();
  const area = await workArea;
  // A development server's page needs a browser that may reach it.
  if (!env.rendererDevUrl) await showEmptyWindow(area);
  // Both imports run side by side, so the wait is that of the slower one and not the sum. The
  // person already sees the empty window meanwhile, unless a development server is used.
  const [{ start }, base] = await Promise.all([import('./start.ts'), loadBase()]);
  // What is started after the end has begun would never be ended.
  if (quitting) return;
  const { window } = start(base, {
    env,
    interfaceFolder: join(programFolder, 'renderer'),
    workArea: area,
    tellWithoutWindow: tellOutside,
  });
  // An unpackaged build skips this.
  if (packaged) keepParts(window.current());
  if (announces) await announceWhenUsable(window.current(), dataFolder);
}

/** Once: later the files may be those of another version. */
function keepParts(window: Window | null): void {
  // The handler takes itself off at the first load, so a reload of the page does not import the
  // parts again. Without a window nothing is registered.
  const stop = window?.page.onLoaded(() => {
    stop?.();
    importLateParts(join(programFolder, 'main/assets')).catch((error: unknown) =>
      logger.warn('An update may take parts away that the program has not read yet', { error }),
    );
  });
}

async function showEmptyWindow(area: WorkArea): Promise<void> {
  // The theme is set before emptyWindow is given the desktop, so what it finds there is already
  // the stored choice. Both stored values pass a reader that bounds them, since the settings file
  // can hold anything.
  const { theme, zoomLevel } = settings.read();
  desktop.theme.setSource(readThemeChoice(theme));
  const window = { ...emptyWindow(desktop, area), zoomLevel: boundedZoomLevel(zoomLevel) };
  await desktop.prepareWindow(RENDERER_ORIGIN, window);
}

/**
 * Ends a start that can't go on: it logs, files a report, tells the person and quits. A
 * SilentInstance is told outside the program without a report; a MissingBrowser is told outside
 * and reported; a RunsElsewhere gets the dialog without a report; other errors get both report and
 * dialog. A headless run skips the telling.
 */
async function giveUp(source: FatalSource, what: string, error: unknown): Promise<void> {
  const message = `${what}: ${messageOf(error)}`;
  logger.error(message);
  // Whoever starts it from a terminal has no window to read it in.
  console.error(message);
  // Sets the code without exiting, which leaves time for the report and the dialog below.
  process.exitCode = 1;
  // What a report is made of belongs to the instance that runs.
  if (!(error instanceof SilentInstance || error instanceof RunsElsewhere)) await reportFatal(source, error);
  const trouble = startTrouble(error, dataFolder);
  if (error instanceof SilentInstance || error instanceof MissingBrowser) await tellOutside(trouble);
  else if (!headless) await askForAnotherStart(trouble);
  application.quit();
}

/** By the system and the person's own browser. */
async function tellOutside(trouble: Trouble): Promise<void> {
  if (!headless) await tellWithoutWindow(desktop, trouble);
}

async function askForAnotherStart(trouble: Trouble): Promise<void> {
  try {
    await application.ready();
    // A false answer may mean that the person declined, or that the page showing the dialog died.
    // This flag tells the two apart: after a lost page the trouble is told once more by other
    // means.
    let lost = false;
    application.onPageGone(() => {
      lost = true;
    });
    // Another start is only asked for here; the quit in giveUp still follows and ends this
    // instance.
    if (await offerAnotherStart(dialogs, trouble)) application.relaunch();
    else if (lost) await tellOutside(trouble);
  } catch (error) {
    // Swallowed after logging, so that giveUp still gets to its quit.
    logger.error(`There is no window to tell it in: ${messageOf(error)}`);
  }
}
