/*
 * Drives the scheduler on fake timers to check when an application begins, what holds it back and
 * what is reported afterwards. The first two tests use a scheduler of their own with a hand-held
 * engine; the last goes through the module's shared one, with the fake bridge and the real turn
 * activity.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Result, refusal, success } from '../../shared/result.ts';
import { turnActivity } from '../engine/turn-activity.ts';
import { main } from '../testing/fake-bridge.ts';
import { createSkillApplyScheduler, onSkillsUpdatingChange, requestSkillApply, skillsUpdating } from './skill-apply.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Has to equal the scheduler's own delay, which isn't exported; the steps of WINDOW_MS - 1 and 1
 * below depend on it.
 */
const WINDOW_MS = 1000;

/**
 * Each application stays open until `end` settles the latest one, so the number of collected
 * resolvers is the number of applications begun.
 */
function schedule() {
  const ends: ((outcome: Result<null>) => void)[] = [];
  const told: string[] = [];
  const engine = { busy: false };
  const scheduler = createSkillApplyScheduler({
    apply: () => new Promise((resolve) => ends.push(resolve)),
    busy: () => engine.busy,
    onApplied: () => told.push('applied'),
    onFailure: (reason) => told.push(reason),
  });
  const end = async (outcome: Result<null> = success(null)) => {
    ends.at(-1)?.(outcome);
    // Advancing by 0 still lets pending promises run, so what follows the scheduler's await is
    // done before the next assertion.
    await vi.advanceTimersByTimeAsync(0);
  };
  return { scheduler, engine, told, end, begun: () => ends.length };
}

test('choices made one after another are applied once, and one made meanwhile comes after', async () => {
  const { scheduler, told, end, begun } = schedule();
  // Every request restarts the window: 3 × 999 ms pass without a beginning, and the one
  // millisecond after them completes the last window.
  for (let choice = 0; choice < 3; choice += 1) {
    scheduler.request();
    vi.advanceTimersByTime(WINDOW_MS - 1);
  }
  expect([begun(), scheduler.updating()]).toEqual([0, true]);
  vi.advanceTimersByTime(1);
  expect(begun()).toBe(1);

  // Asked for during a run, this opens no window; that happens only when the run ends, even with a
  // refusal, so the second beginning takes another full window.
  scheduler.request();
  vi.advanceTimersByTime(WINDOW_MS);
  expect(begun()).toBe(1);
  await end(refusal('Нет связи'));
  vi.advanceTimersByTime(WINDOW_MS);
  expect(begun()).toBe(2);
  await end();
  expect([told, scheduler.updating()]).toEqual([['Нет связи', 'applied'], false]);
});

test('no answer is cut off: the choice waits for its end, and for whoever chooses on', () => {
  const { scheduler, engine, begun } = schedule();
  // Nothing has been asked for yet, so a free engine starts nothing.
  scheduler.engineFree();
  engine.busy = true;
  scheduler.request();
  // The window closes while the engine is busy: the request stays pending with no timer. The next
  // request opens a new window, and engineFree must not overtake it.
  vi.advanceTimersByTime(WINDOW_MS);
  scheduler.request();
  scheduler.engineFree();
  expect(begun()).toBe(0);
  vi.advanceTimersByTime(WINDOW_MS);
  expect(begun()).toBe(0);
  engine.busy = false;
  // No window is open any more, so the pending request starts at once.
  scheduler.engineFree();
  expect(begun()).toBe(1);
});

test('whoever shows that the skills are being updated hears of its beginning, and of its end after the running answer', async () => {
  main.reset({ answers: { chatApplySkills: () => success(null) } });
  turnActivity().begin('chat');
  const shown = [skillsUpdating()];
  const stop = onSkillsUpdatingChange(() => {
    // Listeners are also told when the value hasn't changed, as when pending turns into running,
    // so only real changes are recorded.
    if (shown.at(-1) !== skillsUpdating()) shown.push(skillsUpdating());
  });
  requestSkillApply();
  await vi.advanceTimersByTimeAsync(WINDOW_MS);
  expect([shown, main.received('chatApplySkills').length]).toEqual([[false, true], 0]);
  turnActivity().end('chat');
  await vi.advanceTimersByTimeAsync(0);
  expect(shown).toEqual([false, true, false]);
  stop();
});
