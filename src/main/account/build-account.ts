/*
 * Puts together everything that one signed-in account needs and hands it to the account block.
 * First it settles who owns the shared storage layout, since the account's paths depend on that,
 * and then it makes what is built from those paths. What belongs to the device comes in ready and
 * is shared between accounts, while the granted folders, the bug report queue and the loggers are
 * made anew for each. The block and the event relay work on the same granted folders.
 */
import type { CheckpointDevice } from '../../contract/checkpoint.ts';
import type { Application } from '../../platform/application/application.ts';
import { messageOf } from '../../shared/message-of.ts';
import { createBugReportQueue } from '../bug-reports/bug-report-queue.ts';
import { accountPaths } from '../data-folder/account-paths.ts';
import { engineEventRelay } from '../engine/events/engine-event-relay.ts';
import { appPlaces, type Person } from '../engine/paths/app-places.ts';
import { shareResolver } from '../engine/paths/share-resolver.ts';
import { GrantedFolders } from '../engine/permissions/granted-folders.ts';
import { engineDirectories } from '../engine/workspace/engine-directories.ts';
import { createLogger, withFields } from '../log/create-logger.ts';
import type { Logger } from '../log/logger.ts';
import { claimSharedLayout } from '../migrations/shared-layout.ts';
import type { DocumentHub } from '../office/document-hub.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { type AccountBlock, type AccountBlockInputs, createAccountBlock, type EngineStart } from './account-block.ts';
import type { AccountNotices } from './account-notices.ts';

/** What every account on this device shares. */
export interface AccountDevice {
  readonly identity: CheckpointDevice;
  /** Made for each account anew: a development run copies packages for it, for which no start should wait. */
  readonly engineStart: () => EngineStart;
  readonly engineOutput: Logger;
  readonly person: Person;
  readonly hub: DocumentHub;
  /** Every name of this machine. */
  readonly hostNames: () => readonly string[];
}

/**
 * The notices come as a function, since they need the account's logger, which doesn't exist before
 * the account is being built.
 */
export interface BuildAccountInputs {
  readonly userId: string;
  readonly device: AccountDevice;
  readonly application: Pick<Application, 'paths' | 'version'>;
  readonly settings: SettingsStore;
  readonly session: ServerSession;
  readonly agentTabs: AccountBlockInputs['agentTabs'];
  notices(logger: Logger): AccountNotices;
  readonly logger: Logger;
}

/** Joins the services of the account that signs in to this device and to the window. */
export function buildAccount({ userId, device, settings, session, ...inputs }: BuildAccountInputs): AccountBlock {
  const { paths: folders, version } = inputs.application;
  const logger = withFields(inputs.logger, { account: userId });
  logger.info('Building the account block');

  // Has to come before the paths: the owner found here decides where this account's files are
  // looked for. The owner may be another user than the one signing in.
  const sharedLayoutOwner = claimSharedLayout(folders.data, userId, settings);
  if (sharedLayoutOwner === userId) logger.info('The account keeps the shared storage layout from before #600');
  const paths = accountPaths(folders.data, userId, sharedLayoutOwner);
  noteLastAccount(settings, userId, logger);
  const bugReports = createBugReportQueue(paths.bugReports);
  // Old reports are cleared out once per sign-in, measured against the present time.
  bugReports.evict(Date.now());

  // One instance goes both to the relay and to the block. The relay asks for its list through a
  // function, so a folder granted later counts without building the relay again.
  const grantedFolders = new GrantedFolders();
  const places = appPlaces(folders.data, device.person, engineDirectories(paths.engine));
  // The engine's start is made here, for this account, and its output is marked with the account's
  // ID, because the device's output logger is shared.
  return createAccountBlock({
    userId,
    clientVersion: version,
    paths,
    session,
    device: device.identity,
    bugReports,
    engine: { ...device.engineStart(), engineOutput: withFields(device.engineOutput, { account: userId }) },
    relay: engineEventRelay({
      places,
      platform: device.person.platform,
      hostNames: device.hostNames,
      shares: { granted: () => grantedFolders.list(), resolve: shareResolver() },
    }),
    grantedFolders,
    places,
    agentTabs: inputs.agentTabs,
    hub: device.hub,
    notices: inputs.notices(logger),
    logger,
    endpointLogger: withFields(createLogger('loopback'), { account: userId }),
  });
}

/** Only reports from before the next sign-in need it: nobody is kept from their work when it can't be written. */
function noteLastAccount(settings: SettingsStore, userId: string, logger: Logger): void {
  // Signing in again to the same account writes nothing.
  if (settings.read().lastAccount === userId) return;
  try {
    settings.update({ lastAccount: userId });
  } catch (error) {
    // A warning is enough here: the error stops at this point and the account goes on being built.
    logger.warn(`The signed-in account could not be noted in the settings: ${messageOf(error)}`);
  }
}
