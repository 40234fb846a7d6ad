/*
 * Assembles the box and serves it from one local server. The parts that subjects share are built
 * once over the folder's database, and each subject turns them into routes that are merged into
 * one table. A request outside the control path goes through the request list and the fault
 * switch; once it is over, the gateway and the kernels hear of what may have changed. Closing ends
 * the server and its users of the database first and the database last.
 */
import { z } from 'zod';
import type { BugReportRecord } from '../../src/contract/bug-reports.ts';
import { CONTRACT_VERSION } from '../../src/contract/versions.ts';
import { type Certificate, type LocalServer, startLocalServer } from '../local-server.ts';
import { createToolService, type ToolService } from '../tool-service/tool-service.ts';
import { userAccessRoutes } from './access/user-access-routes.ts';
import { accountRoutes } from './accounts/account-routes.ts';
import { peopleRoutes } from './accounts/people-routes.ts';
import { createSessions } from './accounts/sessions.ts';
import { applicationRoutes } from './application/application-routes.ts';
import { bugReportRoutes, storedReports } from './application/bug-report-routes.ts';
import { dataPolicyRoutes } from './application/data-policy-routes.ts';
import type { BoxFolder } from './box-folder.ts';
import type { ApplicationSettings, BoxParts } from './box-parts.ts';
import { createRouteMaker } from './checked-routes.ts';
import { connectionRoutes } from './connectors/connection-routes.ts';
import { connectorAdministration } from './connectors/connector-administration.ts';
import { connectorRoutes } from './connectors/connector-routes.ts';
import { createOutsideFetch } from './connectors/outside-fetch.ts';
import { createServiceAccess } from './connectors/service-access.ts';
import { SIGNED_IN_PATH } from './connectors/signed-in-page.ts';
import { toolAdministration } from './connectors/tool-administration.ts';
import { CONTROL_PATH, controlRoutes, serviceControlRoutes } from './control-routes.ts';
import { dashboardRoutes } from './dashboards/dashboard-routes.ts';
import { recordRoutes } from './dashboards/record-routes.ts';
import { createRecordTroubles } from './dashboards/record-troubles.ts';
import { createDocumentImages } from './document-map/document-images.ts';
import { imageRoutes } from './document-map/image-routes.ts';
import { documentRoutes } from './documents/document-routes.ts';
import { tableRoutes } from './documents/table-routes.ts';
import { addExamples, type ManyExamples } from './examples.ts';
import { createFaultSwitch, type FaultSwitch } from './fault-switch.ts';
import { fileRoutes } from './files/file-routes.ts';
import { createConnectorGateway } from './gateway/connector-gateway.ts';
import { groupRoutes } from './groups/group-routes.ts';
import { createKernelService } from './kernel/kernel-routes.ts';
import { completionRoutes } from './language-model/completion-routes.ts';
import { createModelRequests, type ModelRequests, modelRequestRoutes } from './language-model/model-requests.ts';
import { modelAdministration } from './models/model-administration.ts';
import { modelRoutes } from './models/model-routes.ts';
import { presetRoutes } from './presets/preset-routes.ts';
import { createRequestList, type RequestList } from './request-list.ts';
import { folderAdministration } from './skills/folder-administration.ts';
import { skillAdministration } from './skills/skill-administration.ts';
import { skillRoutes } from './skills/skill-routes.ts';
import { serviceRecords } from './storage/service-records.ts';
import { threadRoutes } from './threads/thread-routes.ts';
import { transcriptionRoutes } from './transcription/transcription-routes.ts';

export const HEALTH_PATH = '/healthz';

/**
 * The box's id lets a caller tell this box from whatever else may answer on the same port.
 */
const healthSchema = z.object({ contract: z.int(), box: z.string() });

export interface BoxServer extends LocalServer, Pick<FaultSwitch, 'fail'>, Pick<RequestList, 'requests'> {
  /** What people have reported, oldest first. */
  bugReports(): readonly BugReportRecord[];
  /**
   * Reads from the same object that the completion routes are given.
   */
  modelRequests: ModelRequests['list'];
  /** The outside services that its example connectors lead to. */
  readonly toolService: ToolService;
}

interface BoxServerOptions extends ManyExamples {
  /**
   * Handed over for good: closing the server also closes this folder's database, so the folder has
   * to be opened again for another start.
   */
  readonly folder: BoxFolder;
  readonly port: number;
  readonly certificate: Certificate | null;
  readonly settings: ApplicationSettings;
  readonly examples: boolean;
  /**
   * When false, the three groups of control routes are absent, since spreading false into an
   * object adds nothing.
   */
  readonly control: boolean;
}

export async function startBoxServer(options: BoxServerOptions): Promise<BoxServer> {
  const { folder, port, certificate, settings, examples, control } = options;
  const { database, blobs, secrets } = folder;
  // One instance serves all: the route maker finds the asking person through it, and the subjects
  // get it among their parts.
  const sessions = createSessions(database);
  const routes = createRouteMaker(sessions);
  // Its records lie in the box's own database, which therefore has to stay open for as long as
  // this service runs.
  const toolService = createToolService(serviceRecords(database));
  const services = createServiceAccess({ database, secrets }, createOutsideFetch(toolService));
  const parts: BoxParts = { database, blobs, secrets, sessions, services, routes, settings };
  if (examples) addExamples(parts, options);
  // Shared by the kernels, the document routes and the image routes, so that all three work with
  // the same images.
  const images = createDocumentImages(parts);
  // One switch for the whole server: the control routes, the wrapper around requests, the record
  // troubles and the returned "fail" all have to act on the same one.
  const faults = createFaultSwitch();
  const received = createRequestList();
  const modelRequests = createModelRequests();
  const gateway = createConnectorGateway(parts);
  const kernels = createKernelService(parts, images);
  // Routes are keyed by method and path. If two groups had the same key, the one spread later
  // would silently replace the other, so a new route needs a key of its own.
  const server = await startLocalServer({
    port,
    certificate,
    // Control requests go straight to their route. They are neither remembered nor met with a
    // fault, so a fault that has been set can't get in the way of the routes that control it, and
    // asking for the list doesn't lengthen it.
    around: (question, answer) =>
      question.request.url?.startsWith(CONTROL_PATH)
        ? answer()
        : received
            .remember(question, () => faults.meet(question, answer))
            .finally(() => {
              // This runs after the request whether it succeeded or failed, as a failed one may
              // have changed something before it broke off.
              const { method, url = '' } = question.request;
              // Requests other than GET count as possible changes, and so does a GET under the
              // signed-in path. A POST thus leads to both calls, a GET under that path to this one
              // alone, and any other GET to neither.
              if (method !== 'GET' || url.startsWith(SIGNED_IN_PATH)) gateway.tellChanges();
              if (method !== 'GET') kernels.endThoseOfDeletedChats();
            }),
    routes: {
      [`GET ${HEALTH_PATH}`]: routes.forAnybody({ answer: healthSchema }, () => ({
        contract: CONTRACT_VERSION,
        box: folder.id,
      })),
      ...(control && controlRoutes(routes, faults, received)),
      ...(control && serviceControlRoutes(routes, toolService)),
      ...(control && modelRequestRoutes(routes, modelRequests)),
      ...accountRoutes(parts),
      ...peopleRoutes(parts),
      ...groupRoutes(parts),
      ...dataPolicyRoutes(parts),
      ...applicationRoutes(parts),
      ...bugReportRoutes(parts),
      ...fileRoutes(parts),
      ...documentRoutes(parts, images),
      ...imageRoutes(parts, images),
      ...tableRoutes(parts),
      ...dashboardRoutes(parts),
      ...recordRoutes(parts),
      ...threadRoutes(parts),
      ...userAccessRoutes(parts),
      ...skillRoutes(parts),
      ...connectionRoutes(parts),
      ...connectorAdministration(parts),
      ...connectorRoutes(parts),
      ...toolAdministration(parts),
      ...gateway.routes,
      ...kernels.routes,
      ...modelAdministration(parts),
      ...modelRoutes(parts),
      ...completionRoutes(parts, modelRequests, createRecordTroubles(faults)),
      ...transcriptionRoutes(parts),
      ...presetRoutes(parts),
      ...skillAdministration(parts),
      ...folderAdministration(parts),
    },
  });
  // Spread first, so that the close below takes the place of the server's own, which it calls
  // itself.
  return {
    ...server,
    fail: faults.fail,
    requests: received.requests,
    // Looked up at each call, so reports that came in since the start are included.
    bugReports: () => storedReports(database),
    modelRequests: modelRequests.list,
    toolService,
    async close() {
      // These three end side by side, before the tool service and the database that they were
      // built on.
      await Promise.all([server.close(), services.dispose(), kernels.dispose()]);
      // Closed before the database, because that is where its records are kept.
      await toolService.close();
      database.close();
    },
  };
}
