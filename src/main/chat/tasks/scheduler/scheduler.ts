import type { Dispose } from '../../../../platform/listeners.ts';
import type { SessionRef } from '../../../../shared/chat-session.ts';
import type { EngineEvent } from '../../../../shared/engine-event.ts';
import type { Refusal, Result } from '../../../../shared/result.ts';
import type { Logger } from '../../../log/logger.ts';
import type { Clock } from '../../../time/clock.ts';
import type { StartTurn } from '../../turns/start-turn.ts';
import type { NewTask, ScheduledTask } from '../scheduled-task.ts';

export interface TaskStore {
  /** Fails when the file is there and can't be used. */
  load(): readonly ScheduledTask[];
  save(tasks: readonly ScheduledTask[]): void;
}

export interface SchedulerDeps {
  readonly store: TaskStore;
  readonly clock: Clock;
  readonly startTurn: StartTurn;
  readonly logger: Logger;
  /** A chat has a task that waits for the person's consent to a folder, or no longer. */
  onConsentWaiting?(sessionID: string, waiting: boolean): void;
  /** Puts a note into a chat that nobody answers. Tells whether the engine took it. */
  noteToChat?(note: SessionRef & { readonly text: string }): Promise<boolean>;
  abortTurn?(session: SessionRef): Promise<unknown>;
  newId?(): string;
}

/** Sends prompts to their chats when their time has come. Refusals are for the model. */
export interface Scheduler {
  start(): void;
  dispose(): void;
  /** Of one chat, or of all. */
  list(sessionID?: string): readonly ScheduledTask[];
  /** Whether the task's run is what its chat is busy with. */
  holdsTurn(id: string): boolean;
  onChange(listener: () => void): Dispose;

  create(task: NewTask): { readonly ok: true; readonly task: ScheduledTask } | Refusal;
  remove(sessionID: string, id: string): Result<null>;
  extend(sessionID: string, id: string): Result<null>;
  pause(sessionID: string, id: string): Result<null>;
  resume(sessionID: string, id: string): Result<null>;
  /** The person leaves, and comes back. */
  pauseAll(): void;
  resumeAll(): void;
  /** The chat is gone. */
  removeSession(sessionID: string): void;

  observe(event: EngineEvent): void;
  /** The person sees the request now. */
  permissionShown(permissionID: string): void;
  engineLost(): void;
  /** The engine's events of a while went unheard. */
  streamGap(): void;
}
