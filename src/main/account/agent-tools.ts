/*
 * Builds the tools that the engine reaches in the application and serves them all from one
 * loopback endpoint. Each tool gets a route, and the routes are gathered into one object that
 * every start of the endpoint uses. The store of context sizes is shared: the context route works
 * on it, the connector list is fed into it, and the caller gets it too. Listening begins as soon
 * as the tools are created, and callers wait for the same start through a shared promise, which is
 * cleared when a start fails.
 */
import { messageOf } from '../../shared/message-of.ts';
import type { BrowserReads } from '../browser/browser-reads.ts';
import { type BrowserRouteDeps, createBrowserRoute } from '../browser-tools/browser-route.ts';
import type { ToldTabs } from '../browser-tools/told-tabs.ts';
import type { Scheduler } from '../chat/tasks/scheduler/scheduler.ts';
import { createTasksRoute } from '../chat/tasks/tools/tasks-route.ts';
import { createArtifactRoute } from '../dashboards/artifact-route.ts';
import type { ShowArtifact } from '../dashboards/show-artifact.ts';
import type { Logger } from '../log/logger.ts';
import type { LoopbackEndpoint } from '../loopback/loopback-endpoint.ts';
import type { DocumentHub } from '../office/document-hub.ts';
import { boxKernel } from '../server/box-kernel.ts';
import { boxFiles } from '../server/library/box-files.ts';
import { boxLibrary } from '../server/library/box-library.ts';
import type { BoxSkillsReader } from '../server/skills/box-skills-reader.ts';
import type { Clock } from '../time/clock.ts';
import { type ContextBreakdownStore, createContextBreakdownStore } from '../tools/context/context-breakdown-store.ts';
import { createContextRoute } from '../tools/context/context-route.ts';
import { startTokenEndpoint, type TokenEndpointDeps } from '../tools/endpoint/start-token-endpoint.ts';
import { createKernelRoute } from '../tools/kernel/kernel-route.ts';
import { createRunPython } from '../tools/kernel/run-python.ts';
import { createLibraryTools } from '../tools/library/library-handler.ts';
import { createLibraryRoute } from '../tools/library/library-route.ts';
import { skillSearchPolicy } from '../tools/skill-search/skill-search-policy.ts';
import { createSkillsRoute } from '../tools/skill-search/skills-route.ts';
import type { AccountGate } from './account-gate.ts';
import { createLocalFileTools, type LocalFilesDeps } from './local-files.ts';
import { GATEWAY_PATH } from './missed-connectors.ts';
import { takeApart } from './teardown.ts';

export interface AgentToolsDeps extends Pick<LocalFilesDeps, 'folderOf' | 'places'> {
  readonly gate: AccountGate;
  readonly clientVersion: string;
  readonly skills: Pick<BoxSkillsReader, 'listOffered'>;
  readonly scheduler: Scheduler;
  readonly showArtifact: ShowArtifact;
  readonly browser: Pick<BrowserRouteDeps, 'tabs' | 'isSiteAllowed'>;
  readonly browserReads: BrowserReads;
  readonly toldTabs: ToldTabs;
  readonly hub?: DocumentHub | undefined;
  readonly clock: Clock;
  /** Where the context sizes are kept. */
  readonly contextFile: string;
  readonly isTemporary: (sessionID: string) => boolean;
  readonly onContextChanged: (sessionID: string) => void;
  /** The agent has brought a file of the library into a chat. */
  readonly onFileLinked: (sessionID: string) => void;
  /** The chat's model has answered. */
  readonly onAnswer: (sessionID: string) => void;
  /** The engine has asked the gateway of the connectors for something. */
  readonly onConnectorsServed: (isServed: boolean) => void;
  readonly logger: Logger;
  /** Takes what happens to the endpoint's connections. */
  readonly endpointLogger: Logger;
}

/** What the engine reaches in the application: the tools, and what it must ask before it works. */
export interface AgentTools {
  /** One that could not listen is started anew when it is asked for again. */
  endpoint(): Promise<LoopbackEndpoint>;
  readonly contextBreakdowns: ContextBreakdownStore;
  close(): Promise<void>;
}

export function createAgentTools(deps: AgentToolsDeps): AgentTools {
  const { gate, clientVersion, skills, hub, contextFile, isTemporary, onContextChanged, logger, endpointLogger } = deps;
  // Without a document hub the hubTools key is left out altogether rather than set to undefined.
  const contextBreakdowns = createContextBreakdownStore({
    filePath: contextFile,
    isTemporary,
    onChanged: onContextChanged,
    ...(hub && { hubTools: hub.offeredTools }),
    onAnswer: deps.onAnswer,
    logger,
  });
  // The client configuration is read through the gate by a function, so the policy decides when to
  // ask and nothing is requested here.
  const searchPolicy = skillSearchPolicy({
    read: () => gate.request('clientConfig'),
    listOffered: skills.listOffered,
    clientVersion,
    logger,
  });
  const library = boxLibrary(gate);
  // The local file tools are spread in last and are given the library's own functions, so a call
  // about a file on this computer and one about the library go through the same handler. Both
  // report a linked file to the same callback.
  const answerLibraryCall = createLibraryTools({
    files: boxFiles(gate),
    library,
    isTemporary,
    markRead: deps.browserReads.markRead,
    onLinked: deps.onFileLinked,
    clock: deps.clock,
    ...createLocalFileTools({ ...deps, ...library, onLinked: deps.onFileLinked }),
  });
  // Made once and reused by each start, so an endpoint that is started again serves the same
  // routes and the same stores as the one that failed.
  const offered: TokenEndpointDeps = {
    artifact: createArtifactRoute(deps.showArtifact),
    browser: createBrowserRoute({ ...deps.browser, reads: deps.browserReads, told: deps.toldTabs, logger }),
    context: createContextRoute(contextBreakdowns),
    kernel: createKernelRoute(createRunPython({ server: boxKernel(gate), isTemporary, clock: deps.clock })),
    library: createLibraryRoute(answerLibraryCall),
    skills: createSkillsRoute(searchPolicy),
    hub,
    tasks: createTasksRoute({ scheduler: deps.scheduler, clock: deps.clock, isTemporary }),
    getToken: gate.getToken,
    gatewayUrl: new URL(GATEWAY_PATH, gate.address.origin).href,
    clientVersion,
    onToolsList: contextBreakdowns.setConnectorTools,
    onServed: deps.onConnectorsServed,
    onRefusal: (reason) => logger.warn(`Connector gateway relay refused a request: ${reason}`),
    onHubFailure: (reason) => logger.warn(`Document hub refused a request: ${reason}`),
    log: endpointLogger,
  };
  // Holds the start under way or the running endpoint, and null once a start has failed.
  let listening: Promise<LoopbackEndpoint> | null = null;
  const listen = () => {
    const started = startTokenEndpoint(offered);
    // This branch handles the failure for the log, so a start that nobody awaits doesn't become an
    // unhandled rejection. The promise returned below is the original one, and whoever awaits it
    // still gets the error.
    started.then(
      ({ url }) => logger.info(`Loopback token endpoint listening on ${url}`),
      (error: unknown) => {
        // Runs after the caller has stored the promise, as handlers are called asynchronously, so
        // the null isn't overwritten by the failed start. The next request for the endpoint then
        // begins a new one.
        listening = null;
        logger.error(`Loopback token endpoint failed to start: ${messageOf(error)}`);
      },
    );
    return started;
  };
  // Starts at once, so the endpoint is usually up or on its way when the engine asks for it.
  listening = listen();
  return {
    endpoint() {
      // Calls made during a start share its promise, so two callers never open two endpoints. Just
      // the null left by a failure leads to a new attempt.
      listening ??= listen();
      return listening;
    },
    contextBreakdowns,
    // A start still under way is awaited and then closed, so it can't go on listening after the
    // close. A failed one counts as null: there is nothing to close, and its error, already
    // logged, doesn't get in the way of the flush.
    close: () => takeApart([async () => (await listening?.catch(() => null))?.close(), contextBreakdowns.flush]),
  };
}
