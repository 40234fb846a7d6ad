import { dirname } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { CheckpointDevice } from '../../contract/checkpoint.ts';
import { CHART_TYPES } from '../../dashboard-spec/charts/chart-types.ts';
import type { PendingRequests } from '../../shared/chat-result.ts';
import type { ToldFile } from '../../shared/permission-reply.ts';
import type { StateNotice } from '../../shared/state-notice.ts';
import type { AgentTabs } from '../browser/agent/agent-tabs.ts';
import { type AgentSites, createAgentSites } from '../browser/agent-sites.ts';
import { type BrowserReads, createBrowserReads } from '../browser/browser-reads.ts';
import { ToldTabs } from '../browser-tools/told-tabs.ts';
import type { BugReportQueue } from '../bug-reports/bug-report-queue.ts';
import { provisionedChartCards } from '../chat/chart-cards/chart-cards.ts';
import { createKeptRecordings, type KeptRecordings } from '../chat/kept-recordings.ts';
import { createKnownChats } from '../chat/sessions/known-chats.ts';
import { TableChoicesStore } from '../chat/tables/table-choices-store.ts';
import type { TaskPanel } from '../chat/tasks/panel/task-panel.ts';
import { createCutOffAnswers } from '../chat/turns/cut-off-answers.ts';
import { createEarlierVariants, type EarlierVariants } from '../chat/turns/earlier-variants.ts';
import { UnsentTextsStore } from '../chat/unsent-texts-store.ts';
import { withDashboardSnapshots } from '../dashboards/dashboard-snapshots.ts';
import { createShowArtifact } from '../dashboards/show-artifact.ts';
import type { AccountPaths } from '../data-folder/account-paths.ts';
import { makePrivateDirectory } from '../data-folder/private-files.ts';
import type { EngineEventRelay } from '../engine/events/engine-event-relay.ts';
import type { Places } from '../engine/paths/app-places.ts';
import type { GrantedFolders } from '../engine/permissions/granted-folders.ts';
import {
  createOpencodeSupervisor,
  type OpencodeSupervisor,
  type SupervisorOptions,
} from '../engine/supervisor/opencode-supervisor.ts';
import { engineDirectories } from '../engine/workspace/engine-directories.ts';
import type { Logger } from '../log/logger.ts';
import type { DocumentHub } from '../office/document-hub.ts';
import { canEditPresentations } from '../office/powerpoint/presentation-tools.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import { announcingSaves, type BoxArtifacts, boxArtifacts } from '../server/library/box-artifacts.ts';
import { boxDatasetSnapshots } from '../server/library/box-dataset-snapshots.ts';
import { type BoxFiles, boxFiles } from '../server/library/box-files.ts';
import type { SkillSettingsController } from '../server/skills/skill-settings-controller.ts';
import { readBoxState, StateWatch } from '../server/state-watch.ts';
import type { ThreadSidebar } from '../server/threads/thread-sidebar.ts';
import { type Clock, realClock } from '../time/clock.ts';
import type { ContextBreakdownStore } from '../tools/context/context-breakdown-store.ts';
import { type AccountChat, createAccountChat } from './account-chat.ts';
import { type AccountGate, createAccountGate } from './account-gate.ts';
import type { AccountNotices } from './account-notices.ts';
import type { SeatedBlock } from './account-seat.ts';
import { createAccountSkills } from './account-skills.ts';
import { createAccountTasks } from './account-tasks.ts';
import { createAgentTools } from './agent-tools.ts';
import { createChatMirror } from './chat-mirror.ts';
import { createMissedConnectors } from './missed-connectors.ts';
import { watchStalledEngine } from './stalled-engine.ts';
import { takeApart } from './teardown.ts';
import { createWindowEvents } from './window-events.ts';

const DISCARD_PATIENCE_MS = 4000;

/** Every service of one signed-in account. */
export interface AccountBlock extends SeatedBlock {
  readonly paths: AccountPaths;
  readonly engine: OpencodeSupervisor;
  readonly chat: AccountChat;
  readonly unsentTexts: UnsentTextsStore;
  readonly keptRecordings: KeptRecordings;
  readonly earlierVariants: EarlierVariants;
  readonly tasks: TaskPanel;
  readonly contextBreakdowns: ContextBreakdownStore;
  readonly threads: ThreadSidebar;
  readonly skills: SkillSettingsController;
  readonly artifacts: BoxArtifacts;
  readonly files: BoxFiles & Pick<AccountGate, 'postBytes'>;
  readonly datasetSnapshots: ReturnType<typeof boxDatasetSnapshots>;
  readonly browserReads: BrowserReads;
  readonly agentSites: AgentSites;
  readonly bugReports: BugReportQueue;
  /** What concerns the account as a whole. */
  readonly account: {
    pendingPermissions(): Promise<PendingRequests>;
    /** Whether a file that the person allows is still what they were told of. */
    isAsTold(file: ToldFile): Promise<boolean>;
    /** Looks whether the server answers and what it offers the person now. */
    lookAtBoxState(): Promise<void>;
    /** The person has changed which skills there are at the server. */
    skillsChangedHere(): void;
  };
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
  | 'clock'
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
  readonly relay: EngineEventRelay;
  readonly grantedFolders: GrantedFolders;
  /** By which is judged what a path is to the person. */
  readonly places: Places;
  /** What the agent can do in the tabs of this account. */
  readonly agentTabs: AgentTabs;
  readonly notices: AccountNotices;
  /** By which scheduled prompts run. */
  readonly clock?: Clock;
  readonly logger: Logger;
  /** Of the server by which the engine reaches the application. */
  readonly endpointLogger: Logger;
  /** Without it the engine reaches none of the person's open documents. */
  readonly hub?: DocumentHub;
}

const TEXTS_UNSAVED: StateNotice = {
  kind: 'texts-unsaved',
  title: 'Написанное не сохраняется',
  body: 'Диск переполнен или закрыт для записи. Пока это так, неотправленное пропадёт, если закрыть Orvanta.',
};

/** Builds them in the order in which they need one another; the engine starts when somebody asks for it. */
export function createAccountBlock(inputs: AccountBlockInputs): AccountBlock {
  const { userId, clientVersion, paths, session, device, notices, clock = realClock, logger } = inputs;
  // Its stores lie there side by side, and each would fail by itself.
  makePrivateDirectory(dirname(paths.threadLedger));
  const gate = createAccountGate(session, clock);
  const directories = engineDirectories(paths.engine);
  const knownChats = createKnownChats();
  const unsentTexts = new UnsentTextsStore(paths.unsentTexts, logger, () => notices.stateNotice(TEXTS_UNSAVED));
  const keptRecordings = createKeptRecordings(paths.keptRecordings, logger);
  const tableChoices = new TableChoicesStore(paths.tableChoices, logger);
  const earlierVariants = createEarlierVariants(paths.earlierVariants, logger);
  const cutOffAnswers = createCutOffAnswers(paths.cutOffAnswers, logger);
  const browserReads = createBrowserReads({ file: paths.browserReads, onChange: notices.browserReads, logger });
  const agentSites = createAgentSites({ file: paths.agentSites, onChange: notices.agentSites, logger });
  const toldTabs = new ToldTabs();

  const skills = createAccountSkills({
    gate,
    prefsFile: paths.skillPrefs,
    offFile: paths.skillsOff,
    reprovision: () => engine.reprovisionSkills(),
    clock,
    logger,
  });
  const engine = createOpencodeSupervisor({
    ...inputs.engine,
    directories,
    serverOrigin: gate.address.origin,
    tokenEndpoint: () => tools.endpoint(),
    readCatalog: () => gate.request('models'),
    readConnectorLimits: () => gate.request('connectors'),
    skillSource: skills.source,
    skillEnabled: skills.isEnabled,
    clock,
    logger,
  });
  const connectors = createMissedConnectors({ gate, engine, clock });
  const tasks = createAccountTasks({ file: paths.scheduledTasks, engine, chat: () => chat, notices, clock, logger });
  const artifacts = boxArtifacts(gate);
  const dashboards = withDashboardSnapshots(artifacts, paths.dashboardSnapshots, logger.warn);
  const showArtifact = createShowArtifact({
    async history(sessionID, directory) {
      const loaded = await chat.loadMessages({ sessionID, directory });
      return loaded.ok ? loaded.value : null;
    },
    catalog: engine.catalogEntries,
    server: announcingSaves(artifacts, () => {
      notices.artifactSaved();
      dashboards.refresh();
    }),
    temporary: knownChats.isTemporary,
    chartCard: provisionedChartCards(directories.skills, CHART_TYPES),
  });
  const tools = createAgentTools({
    gate,
    clientVersion,
    skills: skills.reader,
    scheduler: tasks.scheduler,
    showArtifact,
    browser: { tabs: inputs.agentTabs, isSiteAllowed: agentSites.allows },
    browserReads,
    toldTabs,
    hub: inputs.hub,
    places: inputs.places,
    folderOf: (session) => chat.folderOf(session),
    clock,
    contextFile: paths.contextBreakdowns,
    isTemporary: knownChats.isTemporary,
    onContextChanged: notices.contextBreakdownChanged,
    onFileLinked: notices.filesLinked,
    onAnswer: (sessionID) => chat.clearCompactionFailure(sessionID),
    onConnectorsServed: connectors.note,
    logger,
    endpointLogger: inputs.endpointLogger,
  });
  const { contextBreakdowns } = tools;
  /** What is kept of a chat beside the engine and the server goes with it. */
  const forgetChat = (sessionID: string) => {
    tasks.scheduler.removeSession(sessionID);
    unsentTexts.forget(sessionID);
    void keptRecordings.forgetChat(sessionID);
    earlierVariants.forgetChat(sessionID);
    cutOffAnswers.forgetChat(sessionID);
    contextBreakdowns.discard(sessionID);
    browserReads.forget(sessionID);
    toldTabs.forget(sessionID);
    notices.chatGone(sessionID);
  };
  // Of one kind of engine event, the window hears first, then the tasks, then the server's mirror, then the chats.
  const window = createWindowEvents({ engine, relay: inputs.relay, chat: () => chat, notices, logger });
  const untilTasksEnd = tasks.start();
  const mirror = createChatMirror({
    gate,
    engine,
    paths,
    chatsRoot: directories.chats,
    device,
    clientVersion,
    knownChats,
    forgetChat,
    notices,
    logger,
  });
  const { chat, unsubscribe: untilChatsEnd } = createAccountChat({
    gate,
    engine,
    directories,
    knownChats,
    grantedFolders: inputs.grantedFolders,
    mirror,
    forgetChat,
    onReverted(sessionID) {
      contextBreakdowns.forget(sessionID);
      toldTabs.forget(sessionID);
    },
    tableChoices,
    earlierVariants,
    cutOffAnswers,
    browserReads,
    canEditPresentations: () => inputs.hub !== undefined && canEditPresentations(inputs.hub.registry),
    onTurnFolder: window.noteFolder,
    beforeTurn: connectors.fetch,
    notices,
    logger,
  });
  // The program may have ended before they went with their chats.
  for (const sessionID of mirror.deletedElsewhere.list()) earlierVariants.forgetChat(sessionID);
  dashboards.refresh();
  const stateWatch = new StateWatch({
    read: () => readBoxState(gate, skills.reader),
    announce(notice) {
      notices.stateNotice(notice);
      // Not when it is lost: the engine would drop the connectors, and what waits for the server would go without them.
      if (notice.kind !== 'box-back') return;
      void engine.resyncGateway();
      void mirror.sync.reconcile();
      mirror.drainEdits();
    },
  });
  // What changes from now on is news, even before the first message.
  void stateWatch.look();
  const unsubscribe = [
    ...window.unsubscribe,
    ...untilTasksEnd,
    ...mirror.unsubscribe,
    ...untilChatsEnd,
    engine.onEvent(cutOffAnswers.track),
    engine.onStateChange(({ status }) => {
      if (status !== 'ready') cutOffAnswers.engineGone();
    }),
    watchStalledEngine({ engine, gate, clock }),
    gate.onServerBack(dashboards.refresh),
    // An engine that was started without the server learns the connectors then, before somebody asks for them.
    gate.onServerBack(() => void stateWatch.look()),
  ];

  const saveNow = () => {
    for (const store of [unsentTexts, tableChoices, browserReads]) store.flush();
    mirror.saveNow();
  };
  const dispose = () => {
    logger.info('Account block: disposing');
    return takeApart([
      tasks.stopNotes,
      chat.stopOutgoing,
      // The engine ends whatever becomes of it, and the next start finishes what is left.
      () => Promise.race([chat.discardTemporary(), pause(DISCARD_PATIENCE_MS, null, { ref: false })]),
      gate.end,
      tasks.scheduler.dispose,
      saveNow,
      () => cutOffAnswers.note(isQuitting ? 'ended' : 'signed-out'),
      ...unsubscribe,
      async () => {
        await engine.dispose();
        logger.info('Account block: engine stopped');
      },
      tools.close,
      () => logger.info('Account block: disposed'),
    ]);
  };
  let isQuitting = false;
  let disposing: Promise<void> | null = null;

  return {
    userId,
    paths,
    engine,
    chat,
    unsentTexts,
    keptRecordings,
    earlierVariants,
    bugReports: inputs.bugReports,
    threads: mirror.sidebar,
    skills: skills.settings,
    artifacts: dashboards,
    files: { ...boxFiles(gate), postBytes: gate.postBytes },
    datasetSnapshots: boxDatasetSnapshots(gate),
    contextBreakdowns,
    browserReads,
    agentSites,
    tasks: tasks.panel,
    account: {
      async pendingPermissions() {
        const pending = await window.pendingPermissions();
        if (!pending.ok) return pending;
        // The scheduler has missed what the window has missed.
        for (const event of pending.value) tasks.scheduler.observe({ id: null, project: null, ...event });
        return { ...pending, value: [...pending.value, ...tasks.consentEvents()] };
      },
      isAsTold: window.isAsTold,
      lookAtBoxState: () => stateWatch.look(),
      skillsChangedHere: () => stateWatch.skillsChangedHere(),
    },
    suspend(quitting) {
      isQuitting = quitting;
      gate.close();
      if (!quitting) tasks.scheduler.pauseAll();
      void engine.resyncGateway();
    },
    resume() {
      // The server has refused whatever was sent meanwhile.
      if (gate.open()) {
        const state = engine.currentState();
        // A page that was opened before it was known whose it is takes the engine for gone.
        if (state.status === 'ready') notices.engineState(state);
        void mirror.sync.reconcile();
        dashboards.refresh();
      }
      tasks.scheduler.resumeAll();
      void engine.resyncGateway();
      mirror.drainEdits();
    },
    saveNow,
    dispose() {
      disposing ??= dispose();
      return disposing;
    },
  };
}
