/*
 * Turns the model's loose arguments into one kind of time for a task: after some minutes,
 * repeatedly, by cron or at a moment.
 */
import type { JsonObject } from '../../../contract/json-object.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { atClock } from '../../chat/tasks/schedule/at-clock.ts';
import type { TaskWhen } from '../../chat/tasks/scheduled-task.ts';

/** When the model wants the task to run. Whether that is possible is for the scheduler to say. */
export function whenOf(args: JsonObject, now: number): Result<TaskWhen> {
  const { inMinutes, time, cron, everyMinutes, date } = args;
  // Null counts as given: inMinutes 5 beside cron null makes two and is refused. A date isn't
  // counted, as it only completes time.
  if ([inMinutes, time, cron, everyMinutes].filter((given) => given !== undefined).length !== 1) {
    return refusal('Give exactly one of inMinutes, time, cron or everyMinutes');
  }
  if (inMinutes !== undefined) {
    if (typeof inMinutes !== 'number') return refusal('inMinutes must be a number');
    // Only the type is tested, so -5 goes through to the scheduler.
    return success({ kind: 'after', minutes: inMinutes });
  }
  if (everyMinutes !== undefined) {
    if (typeof everyMinutes !== 'number') return refusal('everyMinutes must be a number');
    return success({ kind: 'every', minutes: everyMinutes });
  }
  if (cron !== undefined) {
    if (typeof cron !== 'string') return refusal('cron must be a string');
    return success({ kind: 'cron', expression: cron });
  }
  // The count above leaves time as the one that was given.
  if (typeof time !== 'string') return refusal('time must be a string like 18:00');
  const at = atClock(now, time, typeof date === 'string' ? date : undefined);
  return at === null ? refusal('time must be HH:MM and date YYYY-MM-DD') : success({ kind: 'at', at });
}
