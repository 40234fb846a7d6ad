/*
 * Builds the scheduler around one shared `core`, which holds the state and is passed to the
 * functions that do the work. `start` loads the tasks and begins a sweep that repeats every minute
 * beside the tasks' own timers; `dispose` ends both. Requests, engine events and sign-in changes
 * go to their own modules, which read and change the same state. Runs go through `core.fire`.
 */
import { asJsonObject } from '../../../../contract/json-object.ts';
import { messageOf } from '../../../../shared/message-of.ts';
import { isPutOff, latenessOf } from '../schedule/next-run.ts';
import { isLive } from '../scheduled-task.ts';
import { MINUTE_MS } from '../task-limits.ts';
import { expire, hasExpired } from './advance-task.ts';
import { openTasks, pauseForSignOut, resumeAfterSignIn } from './catch-up.ts';
import { forgetChat } from './forget-chat.ts';
import { fireTask } from './run/fire-task.ts';
import { followChange, followEvent, loseTurns } from './run/follow-turns.ts';
import { clearTimer } from './run/task-timers.ts';
import { hasTurn } from './run/turn-holds.ts';
import type { Scheduler, SchedulerDeps } from './scheduler.ts';
import { createSchedulerState, type SchedulerCore } from './scheduler-state.ts';
import { findTask } from './task-list.ts';
import { createTask, extendTask, pauseTask, removeTask, resumeTask } from './task-requests.ts';

const SWEEP_MS = MINUTE_MS;

export function createScheduler(deps: SchedulerDeps): Scheduler {
  const { clock, logger } = deps;
  const state = createSchedulerState(deps);
  const core: SchedulerCore = {
    ...deps,
    state,
    // Callers such as `sweep` don't wait for the run, so a rejection has to be caught and logged
    // here.
    fire(id) {
      fireTask(core, id).catch((error: unknown) =>
        logger.error('tasks: a run failed', { id, error: messageOf(error) }),
      );
    },
  };
  const sweepLater = () => {
    state.sweep = clock.setTimeout(() => {
      // The next sweep is set before this one runs, so an error thrown in `sweep` doesn't end the
      // chain.
      sweepLater();
      sweep(core);
    }, SWEEP_MS);
  };

  return {
    start() {
      // When the store can't be read, no sweep is set.
      if (openTasks(core)) sweepLater();
    },
    dispose() {
      state.phase = 'disposed';
      clock.clearTimeout(state.sweep);
      for (const id of state.timers.keys()) clearTimer(core, id);
    },
    // Without a session this is the state's own array, not a copy, so callers must not reorder it.
    list: (sessionID) =>
      sessionID === undefined ? state.tasks : state.tasks.filter((task) => task.sessionID === sessionID),
    holdsTurn(id) {
      const task = findTask(core, id);
      // A start under way counts too, because whose turn runs in the chat isn't known until it
      // ends.
      return task !== undefined && (state.starts.has(id) || hasTurn(core, task));
    },
    onChange: state.listeners.add,

    create: (task) => createTask(core, task),
    remove: (sessionID, id) => removeTask(core, sessionID, id),
    extend: (sessionID, id) => extendTask(core, sessionID, id),
    pause: (sessionID, id) => pauseTask(core, sessionID, id),
    resume: (sessionID, id) => resumeTask(core, sessionID, id),
    pauseAll: () => pauseForSignOut(core),
    resumeAll: () => resumeAfterSignIn(core),
    removeSession: (sessionID) => forgetChat(core, sessionID),

    observe(event) {
      if (event.type === 'session.deleted') {
        const { id } = asJsonObject(event.properties.info);
        // The id inside `info` goes first; the event's own `sessionID` serves when that isn't a
        // string.
        const deleted = typeof id === 'string' ? id : event.sessionID;
        if (deleted) forgetChat(core, deleted);
      }
      followEvent(core, event);
    },
    permissionShown: (permissionID) => followChange(core, state.permissions.shown(permissionID)),
    engineLost: () => loseTurns(core, 'lost'),
    streamGap: () => loseTurns(core, 'idle'),
  };
}

/** Finds what no timer has rung for, as after the clock was set forward. */
function sweep(core: SchedulerCore): void {
  // Expiry is checked first, so a task past its end isn't fired even if a run is due. With a run
  // due at 12:00 and the clock moved to 12:30, the lateness is 30 minutes and the task fires. A
  // run that was put off is passed over, since its own timer will ring.
  const now = core.clock.now();
  for (const task of core.state.tasks) {
    if (isLive(task) && hasExpired(task, now)) expire(core, task);
    else if (task.status === 'active' && latenessOf(task, now) >= 0 && !isPutOff(task)) core.fire(task.id);
  }
}
