/*
 * Creates the update controller from the app's parts, connects it and starts it; as no updater is
 * given, a newer version reaches the person as a download link.
 */
import type { App } from '../app.ts';
import { createUpdateController, type UpdateController } from './update-controller.ts';

/** Looks for newer versions from now on, and keeps the interface page informed. */
export function startUpdates(
  app: Pick<App, 'desktop' | 'logger' | 'push' | 'serverLink'>,
  prepareForInstall: () => Promise<void>,
): UpdateController {
  const updates = createUpdateController({
    desktop: app.desktop,
    updater: null,
    logger: app.logger,
    // Evaluated on each call, so a server link that appears later is picked up.
    serverAddress: () => app.serverLink?.session().address() ?? null,
    prepareForInstall,
  });
  app.desktop.application.onResume(updates.checkOnFocus);
  updates.subscribe((state) => app.push('updateChanged', state));
  updates.start();
  return updates;
}
