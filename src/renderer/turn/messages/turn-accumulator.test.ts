/*
 * Feeds hand-made engine events to a fresh `TurnAccumulator` and checks what the turn then shows:
 * its parts, timing, used tokens and whether it has summed up too often. The helpers build on one
 * another: all wrap `event`, and `folded` ingests a list in the order given. That order matters,
 * because a part is held only once its message is known as an answer or a summary. Parts and
 * deltas belong to message `m` unless another id is passed.
 */
import { expect, test } from 'vitest';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { TurnAccumulator } from './turn-accumulator.ts';

const event = (type: string, properties: RelayedEvent['properties']): RelayedEvent => ({
  type,
  sessionID: 's',
  directory: null,
  properties,
});
const message = (id: string, info: object = {}) =>
  event('message.updated', { info: { id, role: 'assistant', ...info } });
/**
 * `given` is spread last, so it can replace the default type; that is how `tool` makes a tool part
 * out of this.
 */
const part = (id: string, given: object, messageID = 'm') =>
  event('message.part.updated', { part: { id, messageID, type: 'text', ...given } });
/**
 * The message id has to be that of the held part, or the accumulator drops the delta.
 */
const delta = (partID: string, more: string, messageID = 'm') =>
  event('message.part.delta', { messageID, partID, delta: more });
const tool = (id: string, status: string, more: object = {}) =>
  part(id, { type: 'tool', tool: 'read', state: { status }, ...more });
/**
 * Repeated calls update the same message, `sum`; its texts reach it only when their parts carry
 * that id too.
 */
const summary = (info: object = {}) => message('sum', { summary: true, ...info });

function folded(...events: RelayedEvent[]): TurnAccumulator {
  const turn = new TurnAccumulator();
  for (const each of events) turn.ingest(each);
  return turn;
}

/**
 * A tool call without a summary leaves the space at the end, hence 'read ' below. A written
 * summary of the conversation also comes out as a tool call, with its text in `args.summary`.
 */
const shown = (turn: TurnAccumulator) =>
  turn.content().map((each) => (each.type === 'tool-call' ? `${each.toolName} ${each.args.summary ?? ''}` : each.text));

// Snapshots and deltas compete by length: 'Р' grown by 'аз' has 3 letters, so a snapshot of 2 is
// ignored, whereas one with an end time wins even when it shrinks 7 characters to 3. A delta for a
// part not yet held is lost, and the next snapshot has to bring its words.
test.each([
  ['a text grows', [message('m'), part('a', { text: '' }), delta('a', 'Ра'), delta('a', 'з')], ['Раз']],
  [
    'a late, shorter snapshot cuts nothing',
    [message('m'), part('a', { text: 'Р' }), delta('a', 'аз'), part('a', { text: 'Ра' })],
    ['Раз'],
  ],
  [
    'a second attempt that is shorter than the first takes its place',
    [message('m'), part('a', { text: 'В марте' }), part('a', { text: 'Раз', time: { start: 1, end: 2 } })],
    ['Раз'],
  ],
  [
    'words that came too early arrive with the next snapshot',
    [message('m'), delta('a', 'Ра'), part('a', { text: 'Ра' }), delta('a', 'з')],
    ['Раз'],
  ],
  [
    'only the answer shows',
    [event('message.updated', { info: { id: 'm', role: 'user' } }), part('a', { text: 'Раз' })],
    [],
  ],
  [
    'a text keeps its place',
    [message('m'), part('a', { text: '' }), tool('b', 'running'), delta('a', 'Раз')],
    ['Раз', 'read '],
  ],
  [
    'what an attempt that was cut off leaves behind goes with it',
    [
      message('m'),
      part('a', { text: 'Раз' }),
      tool('b', 'pending'),
      event('message.part.removed', { messageID: 'm', partID: 'b' }),
    ],
    ['Раз'],
  ],
  ['a signal of the model stays hidden', [message('m'), tool('a', 'completed', { tool: 'report_signal' })], []],
  [
    'what is not as expected is passed over',
    [message('m'), event('message.part.updated', {}), part('a', { text: 5 }), delta('a', '')],
    [],
  ],
  [
    'a summary shows where it began, once it is written',
    [
      message('m'),
      summary(),
      part('a', { text: 'Было' }, 'sum'),
      part('b', { text: 'Раз' }),
      summary({ time: { completed: 5 } }),
    ],
    ['orvanta-compaction Было', 'Раз'],
  ],
  ['a summary under way does not show', [summary(), part('a', { text: 'Было' }, 'sum')], []],
  [
    'a failed summary does not show',
    [summary(), part('a', { text: 'Было' }, 'sum'), summary({ time: { completed: 5 }, error: {} })],
    [],
  ],
  [
    'thoughts are no part of a summary',
    [
      summary(),
      part('a', { type: 'reasoning', text: '' }, 'sum'),
      delta('a', 'Хм', 'sum'),
      part('b', { text: '' }, 'sum'),
      delta('b', 'Было', 'sum'),
      summary({ time: { completed: 5 } }),
    ],
    ['orvanta-compaction Было'],
  ],
])('%s', (_, events, texts) => {
  expect(shown(folded(...events))).toEqual(texts);
});

// While the tag is open everything counts as reasoning; once it closes only the rest is the
// answer, and a later `<think>` is plain text.
test('thoughts that a model writes before its answer aren’t part of it', () => {
  const turn = folded(message('m'), part('a', { text: '' }), delta('a', '<think>Хм\n\n'));
  expect(turn.content()).toMatchObject([{ type: 'reasoning' }]);
  turn.ingest(delta('a', 'да</think>\n\nРаз <think>'));
  expect(turn.content()).toEqual([{ type: 'text', text: 'Раз <think>' }]);
});

// The finished snapshot brings the same text, so the first part keeps its object. A tool part is
// made anew after any snapshot, and a delta renews its text.
test('a part is the same object until it changes', () => {
  const written = { text: 'Раз', time: { start: 1, end: 2 } };
  const turn = folded(message('m'), part('a', { text: 'Раз' }), tool('b', 'running'), part('c', { text: 'Два' }));
  const before = turn.content();
  turn.ingest(part('a', written));
  turn.ingest(tool('b', 'completed'));
  turn.ingest(delta('c', '!'));
  expect(turn.content().map((each, index) => each === before[index])).toEqual([true, false, false]);
  // The list handed out earlier must not change: growth makes a new object instead of writing into
  // the old one.
  expect(before.at(-1)).toEqual({ type: 'text', text: 'Два' });
});

// The replay lacks `b`, so that part is emptied before the recorded events are ingested; `c` grows
// to the longer text.
test('what was taken back while nobody listened goes, and what is still there goes on', () => {
  const turn = folded(message('m'), part('a', { text: 'Раз' }), tool('b', 'pending'), part('c', { text: 'Два' }));
  turn.replay([message('m'), part('a', { text: 'Раз' }), part('c', { text: 'Два, три' })]);
  expect(shown(turn)).toEqual(['Раз', 'Два, три']);
});

// The start is the smallest `created`, min(20, 10) = 10. The end is that of the message first seen
// last, here `b`, so the 30 of `a` doesn't count. Neither a total of 0 nor a message without
// tokens wipes the 7.
test('the turn lasts from its first message to its last, and keeps the size that was told', () => {
  const turn = folded(
    message('a', { time: { created: 20, completed: 30 }, tokens: { total: 7 } }),
    message('b', { time: { created: 10 }, tokens: { total: 0 } }),
    message('a', { time: {} }),
  );
  expect([turn.timing(), turn.usedTokens()]).toEqual([{ startedAt: 10, finishedAt: null }, 7]);
  turn.ingest(message('b', { time: { completed: 40 } }));
  expect(turn.timing()).toEqual({ startedAt: 10, finishedAt: 40 });
  // A summary can move the start back to 5, but its own end, 9, is not taken for the end of the
  // turn.
  turn.ingest(summary({ time: { created: 5, completed: 9 } }));
  expect(turn.timing()).toEqual({ startedAt: 5, finishedAt: 40 });
});

// Message `a` counts once though it is reported twice, so `twice` stands for two summaries and `c`
// is the third. No message is announced here: compactions and completed tools are counted before
// the accumulator decides whether to hold the part.
test('the third summary in a row is one too many, unless a tool has done something', () => {
  const compaction = (messageID: string) => part(`${messageID}-part`, { type: 'compaction' }, messageID);
  const twice = [compaction('a'), compaction('a'), compaction('b')];
  expect(folded(...twice).overCompactionLimit()).toBe(false);
  expect(folded(...twice, compaction('c')).overCompactionLimit()).toBe(true);
  expect(folded(...twice, tool('t', 'completed'), compaction('c')).overCompactionLimit()).toBe(false);
});
