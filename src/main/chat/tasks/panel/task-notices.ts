import type { Dispose } from '../../../../platform/listeners.ts';
import type { TaskNotice, TaskStatus } from '../../../../shared/task-board.ts';
import type { Clock } from '../../../time/clock.ts';
import { EXTEND_WINDOW_MS, MINUTE_MS } from '../../../tools/task-limits.ts';
import { isLive, type ScheduledTask } from '../scheduled-task.ts';
import type { Scheduler } from '../scheduler/scheduler.ts';
import { describeMoment } from '../timing/describe-schedule.ts';

const CHECK_MS = MINUTE_MS;

type NoticeKind = TaskNotice['kind'];

interface TaskNoticesDeps {
  readonly scheduler: Pick<Scheduler, 'list' | 'onChange'>;
  readonly clock: Clock;
  toWindow(notice: TaskNotice): void;
  /** Whether the person has the window before them. */
  focused(): boolean;
  /** Reaches a person who looks elsewhere. */
  system(notice: TaskNotice): void;
}

/** Tells the person what becomes of the scheduled tasks. */
export function watchTaskNotices({ scheduler, clock, toWindow, focused, system }: TaskNoticesDeps): Dispose {
  let known = byId(scheduler.list());
  /** The expiry that each task was warned of: after an extension it is warned again. */
  const warned = new Map<string, number>();

  const deliver = (kind: NoticeKind, task: ScheduledTask) => {
    const notice = { kind, sessionID: task.sessionID, taskId: task.id, ...wording(kind, task, clock.now()) };
    toWindow(notice);
    // That a run begins calls nobody back to the window.
    if (kind !== 'fired' && !focused()) system(notice);
  };

  /** Tasks near their end, each once. */
  const newlyExpiring = () => {
    const soon = clock.now() + EXTEND_WINDOW_MS;
    return scheduler.list().filter((task) => {
      const { id, schedule, expiresAt } = task;
      if (schedule.kind !== 'cron' || expiresAt === null || expiresAt > soon || !isLive(task)) return false;
      if (warned.get(id) === expiresAt) return false;
      warned.set(id, expiresAt);
      return true;
    });
  };
  const warn = () => {
    for (const task of newlyExpiring()) deliver('expiring', task);
  };

  const stopListening = scheduler.onChange(() => {
    const tasks = scheduler.list();
    for (const task of tasks) {
      for (const kind of changes(task, known.get(task.id))) deliver(kind, task);
    }
    known = byId(tasks);
    for (const id of warned.keys()) if (!known.has(id)) warned.delete(id);
    warn();
  });

  // What was near its end before isn't told anew at every start; what the chat hasn't taken in is.
  newlyExpiring();
  for (const task of known.values()) if (task.untold) deliver('failed', task);
  const checkLater = () =>
    clock.setTimeout(() => {
      timer = checkLater();
      warn();
    }, CHECK_MS);
  let timer = checkLater();
  return () => {
    stopListening();
    clock.clearTimeout(timer);
  };
}

const byId = (tasks: readonly ScheduledTask[]) => new Map(tasks.map((task) => [task.id, task]));

/** What has happened to a task since it was last seen. A new one is no news. */
function changes(task: ScheduledTask, before: ScheduledTask | undefined): readonly NoticeKind[] {
  if (!before) return [];
  const { status, lastRun, schedule } = task;
  const isSettled = lastRun?.at !== before.lastRun?.at || lastRun?.outcome !== before.lastRun?.outcome;
  const outcome = isSettled ? lastRun?.outcome : undefined;
  const became = (wanted: TaskStatus) => status === wanted && before.status !== wanted;

  const kinds: NoticeKind[] = [];
  if (outcome === 'started') kinds.push('fired');
  if (schedule.kind === 'once' && became('done') && lastRun?.outcome !== 'interrupted') kinds.push('completed');
  if (became('awaiting-permission')) kinds.push('awaiting-permission');
  const hasFailed = outcome === 'failed' || outcome === 'ended-with-error' || became('failed') || became('missed');
  if (hasFailed) kinds.push('failed');
  return kinds;
}

function wording(kind: NoticeKind, { title, status, lastRun, expiresAt }: ScheduledTask, now: number) {
  const named = `«${title}»`;
  switch (kind) {
    case 'fired':
      return { heading: 'Сработала задача', text: named };
    case 'completed':
      return { heading: 'Задача выполнена', text: named };
    case 'awaiting-permission':
      return { heading: 'Задача ждёт разрешения', text: `${named}: откройте чат и ответьте на вопрос.` };
    case 'failed': {
      const why = (status === 'missed' && lastRun?.reason) || 'запустить не удалось';
      return { heading: 'Задача не сработала', text: `${named}: ${why}.` };
    }
    case 'expiring': {
      const when = describeMoment(expiresAt ?? now, now);
      return {
        heading: 'Задача скоро истечёт',
        text: `${named} перестанет срабатывать ${when}. Продлите её, если она ещё нужна.`,
      };
    }
  }
}
