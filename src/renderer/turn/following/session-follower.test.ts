/*
 * Drives followTurn through a real session event queue whose subscription is faked, and compares
 * the steps it yields with what the person should see. Two helpers feed it. One publishes a whole
 * list of events and closes the queue before reading begins, the other keeps the queue open so
 * that a test can interleave events, silences and a stop with single steps. The engine's side is
 * played by the callbacks in the options, which by default know nothing, so each test replaces
 * only those it is about.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { type EngineEventListener, STREAM_RESUMED_EVENT } from '../../engine/engine-event-hub.ts';
import { sessionEventQueue } from './session-event-queue.ts';
import { type FollowOptions, followTurn } from './session-follower.ts';

const event = (type: string, properties: RelayedEvent['properties'] = {}): RelayedEvent => ({
  type,
  sessionID: 'ours',
  directory: null,
  properties,
});
const message = (id: string) => event('message.updated', { info: { id, role: 'assistant', time: { created: 1 } } });
/**
 * The text is the whole of the part so far, not an addition. The part id is derived from the
 * message id, so the deltas in later tests reach the same part as `a-text`.
 */
const text = (messageID: string, written: string) =>
  event('message.part.updated', { part: { id: `${messageID}-text`, messageID, type: 'text', text: written } });
const overloaded = event('session.error', { error: { name: 'APIError', data: { message: 'overloaded' } } });
const aborted = event('session.error', { error: { name: 'MessageAbortedError' } });
const idle = event('session.idle');

/** The steps of a turn whose events arrive within one frame, after which the person stops it. */
async function stepsOf(events: RelayedEvent[]): Promise<string[]> {
  const closing = new AbortController();
  // Hands over the events as soon as the queue subscribes, so they are all waiting before the
  // first one is read.
  const publishAll = (listener: EngineEventListener) => {
    events.forEach(listener);
    return () => {};
  };
  const queue = sessionEventQueue(publishAll, 'ours', closing.signal);
  // Closing the queue doesn't discard what it has collected: the events are still followed first,
  // and only then does the close count as a stop.
  closing.abort();
  const steps: string[] = [];
  for await (const { status, content } of followTurn(queue, async () => {}, quiet)) {
    // A step becomes one string, such as `running Раз Два`: the status, then the text of each
    // part, or the tool's name for a tool call.
    steps.push([status, ...content.map((part) => (part.type === 'tool-call' ? part.toolName : part.text))].join(' '));
  }
  return steps;
}

/**
 * A null from `settle` means that the turn goes on, and a null from `catchUp` that nothing could
 * be learnt. The second of silence is long enough for tests that don't set their own to finish
 * without asking.
 */
const quiet: FollowOptions = {
  silenceMs: 1_000,
  settle: async () => null,
  stop: async () => {},
  catchUp: async () => null,
};

// Each row adds its events to an answer that already reads `Раз`. In the first row `cancelled`
// comes from the closed queue, since no event ends that turn. Where an idle follows the error,
// nothing comes after the error step.
test.each([
  [
    'an error that the engine gets past',
    [overloaded, message('b'), text('b', 'Два')],
    ['error Раз', 'running Раз Два', 'cancelled Раз Два'],
  ],
  ['an error that ends the turn', [overloaded, idle], ['error Раз']],
  ['an error in another session', [{ ...overloaded, sessionID: 'theirs' }, idle], ['complete Раз']],
  ['a stop from elsewhere', [aborted, idle], ['cancelled Раз']],
  ['a late snapshot that is shorter than the text', [text('a', 'Ра'), idle], ['complete Раз']],
])('%s', async (_, events, steps) => {
  expect(await stepsOf([message('a'), text('a', 'Раз'), ...events])).toEqual(steps);
});

test('an error is the last word although its frame has brought more of the answer before it', async () => {
  const { next, tell } = follow();
  tell(message('a'), text('a', 'Раз'), overloaded);
  expect(await next()).toMatchObject({ status: 'error', content: [{ text: 'Раз' }] });
  const end = next();
  // Gives a surplus running step time to appear: it would settle `end` with a value before the
  // idle is told.
  await new Promise((resolve) => setTimeout(resolve));
  tell(idle);
  expect(await end).toBeUndefined();
});

test('a stop ends the turn at once, even while the engine is asked and says nothing', async () => {
  // Never settles, so only the closing of the queue can free the follower from waiting for this
  // answer.
  const asked = vi.fn(() => new Promise<never>(() => {}));
  const { next, stop } = follow({ silenceMs: 5, settle: asked });
  const end = next();
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  stop();
  expect(await end).toMatchObject({ status: 'cancelled' });
});

test('a silent turn that the engine has ended already ends with what the history has', async () => {
  const queue = sessionEventQueue(() => () => {}, 'ours', new AbortController().signal);
  const ended = { status: 'complete', content: [], timing: { startedAt: 1, finishedAt: 2 } } as const;
  // The first silence finds the turn still going on, which must not end it; the second, 5 ms
  // later, gets the ended turn.
  const answers = [null, ended];
  const settle = async () => answers.shift() ?? null;
  const turn = followTurn(queue, async () => {}, { ...quiet, silenceMs: 5, settle });
  expect((await turn.next()).value).toMatchObject({ status: 'complete' });
  expect((await turn.next()).done).toBe(true);
});

/** A turn whose events are given one by one, each of which is taken before the next. */
function follow(options: Partial<FollowOptions> = {}, waitFrame = async () => {}) {
  const closing = new AbortController();
  // Replaced by the queue's own listener on subscribing. The method `tell` below reads this
  // variable on each call, so it reaches that listener and doesn't call itself.
  let tell: EngineEventListener = () => {};
  const subscribe = (listener: EngineEventListener) => {
    tell = listener;
    return () => {};
  };
  const queue = sessionEventQueue(subscribe, 'ours', closing.signal);
  const turn = followTurn(queue, waitFrame, { ...quiet, ...options });
  return {
    // Gives undefined once the turn is over, because the generator returns no value.
    next: async () => (await turn.next()).value,
    stop: () => closing.abort(),
    tell(...events: RelayedEvent[]) {
      for (const each of events) tell(each);
    },
  };
}

test('a word that comes after a pause is shown at once, and what follows it within the frame together', async () => {
  let beginFrame = () => {};
  // The frame stays open until the test begins it. The first step must come without it, as a batch
  // is handed on before the frame is awaited.
  const frame = new Promise<void>((resolve) => {
    beginFrame = resolve;
  });
  const { next, tell } = follow({}, () => frame);
  tell(message('a'), text('a', 'Раз'));
  expect(await next()).toMatchObject({ content: [{ text: 'Раз' }] });
  const second = next();
  tell(text('a', 'Раз два'));
  // Puts the two texts in separate ticks, so they share a step because of the frame and not
  // because they were told together.
  await new Promise((resolve) => setTimeout(resolve));
  tell(text('a', 'Раз два три'));
  beginFrame();
  expect(await second).toMatchObject({ content: [{ text: 'Раз два три' }] });
});

test('words that arrive while the history is read stand in the answer once', async () => {
  const delta = (more: string) => event('message.part.delta', { messageID: 'a', partID: 'a-text', delta: more });
  const { next, tell } = follow({
    async catchUp() {
      // The history has the first two already.
      tell(delta(' день'), delta(', Анна'), delta(' Ивановна'));
      return { recorded: [message('a'), text('a', 'Добрый день, Анна')] };
    },
  });
  tell(message('a'), text('a', 'Добр'));
  expect(await next()).toMatchObject({ content: [{ text: 'Добр' }] });
  tell(STREAM_RESUMED_EVENT);
  expect(await next()).toMatchObject({ content: [{ text: 'Добрый день, Анна' }] });
  expect(await next()).toMatchObject({ content: [{ text: 'Добрый день, Анна Ивановна' }] });
});

test('a turn whose end comes right after a gap ends with what the history has', async () => {
  const ended = { status: 'complete', content: [{ type: 'text', text: 'Раз Два Три' }] } as const;
  const catchUp = async () => ({ ended: { ...ended, timing: { startedAt: 1, finishedAt: 2 } } });
  const { next, tell } = follow({ catchUp });
  // The resumed event is taken as a batch of its own. Were the idle handled together with it, the
  // turn would complete with `Раз` before the history was asked.
  tell(message('a'), text('a', 'Раз'), STREAM_RESUMED_EVENT, idle);
  expect(await next()).toMatchObject({ status: 'running', content: [{ text: 'Раз' }] });
  expect(await next()).toMatchObject(ended);
  expect(await next()).toBeUndefined();
});

test('a word that the history had elsewhere isn’t added again after the whole text has brought it', async () => {
  const delta = (more: string) => event('message.part.delta', { messageID: 'a', partID: 'a-text', delta: more });
  const { next, tell } = follow({ seed: [message('a'), text('a', 'раз два раз')] });
  await next();
  // The recorded `раз два раз` already contains ` два`, so that delta adds nothing at first. The
  // whole text then brings the second `два`, and matching must stop there: otherwise ` два три`
  // would count as new and `два` would stand twice.
  tell(delta(' два'), text('a', 'раз два раз два'), delta(' три'));
  expect(await next()).toMatchObject({ content: [{ text: 'раз два раз два три' }] });
});

test('a turn is given up after two minutes without the model’s server, counted anew when an answer comes', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const stop = vi.fn(async () => {});
  const { next, tell } = follow({ stop });
  const retry = event('session.status', { status: { type: 'retry', message: 'Cannot connect to API: refused' } });
  tell(message('a'), retry);
  await next();
  // One second short of the limit. The text that follows has to reset the count, or the second
  // retry would be given up after a single second.
  await vi.advanceTimersByTimeAsync(119_000);
  tell(text('a', 'Раз'));
  await next();

  tell(retry);
  const end = next();
  // Passes as a row of one-second silences, after each of which `settle` answers null and the turn
  // goes on.
  await vi.advanceTimersByTimeAsync(119_000);
  expect(stop).not.toHaveBeenCalled();
  // Completes 120 seconds since the second retry. The engine is told to stop before the error step
  // is yielded, and the text received so far stays in it.
  await vi.advanceTimersByTimeAsync(1_000);
  expect(await end).toMatchObject({
    status: 'error',
    error: 'нет связи с сервером Orvanta',
    content: [{ text: 'Раз' }],
  });
  expect(stop).toHaveBeenCalledOnce();
});
