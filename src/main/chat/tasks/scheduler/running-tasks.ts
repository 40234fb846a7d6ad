import { type EngineEvent, turnStatusOf } from '../../../../shared/engine-event.ts';
import type { SessionRef } from '../../../../shared/engine-session.ts';
import { messageOf } from '../../../../shared/message-of.ts';
import type { Clock } from '../../../time/clock.ts';
import { MINUTE_MS } from '../../../tools/task-limits.ts';
import type { HeadlessResult, HeadlessTurn, StartTurn } from '../../turns/headless-turns.ts';
import { isLive, type ScheduledTask } from '../scheduled-task.ts';
import { type PermissionChange, PermissionWatch } from './permission-watch.ts';
import type { TurnChange, TurnEnd } from './task-transitions.ts';

/** A run keeps the others of its chat waiting until its turn ends, but not for ever. */
const HOLD_MAX_MS = 30 * MINUTE_MS;

interface RunningTasksDeps {
  readonly clock: Clock;
  readonly startTurn: StartTurn;
  abortTurn?(session: SessionRef): Promise<unknown>;
  /** The task as it is now. */
  find(id: string): ScheduledTask | undefined;
  onTurnChange(id: string, change: TurnChange): void;
  /** Runs have given their chats back. */
  onChatsFreed(): void;
}

/** The runs under way: those that are being started, and those whose turns their chats are busy with. */
export interface RunningTasks {
  /** Starts the task's turn. The answer is settled before anything else that happened meanwhile. */
  start(
    task: ScheduledTask,
    isLate: boolean,
    settle: (answer: HeadlessResult, isAsking: boolean) => void,
  ): Promise<void>;
  isStarting(id: string): boolean;
  /** Whether the task's run is what its chat is busy with. */
  holdsChat(task: ScheduledTask): boolean;
  /** The task whose run the chat is busy with. */
  holderOf(sessionID: string): string | null;
  /** The task whose run others have to wait for. */
  blockerOf(sessionID: string): string | null;
  /** Nothing waits for the end of the task's run any more. */
  letGo(task: ScheduledTask): void;
  forgetChat(sessionID: string): void;

  observe(event: EngineEvent): void;
  permissionShown(permissionID: string): void;
  /** Nobody will hear how the runs of these chats end: the engine is gone, or its word of them was missed. */
  loseTurns(how: 'lost' | 'idle', chats?: ReadonlySet<string>): void;
}

interface Hold {
  readonly taskId: string;
  readonly since: number;
}

/** A run between its mark in the file and the chat's answer. */
interface Start {
  /** Whose hold on the chat it took over, until that run is known to have ended. */
  takenFrom: Hold | null;
  /** The chat was seen at work since. */
  isBusy: boolean;
  /** The turn was over before the chat had answered. */
  ended: TurnEnd | null;
}

export function createRunningTasks(deps: RunningTasksDeps): RunningTasks {
  const { clock, startTurn, abortTurn, find, onTurnChange, onChatsFreed } = deps;
  /** By chat. */
  const holds = new Map<string, Hold>();
  /** By task id. */
  const starts = new Map<string, Start>();
  const permissions = new PermissionWatch();

  const holdsChat = ({ id, sessionID }: ScheduledTask) => holds.get(sessionID)?.taskId === id;

  function takeChat({ id, sessionID }: ScheduledTask): Hold | null {
    const earlier = holds.get(sessionID) ?? null;
    if (!earlier) permissions.watch(sessionID);
    holds.set(sessionID, { taskId: id, since: clock.now() });
    return earlier;
  }

  function freeChat(sessionID: string): void {
    holds.delete(sessionID);
    permissions.unwatch(sessionID);
    onChatsFreed();
  }

  /** What has ended during the start is told now, and the chat is held as long as the new run goes on. */
  function followRun(task: ScheduledTask, start: Start): void {
    endEarlierRun(task.id, start, 'idle');
    if (start.ended) onTurnChange(task.id, start.ended);
    const current = find(task.id);
    if ((start.ended || !current || !isLive(current)) && holdsChat(task)) freeChat(task.sessionID);
  }

  /** No turn has begun: the chat is again that of the earlier run, unless that one has ended meanwhile. */
  function withdrawRun(task: ScheduledTask, start: Start): void {
    if (start.ended) endEarlierRun(task.id, start, start.ended);
    if (!holdsChat(task)) return;
    const { takenFrom } = start;
    const earlier = takenFrom && find(takenFrom.taskId);
    if (earlier && isLive(earlier)) holds.set(task.sessionID, takenFrom);
    else freeChat(task.sessionID);
  }

  function endEarlierRun(id: string, start: Start, how: TurnEnd): void {
    const earlier = start.takenFrom?.taskId;
    start.takenFrom = null;
    // The task's own earlier run has been followed by the new one already.
    if (earlier && earlier !== id) onTurnChange(earlier, how);
  }

  /** Before the new turn is seen at work, an end is that of the run whose hold was taken over. */
  function endDuringStart(id: string, start: Start, how: TurnEnd): void {
    // After an error the engine tells that the chat rests.
    if (start.isBusy) start.ended ??= how;
    else endEarlierRun(id, start, how);
  }

  function follow(change: PermissionChange | null): void {
    const id = change && holds.get(change.root)?.taskId;
    if (!id) return;
    const start = starts.get(id);
    if (change.kind !== 'ended') {
      if (!start) onTurnChange(id, change.kind);
    } else if (start) {
      endDuringStart(id, start, change.how);
    } else {
      freeChat(change.root);
      onTurnChange(id, change.how);
    }
  }

  return {
    async start(task, isLate, settle) {
      const { id, sessionID, directory } = task;
      const earlier = takeChat(task);
      const start: Start = { takenFrom: earlier, isBusy: false, ended: null };
      starts.set(id, start);
      try {
        const answer = await startTurn(turnFor(task, isLate)).catch(
          (error: unknown): HeadlessResult => ({ ok: false, kind: 'refused', reason: messageOf(error) }),
        );
        // What the chat tells from now on is of the new turn.
        if (answer.ok && earlier && !start.isBusy && holdsChat(task)) permissions.watch(sessionID);
        settle(answer, permissions.waiting(sessionID));
        if (answer.ok) followRun(task, start);
        else withdrawRun(task, start);
        if (answer.ok && !find(id)) await abortTurn?.({ sessionID, directory });
      } finally {
        starts.delete(id);
      }
    },
    isStarting: (id) => starts.has(id),
    holdsChat,
    holderOf: (sessionID) => holds.get(sessionID)?.taskId ?? null,
    blockerOf(sessionID) {
      const hold = holds.get(sessionID);
      return hold && clock.now() - hold.since < HOLD_MAX_MS ? hold.taskId : null;
    },
    letGo(task) {
      // A start under way gives the chat back itself: only then it is known whose turn runs there.
      if (!starts.has(task.id) && holdsChat(task)) freeChat(task.sessionID);
    },
    forgetChat(sessionID) {
      holds.delete(sessionID);
      permissions.unwatch(sessionID);
    },

    observe(event) {
      if (turnStatusOf(event) === 'busy') {
        const start = starts.get(holds.get(event.sessionID ?? '')?.taskId ?? '');
        if (start) start.isBusy = true;
      }
      follow(permissions.apply(event));
    },
    permissionShown: (permissionID) => follow(permissions.shown(permissionID)),
    loseTurns(how, chats) {
      const lost = [...holds].filter(([sessionID]) => chats?.has(sessionID) ?? true);
      for (const [sessionID, { taskId }] of lost) {
        permissions.unwatch(sessionID);
        // The engine may be restarting for the very turn that is being started: that one is still to be followed.
        if (starts.has(taskId)) permissions.watch(sessionID);
        else holds.delete(sessionID);
      }
      onChatsFreed();
      for (const [, { taskId }] of lost) {
        const start = starts.get(taskId);
        if (start) endDuringStart(taskId, start, how);
        else onTurnChange(taskId, how);
      }
    },
  };
}

const LATE_NOTE = 'Задача выполняется с опозданием: её время уже прошло.';
const QUIET_WHEN_UNCHANGED =
  'Если с прошлого раза ничего не изменилось, ответь одной короткой строкой и не вызывай лишних инструментов.';

function turnFor(task: ScheduledTask, isLate: boolean): HeadlessTurn {
  const { sessionID, directory, modelID, title } = task;
  const note = { kind: 'task-fired', label: `Сработала задача «${title}»` };
  return { sessionID, directory, modelID, text: promptFor(task, isLate), note };
}

function promptFor({ schedule, title, prompt }: ScheduledTask, isLate: boolean): string {
  if (schedule.kind === 'cron') {
    return `Сработала регулярная задача «${title}».\n\n${prompt}\n\n${QUIET_WHEN_UNCHANGED}`;
  }
  return `Сработала отложенная задача «${title}».${isLate ? `\n${LATE_NOTE}` : ''}\n\n${prompt}`;
}
