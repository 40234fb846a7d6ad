import type { BugReportRecord } from '../../src/contract/bug-reports.ts';
import { CONTRACT_VERSION } from '../../src/contract/versions.ts';
import { type Certificate, type LocalServer, startLocalServer } from '../local-server.ts';
import { accountRoutes } from './account-routes.ts';
import { type ApplicationSettings, applicationRoutes } from './application-routes.ts';
import type { BoxFolder } from './box-data.ts';
import { bugReportRoutes } from './bug-report-routes.ts';
import { createFaultSwitch, type FaultSwitch } from './fault-switch.ts';
import { createSessions } from './sessions.ts';

export const HEALTH_PATH = '/healthz';

export interface BoxServer extends LocalServer, Pick<FaultSwitch, 'fail'> {
  /** What people have reported, oldest first. */
  bugReports(): readonly BugReportRecord[];
}

interface BoxServerOptions {
  readonly folder: BoxFolder;
  readonly port: number;
  readonly certificate: Certificate | null;
  readonly settings: ApplicationSettings;
}

export async function startBoxServer(options: BoxServerOptions): Promise<BoxServer> {
  const { folder, port, certificate, settings } = options;
  const sessions = createSessions(folder);
  const { fail, meet } = createFaultSwitch();
  const server = await startLocalServer({
    port,
    certificate,
    guard: meet,
    routes: {
      [`GET ${HEALTH_PATH}`]: () => ({ status: 200, body: { contract: CONTRACT_VERSION, box: folder.data().id } }),
      ...accountRoutes(sessions),
      ...applicationRoutes(settings, sessions),
      ...bugReportRoutes(folder, sessions),
    },
  });
  return { ...server, fail, bugReports: () => folder.data().bugReports };
}
