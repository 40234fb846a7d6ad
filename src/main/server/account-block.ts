/*
 * Puts together the engine supervisor and the chat controller of one account and returns them as a
 * block that can be suspended, resumed and disposed of. Engine state, events and resumptions go
 * straight to the caller's notices, while the chat controller works through the engine. One flag,
 * shared by the returned methods and the catalogue reader, decides whether the session is asked
 * for models.
 */
import { join } from 'node:path';
import type { EngineEvent } from '../../shared/engine-event.ts';
import type { PublicEngineState } from '../../shared/engine-state.ts';
import { ChatController } from '../chat/chat-controller.ts';
import { OpencodeSupervisor } from '../engine/opencode-supervisor.ts';
import type { AccountPaths } from '../shell/data-folder/account-paths.ts';
import type { Logger } from '../shell/log/logger.ts';
import type { SeatedBlock } from './account-seat.ts';
import type { SessionController } from './session-controller.ts';

/** How the services of an account reach the window. */
export interface AccountNotices {
  engineState(state: PublicEngineState): void;
  engineEvent(event: EngineEvent): void;
  engineResumed(): void;
}

export interface AccountBlock extends SeatedBlock {
  readonly chat: ChatController;
}

export interface AccountBlockInputs {
  readonly userId: string;
  readonly paths: AccountPaths;
  readonly session: SessionController;
  readonly engineExecutable: string;
  readonly notices: AccountNotices;
  readonly logger: Logger;
}

/** Every service of one signed-in account. */
export function createAccountBlock(inputs: AccountBlockInputs): AccountBlock {
  const { userId, paths, session, engineExecutable, notices, logger } = inputs;
  // A new block begins suspended, so its holder must call `resume` before models can be read.
  let suspended = true;
  const engine = new OpencodeSupervisor({
    binaryPath: engineExecutable,
    folder: paths.engine,
    logger,
    onState: notices.engineState,
    onEvent: notices.engineEvent,
    onResumed: notices.engineResumed,
  });
  const chat = new ChatController({
    engine,
    // The flag is read at each call: while suspended the answer is 'no_session' and no request is
    // made.
    readCatalog: () => (suspended ? Promise.resolve({ outcome: 'no_session' }) : session.request('models')),
    chatsRoot: join(paths.engine, 'chats'),
    logger,
  });
  return {
    userId,
    chat,
    suspend() {
      suspended = true;
    },
    resume() {
      suspended = false;
    },
    dispose: () => engine.dispose(),
  };
}
