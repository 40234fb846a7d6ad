import { messageOf } from '../../../../../shared/message-of.ts';
import type { HeadlessResult } from '../../../turns/start-turn.ts';
import { LATE_MS, latenessOf } from '../../schedule/next-run.ts';
import { isLive, type ScheduledTask, type TaskRun } from '../../scheduled-task.ts';
import type { RunStart, SchedulerCore } from '../scheduler-state.ts';
import { findTask } from '../task-list.ts';
import { endEarlierRun, endRun } from './follow-turns.ts';
import { turnFor } from './run-prompt.ts';
import { settleStart } from './settle-start.ts';
import { hasTurn, releaseTurn, returnTurn, takeTurn } from './turn-holds.ts';

/** Starts the turn of a run that is marked in the file. The task had another last run before. */
export async function startRun(core: SchedulerCore, task: ScheduledTask, before: TaskRun | null): Promise<void> {
  const { state, clock, startTurn, abortTurn } = core;
  const { id, sessionID, directory, schedule } = task;
  const isLate = schedule.kind === 'once' && latenessOf(task, clock.now()) > LATE_MS && before?.outcome !== 'deferred';
  const earlier = takeTurn(core, task);
  const start: RunStart = { takenFrom: earlier, isBusy: false, ended: null };
  state.starts.set(id, start);
  try {
    const answer = await startTurn(turnFor(task, isLate)).catch(
      (error: unknown): HeadlessResult => ({ ok: false, kind: 'refused', reason: messageOf(error) }),
    );
    // What the chat tells from now on is of the new turn.
    if (answer.ok && earlier && !start.isBusy && hasTurn(core, task)) state.permissions.watch(sessionID);
    settleStart(core, id, answer, { before, isLate });
    if (answer.ok) followRun(core, task, start);
    else withdrawRun(core, task, start);
    if (answer.ok && !findTask(core, id)) await abortTurn?.({ sessionID, directory });
  } finally {
    state.starts.delete(id);
  }
}

/** No turn has begun: the chat is again that of the earlier run, unless that one has ended meanwhile. */
function withdrawRun(core: SchedulerCore, task: ScheduledTask, start: RunStart): void {
  if (start.ended) endEarlierRun(core, task.id, start, start.ended);
  returnTurn(core, task, start.takenFrom);
}

/** What has ended during the start is recorded now, and the chat is held as long as the new run goes on. */
function followRun(core: SchedulerCore, task: ScheduledTask, start: RunStart): void {
  endEarlierRun(core, task.id, start, 'idle');
  if (start.ended) endRun(core, task.id, start.ended);
  const current = findTask(core, task.id);
  if (start.ended || !current || !isLive(current)) releaseTurn(core, task);
}
