/*
 * Checks the tracker of running turns: the first test follows the order of calls on a tracker of
 * its own, the second drives the page's shared one through the fake bridge.
 */
import { expect, test } from 'vitest';
import { main } from '../testing/fake-bridge.ts';
import { createTurnActivity, keepTurnActivity, turnActivity } from './turn-activity.ts';

test('listeners hear of each turn that ends, of rest only once nothing runs, and of a lost engine as rest', () => {
  const activity = createTurnActivity();
  const heard: string[] = [];
  activity.onChange(() => heard.push(`now ${activity.sessions().join('+')}`));
  activity.onEnd((sessionID) => heard.push(`${sessionID} ended`));
  // Removes itself while being told. The listener after it must still hear that same round, and
  // only that one hears the second rest.
  const forget = activity.onIdle(() => {
    heard.push('idle');
    forget();
  });
  activity.onIdle(() => heard.push('idle too'));

  // With nothing running, neither call may reach a listener.
  activity.end('a');
  activity.reset();
  activity.begin('a');
  activity.begin('b');
  expect([activity.busyExcept('a'), activity.busyExcept('c')]).toEqual([true, true]);
  activity.end('b');
  expect([activity.busyExcept('a'), activity.busyExcept('c')]).toEqual([false, true]);
  activity.end('a');
  activity.begin('b');
  activity.begin('a');
  activity.reset();
  expect(heard).toEqual([
    ...['now a', 'now a+b', 'now a', 'b ended', 'now ', 'a ended', 'idle', 'idle too'],
    ...['now b', 'now b+a', 'now ', 'idle too'],
  ]);
});

test('no turn counts as running longer than somebody can tell that it ends', () => {
  main.reset();
  const activity = turnActivity();
  const forget = keepTurnActivity();
  // The release comes last, since it also drops the subscriptions that the other two ways need.
  const ends = [() => main.event('session.idle'), () => main.pushEngine('restarting'), forget];
  for (const end of ends) {
    activity.begin('session-1');
    end();
    expect(activity.busy()).toBe(false);
  }
  // The first empty list is the report at the start. The release stops reporting before it resets,
  // so no empty list follows the last turn.
  expect(main.received('chatReportActiveTurns')).toEqual([[], ['session-1'], [], ['session-1'], [], ['session-1']]);
});
