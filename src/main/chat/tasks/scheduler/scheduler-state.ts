import { createListeners, type Listeners } from '../../../../platform/listeners.ts';
import type { SessionRef } from '../../../../shared/chat-session.ts';
import { messageOf } from '../../../../shared/message-of.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import { PermissionWatch } from './run/permission-watch.ts';
import type { SchedulerDeps } from './scheduler.ts';
import type { TurnEnd } from './transitions/task-transitions.ts';

/** A run that a chat is busy with. */
export interface TurnHold {
  readonly taskId: string;
  readonly since: number;
}

/** A run between its mark in the file and the chat's answer. */
export interface RunStart {
  /** Whose hold on the chat it took over, until that run is known to have ended. */
  takenFrom: TurnHold | null;
  /** The chat was seen at work since. */
  isBusy: boolean;
  /** The turn was over before the chat had answered. */
  ended: TurnEnd | null;
}

export interface ConsentWait {
  readonly sessionID: string;
  readonly retries: number;
}

/** Tells a chat of a run that it never got. */
export interface MissedNote extends SessionRef {
  readonly text: string;
}

/** What a scheduler knows. By task id where it is a map, unless said otherwise. */
export interface SchedulerState {
  /** "Closed" until the tasks are read: nothing may be written over them before. */
  phase: 'closed' | 'open' | 'disposed';
  openedAt: number;
  /** In the order of the file. Records and list are replaced, never changed. */
  tasks: readonly ScheduledTask[];
  readonly listeners: Listeners;
  readonly timers: Map<string, unknown>;
  sweep: unknown;
  readonly consentWaits: Map<string, ConsentWait>;
  readonly starts: Map<string, RunStart>;
  /** By chat. */
  readonly turns: Map<string, TurnHold>;
  /** By chat, notes that wait until no run holds it. */
  readonly heldNotes: Map<string, readonly MissedNote[]>;
  readonly permissions: PermissionWatch;
}

/** What the files of this folder share. */
export interface SchedulerCore extends SchedulerDeps {
  readonly state: SchedulerState;
  /** Runs the task if its time has come. */
  fire(id: string): void;
}

export function createSchedulerState({ logger }: Pick<SchedulerDeps, 'logger'>): SchedulerState {
  return {
    phase: 'closed',
    openedAt: 0,
    tasks: [],
    listeners: createListeners((error) => logger.error('tasks: a listener failed', { error: messageOf(error) })),
    timers: new Map(),
    sweep: undefined,
    consentWaits: new Map(),
    starts: new Map(),
    turns: new Map(),
    heldNotes: new Map(),
    permissions: new PermissionWatch(),
  };
}
