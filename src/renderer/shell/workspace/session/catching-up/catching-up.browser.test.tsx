/*
 * Runs the hooks that bring an open chat up to date with its engine, against a fake bridge. A test
 * sets what the engine has to tell through `main`, sends an event or resumes the stream, and waits
 * for the page to follow. `openChat` gives the thread the first turn whatever history the engine
 * gets, and the difference between the two is what a hook has to catch up on. It also resets the
 * bridge that the tests share, so it is called before a hook is rendered.
 */
import { StrictMode, useEffect, useLayoutEffect, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { CompactionState, EngineMessage } from '../../../../../shared/engine-session.ts';
import { turnActivity } from '../../../../engine/turn-activity.ts';
import { LiveProvider, useLiveStore, useLiveView } from '../../../../live/live-provider.tsx';
import { createAskedRequests, usePendingDecision } from '../../../../permissions/asked-requests.ts';
import { NO_CONNECTORS } from '../../../../permissions/connector-verdict.ts';
import { createRequestFeed } from '../../../../permissions/request-feed.ts';
import { main } from '../../../../testing/fake-bridge.ts';
import { createThreadRuntime } from '../../../../thread-runtime/thread-runtime.ts';
import { historyToThreadMessages } from '../../../../turn/messages/history-to-messages.ts';
import type { ActiveChat } from '../../active-chat.ts';
import { useCompaction, useRefreshAfterCompaction } from './use-compaction.ts';
import { useResumedTurn } from './use-resumed-turn.ts';
import { useStaleThreadCatchUp } from './use-stale-thread-catch-up.ts';

const SESSION = { sessionID: 'session-1', directory: '/chats/session-1' };
const BUSY = { status: { type: 'busy' } };

const CHAT: ActiveChat = {
  id: SESSION.sessionID,
  directory: SESSION.directory,
  workingDirectory: null,
  resolvedWorkingDirectory: null,
  projectID: null,
  initial: [],
  legacy: false,
  readOnly: false,
};

/**
 * The text of an entry is its own id, which lets a list of ids serve as the expected texts. With
 * `metadata` the part is also marked as synthetic.
 */
const entry = (id: string, role: 'user' | 'assistant', metadata?: object): EngineMessage => ({
  info: { id, role, time: { created: 1000, completed: 2000 } },
  parts: [{ id: `${id}-text`, messageID: id, type: 'text', text: id, ...(metadata && { metadata, synthetic: true }) }],
});
const TURN = [entry('question', 'user'), entry('answer', 'assistant')];
const NEXT_TURN = [...TURN, entry('question 2', 'user'), entry('answer 2', 'assistant')];

/** A chat that shows the first turn, in a page whose engine has the given history. */
function openChat(history: EngineMessage[] = TURN) {
  // An object rather than a plain value, because the fake bridge reads `state` at each call and a
  // test changes it after the reset.
  const compaction = { state: 'idle' as CompactionState };
  main.reset({
    history,
    sessionStatus: { ok: true, value: 'idle' },
    answers: { chatCompaction: () => compaction.state },
  });
  const runtime = createThreadRuntime({
    adapter: {
      // A new message gets an empty, complete answer; a run for another reason, such as a reload,
      // fails as undelivered.
      async *run({ reason }) {
        if (reason === 'new') yield { content: [], status: { type: 'complete', reason: 'stop' } };
        else
          yield { content: [], status: { type: 'incomplete', reason: 'error', error: 'Нет связи' }, undelivered: true };
      },
    },
    initialMessages: historyToThreadMessages(TURN),
  });
  const { thread } = runtime;
  const texts = () =>
    thread.state.messages.flatMap(({ content }) => content.map((part) => (part.type === 'text' ? part.text : '')));
  return { runtime, texts, compaction, ids: () => thread.state.messages.map(({ id }) => id) };
}

const turnOf = (history: readonly EngineMessage[]) => history.map(({ info }) => info.id);

test('a turn of somebody else, or of a view that is gone, opens the chat anew', async () => {
  const { runtime, compaction } = openChat();
  const reopen = vi.fn(async () => {});
  const { unmount } = await renderHook(() => useStaleThreadCatchUp(runtime, CHAT, reopen));
  main.sessionStatus = { ok: true, value: 'busy' };

  // A summary also makes the session busy, but it is no turn of somebody else, so this first event
  // must not open the chat anew.
  compaction.state = 'running';
  main.event('session.status', BUSY);
  // Waits until the hook has asked about the summary; set to idle any sooner, the state would no
  // longer be `running` for the first event.
  await expect.poll(() => main.received('chatCompaction').length).toBe(1);
  compaction.state = 'idle';
  main.event('session.status', BUSY);
  await expect.poll(() => reopen.mock.calls.length).toBe(1);
  // Now the page itself counts a turn for this session, though this thread isn't running one: that
  // is the view that is gone.
  turnActivity().begin(SESSION.sessionID);
  main.event('session.status', BUSY);
  await expect.poll(() => reopen.mock.calls.length).toBe(2);
  turnActivity().end(SESSION.sessionID);

  await unmount();
  main.event('session.status', BUSY);
  main.resumeEngineStream();
  // Two is the total for the whole test, so the event and the resumed stream after unmounting must
  // add nothing to it.
  expect(main.received('chatSessionStatus')).toHaveLength(2);
});

test('whatever happened meanwhile is shown in place, and what the person sees stays', async () => {
  const { runtime, texts, ids } = openChat();
  await renderHook(() => useStaleThreadCatchUp(runtime, CHAT, async () => {}));
  const shown = ids();

  main.history = NEXT_TURN;
  main.event('session.status', BUSY);
  await expect.poll(texts).toEqual(turnOf(NEXT_TURN));
  // The thread is filled anew from the history, yet the two messages that were on the screen keep
  // their ids.
  expect(ids().slice(0, 2)).toEqual(shown);

  const note = entry('note', 'user', { orvantaNote: 'task-missed' });
  main.history = [...NEXT_TURN, note];
  main.sessionStatus = { ok: true, value: 'busy' };
  main.event('message.part.updated', { part: note.parts[0] });
  // The first request came from the status event above. Waiting for the second makes sure that the
  // hook has looked at the note before the next line checks that nothing changed.
  await expect.poll(() => main.received('chatSessionStatus').length).toBe(2);
  expect(texts()).toEqual(turnOf(NEXT_TURN));
  main.sessionStatus = { ok: true, value: 'idle' };
  main.event('session.idle');
  await expect.poll(texts).toEqual(turnOf(main.history));

  // The first turn's entries come again under the same ids. The history now has 4 + 1 + 2 = 7
  // entries, and the page needs seven different ids for them.
  main.history = [...main.history, ...TURN];
  main.resumeEngineStream();
  await expect.poll(texts).toEqual(turnOf(main.history));
  expect(new Set(ids()).size).toBe(main.history.length);
});

test('a task’s answer that was still being written when the person’s message overtook it is completed', async () => {
  const whole = [entry('question', 'user'), entry('whole answer', 'assistant')];
  const { runtime, texts } = openChat(whole);
  // The page shows `answer` where the engine has `whole answer`, both to the same question, so no
  // new question gives the change away.
  const chat = { ...CHAT, unfinished: { session: SESSION, entries: [], overtakes: true } } as const;
  await renderHook(() => useStaleThreadCatchUp(runtime, chat, async () => {}));
  main.event('session.idle');
  await expect.poll(texts).toEqual(turnOf(whole));
});

test('why an earlier question couldn’t be asked anew stays there to be read', async () => {
  const { runtime, ids } = openChat(NEXT_TURN);
  const { thread } = runtime;
  await renderHook(() => useStaleThreadCatchUp(runtime, CHAT, async () => {}));
  thread.append({ text: 'question 2' });
  await expect.poll(() => thread.state.running).toBe(false);
  // Asks for the first answer anew. That run isn't a `new` one, so the adapter ends it with the
  // error that has to stay.
  thread.reload(ids()[1]!);
  await expect.poll(() => thread.state.running).toBe(false);
  main.resumeEngineStream();
  await expect.poll(() => main.received('chatLoadMessages').length).toBe(1);
  // The request has been received, but its reply may not have been used yet. One more frame leaves
  // time for a wrong reset to show.
  await new Promise(requestAnimationFrame);
  expect(thread.state.messages.at(-1)?.status).toMatchObject({ error: 'Нет связи' });
});

test('a summary that the person has asked for is shown once it is written', async () => {
  const { runtime, texts, ids, compaction } = openChat(NEXT_TURN);
  const { result } = await renderHook(() => {
    useRefreshAfterCompaction(runtime, CHAT);
    return useCompaction(CHAT.id);
  });
  const shown = ids();
  const become = async (state: CompactionState) => {
    compaction.state = state;
    main.push('chatContextBreakdownChanged', SESSION.sessionID);
    // Each state has to be rendered before the next one is set, because the hook compares a state
    // with the one before and would miss a step that was skipped.
    await expect.poll(() => result.current).toBe(state);
  };
  await become('running');
  await become('failed');
  await become('running');
  // Neither a failure nor a new start reads the history; only the step from `running` to `idle`
  // does.
  expect(main.received('chatLoadMessages')).toEqual([]);
  await become('idle');
  await expect.poll(texts).toEqual(turnOf(NEXT_TURN));
  expect(ids().slice(0, 2)).toEqual(shown);
});

test('an answer that was under way goes on below the last message, once and from the first frame on', async () => {
  // Rebuilt without `completed`, which makes the entry an answer that is still being written.
  const { info, parts } = entry('half an answer', 'assistant');
  const unfinished = { info: { ...info, time: { created: 1000 } }, parts };
  const { runtime, texts } = openChat([...TURN, entry('question 2', 'user'), unfinished]);
  main.sessionStatus = { ok: true, value: 'busy' };
  const turn = { session: SESSION, entries: [unfinished] };
  const seenFirst = vi.fn();
  await renderHook(
    () => {
      useResumedTurn(runtime, turn);
      // Notes what the thread holds at the next frame. Strict mode runs effects twice, so the
      // first call is the one that is checked below.
      useLayoutEffect(() => void requestAnimationFrame(() => seenFirst(texts())), []);
    },
    { wrapper: StrictMode },
  );
  // `question 2` is in the engine's history but was never given to the thread, which is why it
  // isn't expected here.
  await expect.poll(texts).toEqual(['question', 'answer', 'half an answer']);
  // The texts may be there before the frame is.
  await expect.poll(() => seenFirst.mock.calls[0]).toEqual([texts()]);
  expect(runtime.thread.state.running).toBe(true);
  // Nothing in this test ends the answer, so the thread is still running and has to be disposed of
  // by hand.
  runtime.thread.dispose();
});

function useFollowedDecision() {
  const live = useLiveStore();
  // Made once in the state's initialiser, so that `follow` stays the same function and the effect
  // doesn't subscribe anew at each render.
  const [{ asked, follow }] = useState(() => {
    const asked = createAskedRequests(live);
    const { follow } = createRequestFeed({
      ...{ asked, kinship: live.state.kinship },
      chatOf: () => null,
      learnChats: async () => {},
      learnConnectors: async () => NO_CONNECTORS,
    });
    return { asked, follow };
  });
  useEffect(follow, [follow]);
  return usePendingDecision(asked, SESSION.sessionID);
}

test('the page knows what a chat waits for, and that a turn ended while no event could tell', async () => {
  openChat();
  const { result } = await renderHook(
    () => ({ view: useLiveView(SESSION.sessionID), decision: useFollowedDecision() }),
    { wrapper: LiveProvider },
  );
  main.event('session.status', BUSY);
  // The question below is asked in this session, not in the chat's own. `parentID` is what ties it
  // to the chat that has to wait.
  main.event('session.created', { info: { id: 'subtask', parentID: SESSION.sessionID } });
  const questions = [{ question: 'Какой?', header: 'Выбор', custom: true }];
  main.event('question.asked', { id: 'que_1', sessionID: 'subtask', questions, tool: { callID: 'call_1' } });
  await expect.poll(() => result.current.decision?.callID).toBe('call_1');
  expect(result.current.view.status).toBe('awaiting-question');
  main.event('question.replied', { requestID: 'que_1' });
  await expect.poll(() => result.current.view.status).toBe('running');
  // No event has ended the turn. The engine's status has been idle since `openChat`, and the page
  // has to find that out once the stream is back.
  main.resumeEngineStream();
  await expect.poll(() => result.current.view.status).toBe('idle');
  expect(result.current.decision).toBeNull();
});
