import { z } from 'zod';
import type { BugReportRecord } from '../../src/contract/bug-reports.ts';
import { CONTRACT_VERSION } from '../../src/contract/versions.ts';
import { type Certificate, type LocalServer, startLocalServer } from '../local-server.ts';
import { accountRoutes } from './accounts/account-routes.ts';
import { createSessions } from './accounts/sessions.ts';
import { type ApplicationSettings, applicationRoutes } from './application/application-routes.ts';
import type { BoxParts } from './box-parts.ts';
import { createRouteMaker } from './checked-routes.ts';
import { addExamples } from './examples.ts';
import { createFaultSwitch, type FaultSwitch } from './fault-switch.ts';
import { bugReportRoutes, storedReports } from './reports/bug-report-routes.ts';
import type { BoxFolder } from './storage/box-folder.ts';

export const HEALTH_PATH = '/healthz';

const healthSchema = z.object({ contract: z.int(), box: z.string() });

export interface BoxServer extends LocalServer, Pick<FaultSwitch, 'fail'> {
  /** What people have reported, oldest first. */
  bugReports(): readonly BugReportRecord[];
}

interface BoxServerOptions {
  readonly folder: BoxFolder;
  readonly port: number;
  readonly certificate: Certificate | null;
  readonly settings: ApplicationSettings;
  readonly examples: boolean;
}

export async function startBoxServer(options: BoxServerOptions): Promise<BoxServer> {
  const { folder, port, certificate, settings, examples } = options;
  const { database, blobs } = folder;
  const sessions = createSessions(database);
  const routes = createRouteMaker(sessions);
  const parts: BoxParts = { database, blobs, sessions, routes, settings };
  if (examples) addExamples(parts);
  const { fail, meet } = createFaultSwitch();
  const server = await startLocalServer({
    port,
    certificate,
    guard: meet,
    routes: {
      [`GET ${HEALTH_PATH}`]: routes.forAnybody({ answer: healthSchema }, () => ({
        contract: CONTRACT_VERSION,
        box: folder.id,
      })),
      ...accountRoutes(parts),
      ...applicationRoutes(parts),
      ...bugReportRoutes(parts),
    },
  });
  return {
    ...server,
    fail,
    bugReports: () => storedReports(database),
    async close() {
      await server.close();
      database.close();
    },
  };
}
