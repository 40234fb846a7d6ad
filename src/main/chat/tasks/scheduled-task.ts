import type { SessionRef } from '../../../shared/engine-session.ts';
import type { TaskStatus } from '../../../shared/task-board.ts';

const LIVE_STATUSES: ReadonlySet<TaskStatus> = new Set(['active', 'running', 'paused', 'awaiting-permission']);

export type TaskSchedule =
  | { readonly kind: 'once'; readonly runAt: number }
  /** With `everyMinutes` the runs are counted from the task's making, and the expression only resembles them. */
  | { readonly kind: 'cron'; readonly expression: string; readonly everyMinutes?: number | undefined };

export const TASK_OUTCOMES = [
  'started',
  'starting',
  'deferred',
  'failed',
  'ended-with-error',
  'interrupted',
  'missed',
] as const;

export interface TaskRun {
  readonly at: number;
  readonly outcome: (typeof TASK_OUTCOMES)[number];
  readonly reason?: string | undefined;
  readonly late?: true | undefined;
}

/** A prompt that goes to its chat later, once or again and again. Moments are milliseconds since the epoch. */
export interface ScheduledTask extends SessionRef {
  readonly id: string;
  readonly modelID: string;
  readonly title: string;
  readonly prompt: string;
  readonly schedule: TaskSchedule;
  readonly status: TaskStatus;
  readonly createdAt: number;
  readonly expiresAt: number | null;
  readonly nextRunAt: number | null;
  readonly lastRun: TaskRun | null;
  /** Set on a paused task that goes on by itself once the person has signed in. */
  readonly pausedFor?: 'sign-out' | undefined;
  /** Nothing came of the task, and its chat hasn't been told yet. */
  readonly untold?: true | undefined;
}

/** Whether the task runs now or will. */
export const isLive = ({ status }: Pick<ScheduledTask, 'status'>) => LIVE_STATUSES.has(status);
