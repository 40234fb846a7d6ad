import type { Dispose } from '../../platform/listeners.ts';
import type { ChatController } from '../chat/chat-controller.ts';
import { watchTaskNotices } from '../chat/tasks/panel/task-notices.ts';
import { createTaskPanel, type TaskPanel } from '../chat/tasks/panel/task-panel.ts';
import { fileTaskStore } from '../chat/tasks/scheduler/file-task-store.ts';
import { createScheduler, type Scheduler } from '../chat/tasks/scheduler/scheduler.ts';
import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../log/logger.ts';
import type { Clock } from '../time/clock.ts';
import type { AccountNotices } from './account-notices.ts';

interface AccountTasksDeps {
  readonly file: string;
  readonly engine: OpencodeSupervisor;
  /** Asked for once a task runs. */
  readonly chat: () => ChatController;
  readonly notices: AccountNotices;
  readonly clock: Clock;
  readonly logger: Logger;
}

/** The prompts that the account's chats get later. */
export interface AccountTasks {
  readonly scheduler: Scheduler;
  readonly panel: TaskPanel;
  /** From now on tasks run, and follow the engine's work. */
  start(): readonly Dispose[];
  /** Whatever still waits to be said in a chat is given up. */
  stopNotes(): void;
}

export function createAccountTasks({ file, engine, chat, notices, clock, logger }: AccountTasksDeps): AccountTasks {
  const notes = new AbortController();
  const scheduler = createScheduler({
    store: fileTaskStore(file, logger),
    clock,
    startTurn: (turn) => chat().startTurn(turn),
    onConsentWaiting: notices.taskConsentWaiting,
    async noteToChat(note) {
      await engine.ensureRunning();
      return chat().postNote({ ...note, kind: 'task-missed' });
    },
    abortTurn: (session) => chat().abortUntilIdle(session),
    logger,
  });
  // Heard before the window: what it reads anew then is settled.
  const onResumed = engine.onResumed(scheduler.streamGap);

  return {
    scheduler,
    panel: createTaskPanel(scheduler, clock, { chat, logger, signal: notes.signal }),
    stopNotes: () => notes.abort(),
    start() {
      const listening = [
        onResumed,
        engine.onStateChange(({ status }) => {
          if (status !== 'ready') scheduler.engineLost();
        }),
        engine.onEvent(scheduler.observe),
      ];
      scheduler.start();
      return [
        ...listening,
        scheduler.onChange(notices.tasksChanged),
        watchTaskNotices({
          scheduler,
          clock,
          toWindow: notices.taskNotice,
          focused: notices.windowFocused,
          system: notices.systemTaskNotice,
        }),
      ];
    },
  };
}
