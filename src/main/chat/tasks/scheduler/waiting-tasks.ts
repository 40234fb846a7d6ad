import type { FolderConsentRequest } from '../../../../shared/chat-result.ts';
import type { Clock } from '../../../time/clock.ts';
import { MINUTE_MS } from '../../../tools/task-limits.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import { latenessOf } from '../timing/next-run.ts';

/** For a start that was put off. */
const RETRY_MS = 15_000;
const CONSENT_RETRY_MS = MINUTE_MS;
const CONSENT_RETRY_MAX_MS = 15 * MINUTE_MS;
/** The message for whose sake the person may have agreed goes first. */
const CONSENT_GIVEN_MS = 1000;
/** A timer can't run longer; what lies further ahead is waited for in pieces. */
const MAX_TIMER_MS = 2 ** 31 - 1;

/** A chat has tasks that wait until the person agrees to its folder's rules. */
export interface ConsentWait {
  readonly sessionID: string;
  /** What the person would agree to; null until a run was refused for want of it. */
  readonly consent: FolderConsentRequest | null;
}

interface WaitingTasksDeps {
  readonly clock: Clock;
  /** The task's moment has come, or its expiry. */
  onMoment(id: string): void;
  /** Null when the chat's tasks no longer wait. */
  onConsentWaiting?(sessionID: string, wait: ConsentWait | null): void;
}

/** When each task is looked at next. Some wait until the person agrees to their chat's folder, and try again. */
export interface WaitingTasks {
  /** Whether a run of the task may start when its moment comes. */
  mayRun(task: ScheduledTask): boolean;
  waitForNextRun(task: ScheduledTask): void;
  /** Its run could not start now. */
  waitForRetry(task: ScheduledTask): void;
  stopTimer(id: string): void;

  needsConsent(id: string): boolean;
  /** Tries again after a while, which grows with each refusal. */
  waitForConsent(task: ScheduledTask, refused: { readonly consent?: FolderConsentRequest } | null): void;
  endConsentWait(task: ScheduledTask): void;
  consentWaits(): readonly ConsentWait[];
  /** The person has agreed to some folder's rules: the task needn't wait for its next try. */
  consentGiven(task: ScheduledTask): void;
  dispose(): void;
}

export function createWaitingTasks({ clock, onMoment, onConsentWaiting }: WaitingTasksDeps): WaitingTasks {
  let isDisposed = false;
  /** By task id. */
  const timers = new Map<string, unknown>();
  /** By task id. */
  const consents = new Map<string, ConsentWait & { readonly refusals: number }>();

  const mayRun = ({ id, status }: ScheduledTask) =>
    status === 'active' || (status === 'awaiting-permission' && consents.has(id));
  /** One for each chat: a wait whose consent is known comes last here, and replaces the others. */
  const consentWaits = (): readonly ConsentWait[] => {
    const waits = [...consents.values()].sort(
      (one, other) => Number(one.consent !== null) - Number(other.consent !== null),
    );
    return [...new Map(waits.map(({ sessionID, consent }) => [sessionID, { sessionID, consent }])).values()];
  };
  const waitOf = (chat: string) => consentWaits().find(({ sessionID }) => sessionID === chat) ?? null;

  function stopTimer(id: string): void {
    clock.clearTimeout(timers.get(id));
    timers.delete(id);
  }

  /** Has the task looked at after the delay, or at its expiry if that comes first. */
  function wait(task: ScheduledTask, delayMs: number): void {
    if (isDisposed || !mayRun(task)) return;
    stopTimer(task.id);
    const now = clock.now();
    const untilExpiry = task.expiresAt === null ? Number.POSITIVE_INFINITY : Math.max(task.expiresAt - now, 0);
    waitUntil(task.id, now + Math.min(delayMs, untilExpiry));
  }

  function waitUntil(id: string, target: number): void {
    const ring = () => {
      timers.delete(id);
      // Also after the clock was set back.
      if (clock.now() < target) waitUntil(id, target);
      else onMoment(id);
    };
    timers.set(id, clock.setTimeout(ring, Math.min(target - clock.now(), MAX_TIMER_MS)));
  }

  return {
    mayRun,
    waitForNextRun: (task) => wait(task, Math.max(-latenessOf(task, clock.now()), 0)),
    waitForRetry: (task) => wait(task, RETRY_MS),
    stopTimer,

    needsConsent: (id) => consents.has(id),
    waitForConsent(task, refused) {
      const { id, sessionID } = task;
      const before = waitOf(sessionID);
      const { refusals = 0, consent = null } = consents.get(id) ?? {};
      consents.set(id, {
        sessionID,
        refusals: refused ? refusals + 1 : refusals,
        consent: refused?.consent ?? consent,
      });
      const now = waitOf(sessionID);
      if (!before || now?.consent?.state !== before.consent?.state) onConsentWaiting?.(sessionID, now);
      wait(task, Math.min(CONSENT_RETRY_MS * 2 ** refusals, CONSENT_RETRY_MAX_MS));
    },
    endConsentWait({ id, sessionID }) {
      if (consents.delete(id) && !waitOf(sessionID)) onConsentWaiting?.(sessionID, null);
    },
    consentWaits,
    consentGiven(task) {
      if (consents.has(task.id)) wait(task, CONSENT_GIVEN_MS);
    },
    dispose() {
      isDisposed = true;
      for (const id of timers.keys()) stopTimer(id);
    },
  };
}
