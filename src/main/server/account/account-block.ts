/*
 * Wires the services of one account round a single gate to the server and a single engine. Skills
 * and agent tools come first because the engine takes both; the window events, the chat mirror and
 * the chat controller are then built on the engine. Where two parts need each other, one gets a
 * function that looks the other up later. The returned block passes suspension and resumption to
 * the gate, the engine and the mirror, and takes everything apart once on disposal.
 */
import { dirname } from 'node:path';
import type { CheckpointDevice } from '../../../contract/checkpoint.ts';
import { type ChatController, createChatController } from '../../chat/chat-controller.ts';
import { TemporaryChats } from '../../chat/sessions/temporary-chats.ts';
import type { EngineEventRelay } from '../../engine/permissions/engine-event-relay.ts';
import type { GrantedFolders } from '../../engine/permissions/granted-folders.ts';
import {
  createOpencodeSupervisor,
  type OpencodeSupervisor,
  type SupervisorOptions,
} from '../../engine/supervisor/opencode-supervisor.ts';
import { engineDirectories } from '../../engine/workspace/engine-directories.ts';
import type { BugReportQueue } from '../../shell/bug-reports/bug-report-queue.ts';
import type { AccountPaths } from '../../shell/data-folder/account-paths.ts';
import { makePrivateDirectory } from '../../shell/data-folder/private-files.ts';
import type { Logger } from '../../shell/log/logger.ts';
import type { AccountServices } from '../../shell/neighbours.ts';
import type { ServerSession } from '../connection/server-link.ts';
import { boxArtifacts } from '../library/box-artifacts.ts';
import { boxDatasetSnapshots } from '../library/box-dataset-snapshots.ts';
import { boxFiles } from '../library/box-files.ts';
import { readBoxState } from '../state/read-box-state.ts';
import { StateWatch } from '../state/state-watch.ts';
import { boxThreadsReader } from '../threads/box-threads-reader.ts';
import { createAccountGate } from './account-gate.ts';
import type { AccountNotices } from './account-notices.ts';
import type { SeatedBlock } from './account-seat.ts';
import { createAccountSkills } from './account-skills.ts';
import { createAgentTools } from './agent-tools.ts';
import { createChatMirror } from './chat-mirror.ts';
import { takeApart } from './teardown.ts';
import { createWindowEvents } from './window-events.ts';

type OfferedHere = Pick<
  AccountServices,
  'account' | 'contextBreakdowns' | 'threads' | 'skills' | 'artifacts' | 'files'
>;

/** Every service of one signed-in account. */
export interface AccountBlock extends SeatedBlock, OfferedHere {
  readonly paths: AccountPaths;
  readonly engine: OpencodeSupervisor;
  readonly chat: ChatController;
  readonly bugReports: BugReportQueue;
  readonly datasetSnapshots: ReturnType<typeof boxDatasetSnapshots>;
  /** Writes what isn't on the disk yet, at once: the process may end. */
  saveNow(): void;
}

/** What the device settles for the engine of every account. */
export type EngineStart = Omit<
  SupervisorOptions,
  | 'directories'
  | 'serverOrigin'
  | 'tokenEndpoint'
  | 'readCatalog'
  | 'readConnectorLimits'
  | 'skillSource'
  | 'skillEnabled'
  | 'logger'
>;

export interface AccountBlockInputs {
  readonly userId: string;
  readonly clientVersion: string;
  readonly paths: AccountPaths;
  readonly session: ServerSession;
  readonly device: CheckpointDevice;
  readonly bugReports: BugReportQueue;
  readonly engine: EngineStart;
  /** The places of this machine by which the paths of permission requests are judged. */
  readonly relay: EngineEventRelay;
  readonly grantedFolders: GrantedFolders;
  readonly notices: AccountNotices;
  readonly logger: Logger;
  /** Of the server by which the engine reaches the application. */
  readonly endpointLogger: Logger;
}

/** Builds them in the order in which they need one another; the engine starts when somebody asks for it. */
export function createAccountBlock(inputs: AccountBlockInputs): AccountBlock {
  const { userId, clientVersion, paths, session, device, notices, logger } = inputs;
  // Its stores lie there side by side, and each would fail by itself.
  makePrivateDirectory(dirname(paths.threadLedger));
  // The session is handed to the gate alone. The parts below take the gate, so suspend, resume and
  // dispose act on one object instead of on each of its users.
  const gate = createAccountGate(session);
  const directories = engineDirectories(paths.engine);
  const chatsRoot = directories.chats;
  // The agent tools, the mirror and the chat controller share this instance, so they consult the
  // same record of which chats are temporary.
  const temporary = new TemporaryChats();

  const skills = createAccountSkills({
    gate,
    prefsFile: paths.skillPrefs,
    // `engine` is declared further down, so this may run only after construction has passed that
    // point; an earlier call would throw a ReferenceError.
    reprovision: () => engine.reprovisionSkills(),
    logger,
  });
  const tools = createAgentTools({
    gate,
    clientVersion,
    skills: skills.reader,
    contextFile: paths.contextBreakdowns,
    isTemporary: (sessionID) => temporary.has(sessionID),
    onContextChanged: notices.contextBreakdownChanged,
    logger,
    endpointLogger: inputs.endpointLogger,
  });
  // The device's options are spread first, so the account's own values would win over a key of the
  // same name.
  const engine = createOpencodeSupervisor({
    ...inputs.engine,
    directories,
    serverOrigin: gate.address.origin,
    // Passed as a function so that the endpoint is looked up when the engine asks, not fixed at
    // construction.
    tokenEndpoint: () => tools.endpoint,
    readCatalog: () => gate.request('models'),
    readConnectorLimits: () => gate.request('connectors'),
    skillSource: skills.reader,
    skillEnabled: skills.isEnabled,
    logger,
  });
  // The chat controller needs `window.noteFolder` and the window events need the chat, so the chat
  // is handed over as a function to be called once it exists.
  const window = createWindowEvents({ engine, relay: inputs.relay, chat: () => chat, notices, logger });
  const mirror = createChatMirror({
    gate,
    engine,
    paths,
    chatsRoot,
    device,
    clientVersion,
    temporary,
    notices,
    logger,
  });
  const chat = createChatController({
    engine,
    readCatalog: () => gate.request('models'),
    chatsRoot,
    temporary,
    grantedFolders: inputs.grantedFolders,
    boxThreads: boxThreadsReader(gate),
    recordFork: (sessionID, forkedFromThreadId, forkedFromMessageId) =>
      mirror.forks.record(sessionID, { forkedFromThreadId, forkedFromMessageId }),
    // The context breakdown is discarded before the wait, so it doesn't linger if deleting the
    // thread fails.
    async deleteThread(sessionID) {
      tools.contextBreakdowns.discard(sessionID);
      await mirror.sync.deleteThread(sessionID);
    },
    onTemporaryDiscarded: tools.contextBreakdowns.discard,
    engineDeletions: mirror.engineDeletions,
    onTurnFolder: window.noteFolder,
    onBoxSeen: notices.boxSeen,
    logger,
  });
  // Gathers what ends each subscription, for `dispose` to run. A listener added to this block
  // belongs here too, or it outlives the account.
  const unsubscribe = [
    ...window.unsubscribe,
    ...mirror.unsubscribe,
    mirror.sync.onThreadDeletedElsewhere(tools.contextBreakdowns.discard),
    engine.onStateChange(({ status }) => {
      // Runs at each change to 'ready', so deletions left open while the engine was away get
      // another chance. Nothing here waits for the result.
      if (status === 'ready') void chat.finishDeletions();
    }),
  ];
  const stateWatch = new StateWatch({
    read: () => readBoxState(gate, skills.reader),
    announce(notice) {
      notices.stateNotice(notice);
      // Both losing the server and regaining it resync the gateway. Only 'box-back' goes on to
      // reconcile threads and drain edits; a notice of another kind just reaches the window.
      if (notice.kind === 'box-lost' || notice.kind === 'box-back') void engine.resyncGateway();
      if (notice.kind !== 'box-back') return;
      void mirror.sync.reconcile();
      mirror.drainEdits();
    },
  });

  // The gate is listed first and the tools after the engine, which was given their endpoint. Keep
  // that order when adding a step.
  const dispose = () => {
    logger.info('Account block: disposing');
    return takeApart([
      gate.end,
      mirror.saveNow,
      ...unsubscribe,
      async () => {
        await engine.dispose();
        logger.info('Account block: engine stopped');
      },
      tools.close,
      () => logger.info('Account block: disposed'),
    ]);
  };
  // Holds the one teardown under way or finished: a second `dispose` gets the same promise, and no
  // step is run twice.
  let disposing: Promise<void> | null = null;

  return {
    userId,
    paths,
    engine,
    chat,
    bugReports: inputs.bugReports,
    threads: mirror.sidebar,
    skills: skills.settings,
    artifacts: boxArtifacts(gate),
    files: { ...boxFiles(gate), postBytes: gate.postBytes },
    datasetSnapshots: boxDatasetSnapshots(gate),
    contextBreakdowns: tools.contextBreakdowns,
    account: { pendingPermissions: window.pendingPermissions, lookAtBoxState: () => stateWatch.look() },
    // The gate is closed before the resync, so the engine's gateway is brought in line with the
    // closed state and not the open one.
    suspend() {
      gate.close();
      void engine.resyncGateway();
    },
    resume() {
      // The server has refused whatever was sent meanwhile.
      if (gate.open()) void mirror.sync.reconcile();
      // These two steps follow even when `gate.open()` returns false; only the reconciling depends
      // on it.
      void engine.resyncGateway();
      mirror.drainEdits();
    },
    saveNow: mirror.saveNow,
    dispose() {
      disposing ??= dispose();
      return disposing;
    },
  };
}
