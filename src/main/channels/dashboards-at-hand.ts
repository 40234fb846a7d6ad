import { AccountUnknown } from '../account/account-seat.ts';
import { notedOwner } from '../account/session-owner.ts';
import type { App } from '../app.ts';
import { withDashboardSnapshots } from '../dashboards/dashboard-snapshots.ts';
import { accountPaths } from '../data-folder/account-paths.ts';
import { recordedSharedLayoutOwner } from '../migrations/shared-layout.ts';
import { type BoxArtifacts, boxArtifacts } from '../server/library/box-artifacts.ts';

/** The signed-in person's dashboards: those kept on this device when the program was started without the server. */
export async function dashboardsAtHand(app: App): Promise<BoxArtifacts> {
  try {
    const { artifacts } = await app.accounts.ready();
    return artifacts;
  } catch (error) {
    // Only a missing account leads to the snapshots; another fault must not be hidden behind old
    // dashboards.
    if (!(error instanceof AccountUnknown)) throw error;
    const { settings, logger } = app;
    const session = app.serverLink.session();
    const owner = notedOwner(session.getToken(), settings);
    // Without a noted owner it can't be told whose folder to open, so the first error stands.
    if (owner === null) throw error;
    const { data } = app.desktop.application.paths;
    const { dashboardSnapshots } = accountPaths(data, owner, recordedSharedLayoutOwner(data, settings));
    // Built without a token; withDashboardSnapshots adds the kept dashboards to it.
    const away = boxArtifacts({ address: session.address(), getToken: () => null });
    return withDashboardSnapshots(away, dashboardSnapshots, logger.warn);
  }
}
