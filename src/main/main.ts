import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createDesktop } from '../platform/create-desktop.ts';
import { messageOf } from '../shared/message-of.ts';
import { resolveServerAddress } from '../shared/server-address.ts';
import { takesTyping } from './development/takes-typing.ts';
import { createLogger, useSink } from './shell/log/create-logger.ts';
import { createRotatingSink } from './shell/log/rotating-sink.ts';
import { createSettingsStore } from './shell/settings/settings-store.ts';
import { editingTexts, fileBrowserTexts, platformLook } from './shell/window/platform-appearance.ts';
import { start } from './start.ts';

const DEFAULT_SERVER_URL = 'https://orvanta.example.ru';

const { ORVANTA_PACKAGED: packaged, ORVANTA_VERSION: version } = import.meta.env;
const programFolder = dirname(dirname(fileURLToPath(import.meta.url)));
const headless = !packaged && process.argv.includes('--headless');
/** Tells whoever drives the program from outside how to reach its page. */
const announces = headless || (!packaged && process.argv.includes('--announce'));
const logger = createLogger('main');

const desktop = createDesktop({
  name: 'Orvanta',
  version,
  packaged,
  ...(!packaged && process.env.ORVANTA_DATA_DIR && { dataFolder: process.env.ORVANTA_DATA_DIR }),
  resourcesFolder: join(dirname(programFolder), 'resources'),
  headless,
  log: (message, fields) => logger.warn(message, fields),
  look: platformLook,
  editingTexts,
  fileBrowserTexts,
});
const { application } = desktop;
useSink(createRotatingSink({ dir: join(application.paths.data, 'logs') }));

async function boot(): Promise<void> {
  if (!(await application.takeSingleInstanceLock())) {
    logger.warn('Another Orvanta instance is already running; quitting this one');
    return application.quit();
  }
  const settings = createSettingsStore({ file: join(application.paths.data, 'settings.json'), logger });
  const { serverUrl } = settings.read();
  const serverOverride = process.env.ORVANTA_SERVER_URL;
  await application.ready();
  const window = start({
    desktop,
    logger,
    server: resolveServerAddress({ envUrl: serverOverride, storedUrl: serverUrl, defaultUrl: DEFAULT_SERVER_URL }),
    serverLocked: Boolean(serverOverride),
    engineExecutable:
      (!packaged && process.env.ORVANTA_OPENCODE_BIN) || join(application.paths.resources, 'opencode', 'opencode'),
    interfaceFolder: join(programFolder, 'renderer'),
    workArea: await desktop.display.workArea(),
  });
  if (!announces) return;
  await takesTyping(window);
  const { debuggerAddress } = window;
  console.log(
    JSON.stringify({ debugger: debuggerAddress, server: serverOverride, dataFolder: application.paths.data }),
  );
}

boot().catch((error: unknown) => {
  const message = messageOf(error);
  logger.error(`Startup failed: ${message}`);
  console.error(message);
  process.exitCode = 1;
  application.quit();
});
