import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { MissingBrowser } from '../platform/application/application.ts';
import { createDesktop } from '../platform/create-desktop.ts';
import { messageOf } from '../shared/message-of.ts';
import { readThemeChoice } from '../shared/theme.ts';
import { checkDataFolder, DEVICE_ID_FILE_NAME } from './data-folder/check-data-folder.ts';
import { fileTrouble } from './data-folder/file-trouble.ts';
import { announceWhenUsable } from './development/announce-when-usable.ts';
import { namedHosts } from './development/named-hosts.ts';
import { startEventLoopWatchdog } from './lifetime/event-loop-watchdog.ts';
import { installFatalHandlers } from './lifetime/fatal-handlers.ts';
import { tellOfMissingBrowser } from './lifetime/missing-browser.ts';
import { quitByShortcut } from './lifetime/program-end.ts';
import { refuseDebugging } from './lifetime/refuse-debugging.ts';
import { offerAnotherStart, refuseNewerData, reportMigrationFailure } from './lifetime/start-up-dialogs.ts';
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
if (packaged) refuseDebugging();

const programFolder = dirname(dirname(fileURLToPath(import.meta.url)));
const resourcesFolder = join(dirname(programFolder), 'resources');
const headless = !packaged && process.argv.includes('--headless');
/** Tells whoever drives the program from outside how to reach its page. */
const announces = headless || (!packaged && process.argv.includes('--announce'));

const logger = createLogger('main');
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

useSink(createRotatingSink({ dir: join(dataFolder, LOGS_DIRECTORY_NAME) }));
// A development build ends with the script that started it.
if (!packaged) process.on('disconnect', application.quit);
guardConsoleStreams([process.stdout, process.stderr]);
const settings = createSettingsStore({ file: join(dataFolder, SETTINGS_FILE_NAME), logger });
let quitting = false;
application.onQuit(() => {
  quitting = true;
});
/** The window manager is asked at once: it answers while the lock is taken. */
const workArea = desktop.display.workArea();

let base: Promise<Base> | null = null;
/** Loading the services takes as long as starting Chromium: this file imports only what must come before it. */
function loadBase(): Promise<Base> {
  base ??= import('./prepare.ts').then(({ prepare }) => prepare(desktop, settings, logger));
  return base;
}
/** Settles once the report is filed, or can't be. */
async function reportFatal(...failure: Parameters<ReportFatal>): Promise<void> {
  try {
    const { reporting } = await loadBase();
    reporting.reportFatal(...failure);
  } catch (error) {
    logger.error('There is nobody to report a failure to', { error });
  }
}
installFatalHandlers({ logger, reportFatal: (...failure) => void reportFatal(...failure) });

try {
  if (await application.takeSingleInstanceLock()) {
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
  const outcome = await runLocalMigrations(dataFolder, LOCAL_MIGRATIONS, logger);
  if (outcome.kind === 'applied') {
    startEventLoopWatchdog(logger);
    return bootstrap();
  }
  await application.ready();
  if (outcome.kind === 'newer') await refuseNewerData(dialogs);
  else {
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
  } catch (error) {
    return giveUp('bootstrap', 'Configuration is invalid', error);
  }
  quitByShortcut(application);
  await application.ready();
  const area = await workArea;
  // A development server's page needs a browser that may reach it.
  if (!env.rendererDevUrl) await showEmptyWindow(area);
  const [{ start }, base] = await Promise.all([import('./start.ts'), loadBase()]);
  // What is started after the end has begun would never be ended.
  if (quitting) return;
  const { window } = start(base, { env, interfaceFolder: join(programFolder, 'renderer'), workArea: area });
  if (announces) await announceWhenUsable(window.current(), dataFolder);
}

async function showEmptyWindow(area: WorkArea): Promise<void> {
  const { theme, zoomLevel } = settings.read();
  desktop.theme.setSource(readThemeChoice(theme));
  const window = { ...emptyWindow(desktop, area), zoomLevel: boundedZoomLevel(zoomLevel) };
  await desktop.prepareWindow(RENDERER_ORIGIN, window);
}

async function giveUp(source: FatalSource, what: string, error: unknown): Promise<void> {
  const message = `${what}: ${messageOf(error)}`;
  logger.error(message);
  // Whoever starts it from a terminal has no window to read it in.
  console.error(message);
  await reportFatal(source, error);
  process.exitCode = 1;
  if (error instanceof MissingBrowser && !headless) await tellOfMissingBrowser(desktop);
  const trouble = fileTrouble(error);
  if (trouble && !headless) await askForAnotherStart(trouble);
  application.quit();
}

async function askForAnotherStart(trouble: string): Promise<void> {
  try {
    await application.ready();
    if (await offerAnotherStart(dialogs, trouble, dataFolder)) application.relaunch();
  } catch (error) {
    logger.error(`There is no window to tell it in: ${messageOf(error)}`);
  }
}
