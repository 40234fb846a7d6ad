/*
 * Builds the block of services for one user id from the app, the device's engine and the
 * reporting. First it settles who owns the shared storage layout, since the account's paths depend
 * on that; then it notes the account in the settings and prepares the bug report queue. The block
 * is created from these parts and at last handed to reporting.
 */
import type { App } from '../../app.ts';
import { type AccountBlock, createAccountBlock } from '../../server/account-block.ts';
import { createBugReportQueue } from '../bug-reports/bug-report-queue.ts';
import { currentSession } from '../channels/current-session.ts';
import { accountPaths } from '../data-folder/account-paths.ts';
import { claimSharedLayout } from '../data-folder/shared-layout.ts';
import { withFields } from '../log/create-logger.ts';
import type { Logger } from '../log/logger.ts';
import type { Reporting } from '../telemetry/reporting.ts';
import { createWindowNotices } from './window-notices.ts';

/** What every account on this device shares; known once the program has started. */
export interface AccountDevice {
  readonly engineExecutable: string;
  readonly engineOutput: Logger;
}

/** Joins the services of the account that signs in to this device and to the window. */
export function buildAccountBlock(
  app: App,
  { device, reporting }: { readonly device: AccountDevice | null; readonly reporting: Reporting },
  userId: string,
): AccountBlock {
  // Thrown before anything is claimed or written, so a call that comes too early leaves no trace
  // on the disk.
  if (!device) throw new Error('Device parts are not initialised yet');
  const { settings, eventRelay } = app;
  const dataFolder = app.desktop.application.paths.data;
  const session = currentSession(app);
  const logger = withFields(app.logger, { account: userId });
  logger.info('Building the account block');

  const sharedLayoutOwner = claimSharedLayout(dataFolder, userId, settings);
  if (sharedLayoutOwner === userId) logger.info('The account keeps the shared storage layout from before #600');
  const paths = accountPaths(dataFolder, userId, sharedLayoutOwner);
  // `update` rewrites the settings file, so it is called only when the account differs from the
  // last one.
  if (settings.read().lastAccount !== userId) settings.update({ lastAccount: userId });
  const bugReports = createBugReportQueue(paths.bugReports);
  // Evicts by the present time before the block gets hold of the queue.
  bugReports.evict(Date.now());

  const block = createAccountBlock({
    userId,
    paths,
    session,
    bugReports,
    engine: {
      executable: device.engineExecutable,
      output: withFields(device.engineOutput, { account: userId }),
    },
    notices: createWindowNotices({
      userId,
      push: app.push,
      notifications: app.desktop.notifications,
      // Passed as a function, like the getters below, so that each use sees the window of that
      // moment and not the one at building time.
      window: () => app.window,
      revealWindow: app.revealWindow,
      browserTabs: () => app.browserTabs,
      seating: () => app.seating,
      // Asked anew each time, as another account or none may be seated by then; null stands for
      // none.
      seatedUserId: () => app.accounts.current()?.userId ?? null,
      relay: eventRelay && ((event) => eventRelay(event, paths)),
      reportEngineFailure: (error, context) => app.reportFatal('engine', error, context),
      onServerBack: reporting.refreshConfig,
      logger,
    }),
    logger,
  });
  // Comes last because reporting takes the finished block; if building it throws, reporting isn't
  // told of a seated account.
  reporting.accountSeated(block);
  return block;
}
