import { dirname } from 'node:path';
import type { CheckpointDevice } from '../../../contract/checkpoint.ts';
import { ChatController } from '../../chat/chat-controller.ts';
import { OpencodeSupervisor } from '../../engine/supervisor/opencode-supervisor.ts';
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
import { boxSkillPrefs } from '../skills/box-skill-prefs.ts';
import { boxSkillsReader } from '../skills/box-skills-reader.ts';
import { SkillPrefsStore } from '../skills/skill-prefs-store.ts';
import { SkillPrefsSync } from '../skills/skill-prefs-sync.ts';
import { SkillSettingsController } from '../skills/skill-settings-controller.ts';
import { readBoxState } from '../state/read-box-state.ts';
import { StateWatch } from '../state/state-watch.ts';
import { boxThreadsReader } from '../threads/box-threads-reader.ts';
import { createAccountGate } from './account-gate.ts';
import type { AccountNotices } from './account-notices.ts';
import type { SeatedBlock } from './account-seat.ts';
import { createChatMirror } from './chat-mirror.ts';
import { takeApart } from './teardown.ts';

type OfferedHere = Pick<AccountServices, 'threads' | 'skills' | 'artifacts' | 'files'>;

/** Every service of one signed-in account. */
export interface AccountBlock extends SeatedBlock, OfferedHere {
  readonly paths: AccountPaths;
  readonly engine: OpencodeSupervisor;
  readonly chat: ChatController;
  readonly bugReports: BugReportQueue;
  readonly datasetSnapshots: ReturnType<typeof boxDatasetSnapshots>;
  readonly account: Pick<AccountServices['account'], 'lookAtBoxState'>;
  /** Writes what isn't on the disk yet, at once: the process may end. */
  saveNow(): void;
}

export interface AccountBlockInputs {
  readonly userId: string;
  readonly clientVersion: string;
  readonly paths: AccountPaths;
  readonly session: ServerSession;
  readonly device: CheckpointDevice;
  readonly bugReports: BugReportQueue;
  readonly engine: {
    readonly executable: string;
    /** Takes what the engine itself says. */
    readonly output: Logger;
  };
  readonly notices: AccountNotices;
  readonly logger: Logger;
}

/** Builds them in the order in which they need one another; the engine starts when somebody asks for it. */
export function createAccountBlock(inputs: AccountBlockInputs): AccountBlock {
  const { userId, clientVersion, paths, session, device, notices, logger, bugReports } = inputs;
  // Its stores lie there side by side, and each would fail by itself.
  makePrivateDirectory(dirname(paths.threadLedger));
  const gate = createAccountGate(session);
  const { chats: chatsRoot } = engineDirectories(paths.engine);

  const engine = new OpencodeSupervisor({
    binaryPath: inputs.engine.executable,
    output: inputs.engine.output,
    folder: paths.engine,
    logger,
  });
  const unsubscribe = [
    engine.onStateChange(notices.engineState),
    engine.onEvent(notices.engineEvent),
    engine.onResumed(notices.engineResumed),
  ];

  const mirror = createChatMirror({ gate, engine, paths, chatsRoot, device, clientVersion, notices, logger });
  const chat = new ChatController({
    engine,
    readCatalog: () => gate.request('models'),
    chatsRoot,
    temporary: mirror.temporary,
    boxThreads: boxThreadsReader(gate),
    recordFork: (sessionID, forkedFromThreadId, forkedFromMessageId) =>
      mirror.forks.record(sessionID, { forkedFromThreadId, forkedFromMessageId }),
    deleteThread: (sessionID) => mirror.sync.deleteThread(sessionID),
    engineDeletions: mirror.engineDeletions,
    onBoxSeen: notices.boxSeen,
    logger,
  });
  unsubscribe.push(
    ...mirror.unsubscribe,
    engine.onStateChange(({ status }) => {
      if (status === 'ready') void chat.finishDeletions();
    }),
  );

  const skillsReader = boxSkillsReader(gate, logger);
  const skills = new SkillSettingsController({
    reader: skillsReader,
    prefs: new SkillPrefsSync(new SkillPrefsStore(paths.skillPrefs, logger), boxSkillPrefs(gate), logger),
    logger,
  });
  const stateWatch = new StateWatch({
    read: () => readBoxState(gate, skillsReader),
    announce(notice) {
      notices.stateNotice(notice);
      if (notice.kind !== 'box-back') return;
      void mirror.sync.reconcile();
      mirror.drainEdits();
    },
  });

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
      () => logger.info('Account block: disposed'),
    ]);
  };
  let disposing: Promise<void> | null = null;

  return {
    userId,
    paths,
    engine,
    chat,
    bugReports,
    threads: mirror.sidebar,
    skills,
    artifacts: boxArtifacts(gate),
    files: { ...boxFiles(gate), postBytes: gate.postBytes },
    datasetSnapshots: boxDatasetSnapshots(gate),
    account: { lookAtBoxState: () => stateWatch.look() },
    suspend: gate.close,
    resume() {
      // The server has refused whatever was sent meanwhile.
      if (gate.open()) void mirror.sync.reconcile();
      mirror.drainEdits();
    },
    saveNow: mirror.saveNow,
    dispose() {
      disposing ??= dispose();
      return disposing;
    },
  };
}
