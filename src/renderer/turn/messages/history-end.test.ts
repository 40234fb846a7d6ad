/*
 * Checks that a thread opened from the end of a history and then filled up backwards becomes the
 * thread that the full history gives. A fake bridge serves a fixed history in slices, openThread
 * reads enough of its end to build a thread, and whole() fetches the rest through the same bridge.
 * Each test has to call serveInPieces before openThread, since that sets what the bridge answers.
 */
import { expect, test } from 'vitest';
import type { EngineMessage, HistoryPieceRequest, SessionRef } from '../../../shared/engine-session.ts';
import { MESSAGE_ID_MARK, NOTE_KIND_MARK } from '../../../shared/message-marks.ts';
import { refusal, success } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { createThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { earlierMessages, readHistoryEnd } from './history-end.ts';
import { historyToThreadMessages } from './history-to-messages.ts';

const SESSION = { sessionID: 'a', directory: '/chats/a' };

/**
 * The info given comes last in the spread and can replace the times: 'broken off' passes a time
 * without completed and so is an answer that never ended.
 */
const entry = (id: string, info: object, parts: EngineMessage['parts'] = [{ type: 'text', text: id }]) => ({
  info: { id, time: { created: 1, completed: 2 }, ...info },
  parts,
});
const asked = (id: string, text = id) => entry(id, { role: 'user' }, [{ type: 'text', text }]);
/**
 * The mark holds the text, so 'q5 again' carries the same mark as 'q5', while 'q4 again' shares
 * nothing but its words with 'q4'.
 */
const typed = (id: string, text: string) =>
  entry(id, { role: 'user' }, [{ type: 'text', text, metadata: { [MESSAGE_ID_MARK]: text } }]);
const answered = (id: string) => entry(id, { role: 'assistant' });
/** Of a scheduled task that has begun. */
const noted = (id: string) =>
  entry(id, { role: 'user' }, [{ type: 'text', text: id, synthetic: true, metadata: { [NOTE_KIND_MARK]: 'task' } }]);

/** Twice the conversation grew too long, was summed up, and the question before was asked once more. */
const HISTORY: readonly EngineMessage[] = [
  ...[1, 2, 3].flatMap((turn) => [asked(`q${turn}`), answered(`a${turn}`), answered(`b${turn}`)]),
  asked('q4'),
  entry('compaction', { role: 'user' }, [{ type: 'compaction', auto: true, overflow: true }]),
  entry('summary', { role: 'assistant', summary: true }),
  asked('q4 again', 'q4'),
  answered('a4'),
  typed('q5', 'q5'),
  answered('a5'),
  noted('n1'),
  answered('b5'),
  entry('compaction 2', { role: 'user' }, [{ type: 'compaction', auto: true }]),
  entry('summary 2', { role: 'assistant', summary: true }),
  typed('q5 again', 'q5'),
  answered('c5'),
  noted('n2'),
  entry('broken off', { role: 'assistant', time: { created: 1 } }),
  noted('n3'),
  answered('d5'),
  asked('q6'),
  answered('a6'),
];

/** The engine's history reaches the page in pieces of so many entries. */
function serveInPieces(length: number, history = HISTORY) {
  let fails = 0;
  const load = (wanted: SessionRef | HistoryPieceRequest) => {
    const before = 'before' in wanted ? wanted.before : null;
    // Only requests for an earlier piece can fail; the first one, which opens the thread, has no
    // before.
    if (before !== null && fails > 0) {
      fails -= 1;
      return refusal('Нет связи.');
    }
    // The entry named by before is left out of the piece, so neighbouring pieces meet without
    // overlapping.
    const end = before === null ? history.length : history.findIndex(({ info }) => info.id === before);
    const start = Math.max(0, end - length);
    // Earlier is present only when something is left in front. With 28 entries in pieces of 5, the
    // first piece starts at index 23 and has it; the piece that starts at 0 doesn't.
    return { ...success(history.slice(start, end)), ...(start > 0 && { earlier: { questions: 1 } }) };
  };
  main.reset({ answers: { chatLoadMessages: load } });
  return {
    failOnce() {
      fails = 1;
    },
  };
}

async function openThread() {
  // One entry is enough, but a piece may hold no complete beginning of a turn, and then reading
  // goes on to the piece before.
  const end = await readHistoryEnd(SESSION, (entries) => entries.length > 0);
  if (!end.ok) throw new Error(end.reason);
  const { entries, earlier } = end.value;
  // The adapter yields nothing, so what the thread shows comes from the history and from what a
  // test appends.
  const { thread } = createThreadRuntime({
    adapter: { run: async function* () {} },
    initialMessages: historyToThreadMessages(entries),
    earlier: earlier && earlierMessages(earlier),
  });
  // Ids and times are left out, so threads are compared by role, content and status alone.
  const shown = () => thread.state.messages.map(({ role, content, status }) => ({ role, content, status }));
  return { thread, shown };
}

const WHOLE = historyToThreadMessages(HISTORY).map(({ role, content, status }) => ({ role, content, status }));

test('wherever a history is cut, the thread that grows from its end is the same in the end', async () => {
  // Each length puts the cuts elsewhere, among others between a compaction, its summary and the
  // repeated question.
  for (let length = 1; length <= HISTORY.length; length += 1) {
    serveInPieces(length);
    const { thread, shown } = await openThread();
    const first = shown();
    // What is shown first must already be the tail of the whole, not something that later pieces
    // correct. An empty start would fail as well, because slice(-0) gives all of WHOLE.
    expect(WHOLE.slice(-first.length), `pieces of ${length}`).toEqual(first);
    expect(await thread.whole()).toBe(true);
    expect(shown(), `pieces of ${length}`).toEqual(WHOLE);
  }
});

test('the end of a chat in which only a task has spoken for long is read at once', async () => {
  const runs = Array.from({ length: 50 }, (_, run) => [noted(`n${run}`), answered(`a${run}`)]).flat();
  serveInPieces(6, [asked('q'), answered('a'), ...runs]);
  const { shown } = await openThread();
  // The last six entries are n47 to a49. Nothing in the piece stands before n47, so the thread
  // starts at n48 and shows two notes with their answers after a single request.
  expect([shown().length, main.received('chatLoadMessages').length]).toEqual([4, 1]);
});

test('until a thread is whole nothing earlier is replaced, and what couldn’t be read is read later', async () => {
  const { failOnce } = serveInPieces(5);
  const { thread, shown } = await openThread();
  const last = thread.state.messages.at(-1)!;
  thread.reload(last.id);
  thread.edit(thread.state.messages[0]!.id, 'anders');
  // Neither the reload nor the edit has started a run while earlier messages are missing.
  expect(thread.state.running).toBe(false);

  failOnce();
  expect(await thread.whole()).toBe(false);
  expect(thread.state.missing).toMatchObject({ failed: true });
  // The conversation goes on meanwhile.
  thread.append({ text: 'q7' });
  // Two callers at once both wait for the same completion, and the earlier failure doesn't keep
  // them from succeeding.
  expect(await Promise.all([thread.whole(), thread.whole()])).toEqual([true, true]);
  expect(thread.state.missing).toBeNull();
  expect(shown().slice(0, WHOLE.length)).toEqual(WHOLE);
  expect(shown()[WHOLE.length]).toMatchObject({ role: 'user', content: [{ text: 'q7' }] });
  // Compared by identity: putting earlier messages in front mustn't rebuild those already shown.
  expect(thread.state.messages.find(({ id }) => id === last.id)).toBe(last);
});
