/*
 * Drives the event flow with a page that confirms nothing until told to, so that the limit on what
 * is under way is reached. What was sent, and each notice of missed events, goes into one list,
 * which shows their order too.
 */
import { expect, test, vi } from 'vitest';
import { createEventFlow } from './event-flow.ts';

const event = (type: string, properties: object = {}) => ({
  type,
  sessionID: 's1',
  directory: null,
  properties: { ...properties },
});
const long = 'x'.repeat(1_000_000);

/** A page that takes nothing until it is awake. */
function sleepingPage() {
  const told: string[] = [];
  const untaken: (() => void)[] = [];
  const flow = createEventFlow({
    restMs: 1,
    send({ type, properties }, taken) {
      told.push([type, properties.id, properties.requestID, properties.status].filter(Boolean).join(' '));
      untaken.push(taken);
    },
    tellMissed: () => told.push('missed'),
  });
  const wake = () => {
    // `splice` empties the list, so that each `taken` is called once; a second call would subtract
    // the same event's cost again.
    for (const taken of untaken.splice(0)) taken();
  };
  return { flow, told, wake };
}

test.each([
  ['many events', 100_000, 'x'],
  ['long ones', 100, long],
])(
  'a page that sleeps gets no more than a part of %s, and then what nobody could tell it again',
  async (_, count, text) => {
    const { flow, told, wake } = sleepingPage();
    for (let at = 0; at < count; at += 1) flow.add(event('message.part.delta', { part: { text } }));
    const sent = told.length;
    // Short events cost 16,001 each, so the 1,000th crosses the limit of 16,000,000; long ones
    // cost 1,016,000, and the 16th does. The event that crosses it is still sent.
    expect(sent).toBeLessThan(count / 5);

    flow.add(event('session.status', { status: 'busy' }));
    flow.add(event('permission.asked', { id: 'p1' }));
    flow.add(event('permission.asked', { id: 'p2' }));
    flow.add(event('permission.replied', { requestID: 'p1' }));
    flow.add(event('session.idle'));
    flow.add(event('session.status', { status: 'retry' }));
    expect(told).toHaveLength(sent);

    wake();
    // `busy` is gone because the later `retry` has the same type and session, and it moves to the
    // end. The request and the reply for `p1` differ in type, so both stay.
    const waited = ['permission.asked p1', 'permission.asked p2', 'permission.replied p1', 'session.idle'];
    await vi.waitFor(() => expect(told.slice(sent)).toEqual(['missed', ...waited, 'session.status retry']));
    wake();
    flow.add(event('message.part.delta'));
    expect(told.at(-1)).toBe('message.part.delta');
  },
);

test('words go on while the page still takes a large picture', () => {
  const { flow, told } = sleepingPage();
  flow.add(event('message.part.delta', { delta: long.repeat(30) }));
  for (let word = 0; word < 100; word += 1) flow.add(event('message.part.delta', { delta: 'слово' }));
  // The picture is charged at most 8,000,000, and 100 words at 16,005 add 1,600,500, which stays
  // below the limit.
  expect(told).toHaveLength(101);
});

test('what an engine said of its sessions does not outlive it', async () => {
  const { flow, told, wake } = sleepingPage();
  for (let at = 0; at < 100; at += 1) flow.add(event('message.part.delta', { text: long }));
  flow.add(event('session.status', { status: 'busy' }));
  flow.add(event('orvanta.task.consent-waiting'));
  // Clears only what waits: the status goes, while the application's own `orvanta.` event stays
  // and is sent after the notice.
  flow.forget();
  wake();
  await vi.waitFor(() => expect(told.slice(-2)).toEqual(['missed', 'orvanta.task.consent-waiting']));
});
