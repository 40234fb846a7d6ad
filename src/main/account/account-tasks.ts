import type { Dispose } from '../../platform/listeners.ts';
import type { RelayedEvent } from '../../shared/engine-event.ts';
import type { ChatController } from '../chat/chat-controller.ts';
import { watchTaskNotices } from '../chat/tasks/panel/task-notices.ts';
import { createTaskPanel, type TaskPanel } from '../chat/tasks/panel/task-panel.ts';
import { fileTaskStore } from '../chat/tasks/scheduler/file-task-store.ts';
import { createScheduler, type Scheduler } from '../chat/tasks/scheduler/scheduler.ts';
import type { ConsentWait } from '../chat/tasks/scheduler/waiting-tasks.ts';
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
  /** For a window that wasn't there when chats began to wait for the person's consent. */
  consentEvents(): readonly RelayedEvent[];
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
    onConsentWaiting: (sessionID, wait) => notices.engineEvent(consentEvent(sessionID, wait)),
    async noteToChat(note) {
      await engine.ensureRunning();
      return chat().postNote({ ...note, kind: 'task-missed' });
    },
    abortTurn: (session) => chat().abortUntilIdle(session),
    logger,
  });

  /** A turn that goes on will tell of its end, maybe after the person's answer. */
  async function endMissedTurns(): Promise<void> {
    const held = scheduler.list().filter(({ id }) => scheduler.holdsTurn(id));
    const resting = await Promise.all(
      held.map(async ({ sessionID, directory }) => {
        const status = await chat().sessionStatus({ sessionID, directory });
        return status.ok && status.value === 'idle' ? [sessionID] : [];
      }),
    );
    scheduler.streamGap(new Set(resting.flat()));
  }

  return {
    scheduler,
    panel: createTaskPanel(scheduler, clock, { chat, logger, signal: notes.signal }),
    consentEvents: () => scheduler.consentWaits().map((wait) => consentEvent(wait.sessionID, wait)),
    stopNotes: () => notes.abort(),
    start() {
      const listening = [
        engine.onResumed(() => void endMissedTurns()),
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

/** Tells the window among the engine's events that a chat's tasks wait for the person's consent, or no longer. */
function consentEvent(sessionID: string, wait: ConsentWait | null): RelayedEvent {
  const properties = { sessionID, waiting: wait !== null, consent: wait?.consent ?? null };
  return { type: 'orvanta.task.consent-waiting', sessionID, directory: null, properties };
}
