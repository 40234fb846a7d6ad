/*
 * Tests compaction in two ways. The first three tests run a real conversation with the practice
 * engine, whose model is a test server that plays back scripted answers; `openChat` connects
 * engine, compaction and guard and returns helpers to speak and to read the history. The last test
 * leaves the engine out and feeds `compact` made-up histories, to check how it waits for a summary
 * that outlasts its request.
 */
import { expect, test, vi } from 'vitest';
import { calls, type ModelAnswer, says, serveTestModel } from '../../../../stand-ins/engine/turns/serve-test-model.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import type { EngineMessage } from '../../../shared/engine-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { startTestBox } from '../../server/test-box.ts';
import { createTestLog } from '../../server/test-log.ts';
import { leapingClock } from '../../time/test-clock.ts';
import { createMessageLoader, sessionPath } from '../engine-requests.ts';
import { openEngineChats } from '../test-engine-chats.ts';
import { createTestTurns } from '../turns/test-turns.ts';
import { createCompaction } from './chat-compaction.ts';
import { createCompactionGuard } from './compaction-guard.ts';

/**
 * Up to ten seconds for a condition to come true, looked at every 5 ms.
 */
const PATIENCE = { timeout: 10_000, interval: 5 };
/**
 * Reported as an answer's token count, so that the engine finds the conversation too long after
 * each one.
 */
const LARGER_THAN_ANY_WINDOW = 10_000_000;
const SUMMARY = says('Итог');

/** A guarded chat with the practice engine, whose model gives these answers, or these summaries when it is asked for one. */
async function openChat({ answers = [], summaries = [] }: Record<string, readonly ModelAnswer[]>) {
  // Copies, because `shift` below empties the lists as the model answers.
  const left = { answers: [...answers], summaries: [...summaries] };
  const model = await serveTestModel(({ messages }) => {
    // The engine's request for a summary is told from an ordinary one by how its last message
    // begins. If that prompt's wording changes, summaries would be served from `answers`.
    const isSummary = messages.at(-1).content.startsWith('Write the record');
    // A list that has run out answers with status 400. A test can therefore make a summary fail
    // simply by giving none.
    return left[isSummary ? 'summaries' : 'answers'].shift() ?? { status: 400, body: {} };
  });
  const settings = { outsideModel: { url: model.baseURL, key: 'key', name: 'scripted' } };
  const { engine, requests, turns, logger, begin } = await openEngineChats({
    server: await startTestBox({ settings }),
  });
  await engine.ensureRunning();
  const loadMessages = createMessageLoader(requests);
  const changes: string[] = [];
  const compaction = createCompaction({
    requests,
    turns,
    loadMessages,
    // Records the state that the compaction reports at that moment, not the session id, so
    // `changes` reads like 'running', 'idle'.
    onChanged: (sessionID) => changes.push(compaction.compaction(sessionID)),
    logger,
  });
  const guard = createCompactionGuard({ abort: turns.abort, settle: compaction.settleCompactionTask, logger });
  // The guard learns of summaries only through these events, so it is connected before the chat
  // begins.
  engine.onEvent(guard.handle);
  const events: string[] = [];
  engine.onEvent(({ type }) => events.push(type));

  const { sessionID, directory } = await begin({});
  const chat = { sessionID, directory, modelID: 'practice' };
  return {
    chat,
    compaction,
    changes,
    requests: model.requests,
    // A failed load counts as an empty history, which lets a surrounding `waitFor` try again.
    async history() {
      const messages = await loadMessages(chat);
      return messages.ok ? messages.value : [];
    },
    // Meant for one call per chat: `events` is never emptied, so the first 'session.idle' would
    // also satisfy a later wait.
    async say(text: string) {
      // The guard is told before the prompt goes out, as events of the turn may arrive before the
      // request returns.
      guard.turnStarted(sessionID);
      const model = { providerID: 'orvanta', modelID: 'practice' };
      const body = { model, parts: [{ type: 'text', text }] };
      const path = `${sessionPath(sessionID)}/prompt_async`;
      await requests.ask('the prompt', { method: 'POST', path, query: { directory }, body });
      // The request only hands the prompt over; the turn itself is finished when the engine
      // reports the chat idle.
      await vi.waitFor(() => expect(events).toContain('session.idle'), PATIENCE);
    },
  };
}

/**
 * Picks out the requests for a summary and the mark that the limit leaves, in the order of the
 * history.
 */
const summaryParts = (history: readonly EngineMessage[]) =>
  history.flatMap(({ parts }) =>
    parts.filter(({ type, metadata }) => type === 'compaction' || asJsonObject(metadata).orvanta_compaction_limit),
  );

test('a turn that is summed up three times without getting on is stopped, and its history says so', async () => {
  // Calls a tool that doesn't exist and reports a huge token count, so the turn neither gets
  // anywhere nor fits.
  const stuck = calls([['no_such_tool', {}]], { tokens: LARGER_THAN_ANY_WINDOW });
  const { say, history } = await openChat({
    answers: [stuck, stuck, stuck],
    summaries: [SUMMARY, SUMMARY, says('И ещё', { end: 'silence' })],
  });
  await say('Сравни всё');
  // Waits once more after `say`, since the mark may be written only after the chat went idle.
  await vi.waitFor(async () => {
    // `more` has to be empty: after two compaction parts comes the mark, and nothing of the kind
    // follows it.
    const [first, second, third, ...more] = summaryParts(await history());
    expect([first?.type, second?.type, more]).toEqual(['compaction', 'compaction', []]);
    // The mark is an empty text that is flagged as ignored, so it shows in the history without
    // adding words to the conversation.
    expect(third).toMatchObject({ type: 'text', text: '', synthetic: true, ignored: true });
  }, PATIENCE);
});

test('a chat is summed up once, however often that is asked for, and only then counts as summed up', async () => {
  const { chat, say, compaction, changes, requests } = await openChat({ answers: [says('Да')], summaries: [SUMMARY] });
  await say('Привет');
  // Both calls are made before either is awaited, so the second meets the first still running.
  const asked = [compaction.compact(chat), compaction.compact(chat)];
  expect(await Promise.all(asked)).toEqual([success(null), refusal('A compaction of this chat is already running')]);
  // Two model requests are one answer and one summary. The refused call adds neither a request nor
  // a change of state.
  expect([requests.length, changes]).toEqual([2, ['running', 'idle']]);
});

test('a summary that fails leaves the conversation as it was, and the chat says so until it goes on', async () => {
  // No summaries are given, so the model answers the request for one with 400, which reaches the
  // caller as the engine's 502.
  const { chat, say, compaction, changes, history } = await openChat({ answers: [says('Да')] });
  await say('Привет');
  const before = await history();
  expect(await compaction.compact(chat)).toEqual(refusal('Engine refused the compaction (502)'));
  expect(await history()).toEqual(before);
  compaction.clearCompactionFailure(chat.sessionID);
  // The second call finds no failure to clear and must stay silent: `changes` ends with a single
  // 'idle'.
  compaction.clearCompactionFailure(chat.sessionID);
  expect(changes).toEqual(['running', 'failed', 'idle']);
});

const REQUEST: EngineMessage = { info: { id: 'request', role: 'user' }, parts: [{ type: 'compaction' }] };
/**
 * Neither `finish` nor `error` stands for a summary still being written; `info` adds the one that
 * ends it.
 */
const summary = (info: object): EngineMessage => ({ info: { role: 'assistant', summary: true, ...info }, parts: [] });
const WRITING = [REQUEST, summary({})];
const WRITTEN = [REQUEST, summary({ finish: 'stop' })];
const FAILED = [REQUEST, summary({ error: {} })];

test.each([
  ['is written at last', [[REQUEST], WRITING, WRITTEN], success(null)],
  ['fails', [WRITING, FAILED], refusal('The compaction ended without a summary')],
  ['is never written', [WRITING], refusal('The compaction did not finish in time')],
])('a summary that takes longer than its request %s', async (_, histories, outcome) => {
  // A copy, as the table's rows should not be changed by the loader below.
  const left = [...histories];
  const { compact } = createCompaction({
    requests: {
      // The request itself runs into a timeout each time, so the outcome can only come from the
      // histories.
      send: async () => ({ ...refusal('too late'), cause: 'timeout' }),
      ask: async () => success(true),
    },
    turns: createTestTurns(),
    // Hands out the histories one by one and then repeats the last. The first row gives the bare
    // request, WRITING, then WRITTEN from there on; the third gives WRITING without end, so only
    // the clock can finish it.
    loadMessages: async () => success((left.length > 1 ? left.shift() : left[0]) ?? []),
    onChanged() {},
    logger: createTestLog().logger,
    clock: leapingClock(),
  });
  expect(await compact({ sessionID: 'chat', directory: '/chat', modelID: 'practice' })).toEqual(outcome);
});
