/*
 * Turns the scheduler's tasks into rows for the window and passes the person's choices back to it.
 * Both listings read the clock once and hand that moment to `taskView`, so the rows of one answer
 * speak of the same time. Nothing is kept here: a listing is built anew from the scheduler's tasks
 * at each call.
 */
import { type Result, refusal, success } from '../../../../shared/result.ts';
import type { TaskBoard, TaskCommand, TaskStatus, TaskView } from '../../../../shared/task-board.ts';
import type { Clock } from '../../../time/clock.ts';
import type { Scheduler } from '../scheduler/scheduler.ts';
import { type StopServices, stopTask } from './stop-task.ts';
import { taskView } from './task-view.ts';

/** What waits for the person comes first. */
const BOARD_ORDER: readonly TaskStatus[] = [
  'awaiting-permission',
  'running',
  'active',
  'paused',
  'missed',
  'failed',
  'done',
  'expired',
];

/** What the window shows of the account's scheduled tasks, and what the person does with them there. */
export interface TaskPanel {
  list(sessionID: string): readonly TaskView[];
  board(): TaskBoard;
  command(command: TaskCommand): Promise<Result<null>>;
  permissionShown(permissionID: string): void;
  /** The person has agreed to some folder's rules. */
  consentGiven(): void;
}

type PanelScheduler = Pick<
  Scheduler,
  'list' | 'isOpen' | 'holdsTurn' | 'extend' | 'remove' | 'permissionShown' | 'consentGiven'
>;

export function createTaskPanel(scheduler: PanelScheduler, clock: Clock, stop?: StopServices): TaskPanel {
  return {
    list(sessionID) {
      const now = clock.now();
      return scheduler.list(sessionID).map((task) => taskView(task, now));
    },
    board() {
      const now = clock.now();
      // `toSorted` works on a copy, because the scheduler hands out its own array. Tasks with
      // equal status keep the scheduler's order. A status absent from `BOARD_ORDER` would get -1
      // and come first.
      const scheduled = scheduler
        .list()
        .toSorted((one, other) => BOARD_ORDER.indexOf(one.status) - BOARD_ORDER.indexOf(other.status))
        .map((task) => ({ ...taskView(task, now), sessionID: task.sessionID }));
      return { scheduled, ...(!scheduler.isOpen() && { isUnreadable: true }) };
    },
    async command({ sessionID, id, command }) {
      // The remaining command names double as the scheduler's method names, so a new command needs
      // a method of the same name in `PanelScheduler`.
      if (command !== 'stop') return scheduler[command](sessionID, id);
      if (!stop) return refusal('Stopping tasks is not available');
      const stopped = await stopTask({ ...stop, scheduler, clock }, sessionID, id);
      return stopped.ok ? success(null) : stopped;
    },
    permissionShown: (permissionID) => scheduler.permissionShown(permissionID),
    consentGiven: () => scheduler.consentGiven(),
  };
}
