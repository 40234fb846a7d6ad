/**
 * Describes scheduled tasks as they are shown, the commands that can be given for them and the
 * notices they cause. The command and status words are arrays, so they can be listed and checked
 * at run time, and the types follow from them: a word added to an array widens its type as well.
 */
export const TASK_COMMANDS = ['stop', 'extend', 'remove'] as const;
export type TaskCommandName = (typeof TASK_COMMANDS)[number];

export const TASK_STATUSES = [
  'active',
  'running',
  'paused',
  'awaiting-permission',
  'done',
  'failed',
  'missed',
  'expired',
] as const;
export type TaskStatus = (typeof TASK_STATUSES)[number];

/** A scheduled task as the window shows it; the texts are for the person. */
export interface TaskView {
  readonly id: string;
  readonly title: string;
  readonly schedule: string;
  readonly status: TaskStatus;
  readonly statusLabel: string;
  readonly next: string | null;
  readonly last: string | null;
  readonly expires: string | null;
  /**
   * The commands offered for this task; the type allows none at all.
   */
  readonly actions: readonly TaskCommandName[];
}

export interface TaskBoard {
  /**
   * A TaskView has no session of its own, while a TaskCommand needs both sessionID and id, so the
   * board adds it to each row.
   */
  readonly scheduled: readonly (TaskView & { readonly sessionID: string })[];
  /** What is scheduled couldn't be read, and doesn't run. */
  readonly isUnreadable?: true;
}

export interface TaskCommand {
  readonly sessionID: string;
  readonly id: string;
  readonly command: TaskCommandName;
}

export interface TaskNotice {
  readonly kind: 'fired' | 'completed' | 'awaiting-permission' | 'failed' | 'expiring';
  readonly sessionID: string;
  readonly taskId: string;
  readonly heading: string;
  readonly text: string;
}
