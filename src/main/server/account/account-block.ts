import { join } from 'node:path';
import { ChatController } from '../../chat/chat-controller.ts';
import { OpencodeSupervisor } from '../../engine/opencode-supervisor.ts';
import type { BugReportQueue } from '../../shell/bug-reports/bug-report-queue.ts';
import type { AccountPaths } from '../../shell/data-folder/account-paths.ts';
import type { Logger } from '../../shell/log/logger.ts';
import type { ServerSession } from '../connection/server-link.ts';
import type { AccountNotices } from './account-notices.ts';
import type { SeatedBlock } from './account-seat.ts';

/** Every service of one signed-in account. */
export interface AccountBlock extends SeatedBlock {
  readonly paths: AccountPaths;
  readonly engine: OpencodeSupervisor;
  readonly chat: ChatController;
  readonly bugReports: BugReportQueue;
  /** Writes what isn't on the disk yet, at once: the process may end. */
  saveNow(): void;
}

export interface AccountBlockInputs {
  readonly userId: string;
  readonly paths: AccountPaths;
  readonly session: ServerSession;
  readonly bugReports: BugReportQueue;
  readonly engine: {
    readonly executable: string;
    /** Takes what the engine itself says. */
    readonly output: Logger;
  };
  readonly notices: AccountNotices;
  readonly logger: Logger;
}

export function createAccountBlock(inputs: AccountBlockInputs): AccountBlock {
  const { userId, paths, session, notices, logger, bugReports } = inputs;
  let suspended = true;
  const engine = new OpencodeSupervisor({
    binaryPath: inputs.engine.executable,
    output: inputs.engine.output,
    folder: paths.engine,
    logger,
  });
  engine.onStateChange(notices.engineState);
  engine.onEvent(notices.engineEvent);
  engine.onResumed(notices.engineResumed);
  const chat = new ChatController({
    engine,
    readCatalog: () => (suspended ? Promise.resolve({ outcome: 'no_session' }) : session.request('models')),
    chatsRoot: join(paths.engine, 'chats'),
    logger,
  });
  return {
    userId,
    paths,
    engine,
    chat,
    bugReports,
    suspend() {
      suspended = true;
    },
    resume() {
      suspended = false;
    },
    saveNow() {},
    dispose: () => engine.dispose(),
  };
}
