/*
 * Runs whole turns of a test engine against a test model that serves prepared answers, and checks
 * what three sides see: the requests that reach the model, the messages and events that the
 * application gets, and the files on disk. Most tests prompt, wait with eventually for a state in
 * the middle of the turn, act on it, and wait for idle before they compare. Covered are
 * permissions, refusals, stops, retries, failures, repeated calls and subtasks. The last test
 * reads the model's stream directly, without an engine.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestEngine } from '../server/open-test-engine.ts';
import { type AnyJson, calls, says, serveTestModel } from './serve-test-model.ts';
import { streamFromModel } from './stream-from-model.ts';

/**
 * A tool's name with its arguments, in the form that calls takes; content is empty where a test
 * doesn't care about it.
 */
const write = (filePath: string, content = '') => ['write', { filePath, content }] as const;

test('calls of one step wait side by side, and the model goes on with what the person said to each', async () => {
  const model = await serveTestModel([calls([write('a.md', 'one'), write('b.md')]), says('Done with one.')]);
  const engine = await openTestEngine({ model, permission: { write: 'ask' } });
  await engine.prompt('Write both', { system: 'Be brief' });

  const asked = await engine.eventually(async () => {
    const { body } = await engine.ask('GET /permission');
    expect(body).toHaveLength(2);
    // Sorted by call, so that the first is the one for a.md whatever order the permissions are
    // listed in.
    return body.toSorted((one: AnyJson, other: AnyJson) => one.tool.callID.localeCompare(other.tool.callID));
  });
  // Both are running although neither has been answered: the first doesn't hold up the second.
  expect((await engine.messages()).at(-1).parts.map(({ state }: AnyJson) => state)).toMatchObject([
    { status: 'running', input: { filePath: 'a.md', content: 'one' } },
    { status: 'running' },
  ]);
  await engine.ask(`POST /session/${engine.id}/permissions/${asked[0].id}`, { response: 'once' });
  // Waited for while the other permission is still open, which shows that an allowed call runs
  // without waiting for its neighbour.
  await engine.eventually(() => expect(existsSync(join(engine.directory, 'a.md'))).toBe(true));
  // The two answers use different routes with different field names; only this one carries words
  // for the model.
  await engine.ask(`POST /permission/${asked[1].id}/reply`, { reply: 'reject', message: 'Not that one' });
  await engine.idle();

  expect(readFileSync(join(engine.directory, 'a.md'), 'utf8')).toBe('one');
  expect(existsSync(join(engine.directory, 'b.md'))).toBe(false);
  // The second request has one result for each call, in the order of the calls, and the person's
  // words stand in the result of the refused one.
  expect(model.requests[1].messages).toMatchObject([
    { role: 'system', content: expect.stringMatching(/You are a test[\s\S]*<env>[\s\S]*Be brief/) },
    { role: 'user', content: 'Write both' },
    { role: 'assistant', tool_calls: [{ id: 'call_write_0' }, { id: 'call_write_1' }] },
    { role: 'tool', tool_call_id: 'call_write_0', content: expect.stringContaining('a.md') },
    { role: 'tool', tool_call_id: 'call_write_1', content: expect.stringContaining('Not that one') },
  ]);

  const told = engine.events.filter(({ properties }) => properties.sessionID === engine.id);
  // Turns each event of this conversation into a short word, or into nothing with an empty array.
  // An answer's message counts only once it has a completion time, and a text delta stands for
  // itself.
  const steps = told.flatMap(({ type, properties: { info, part, status, delta } }) => {
    if (type === 'message.updated') return info.role === 'user' ? 'question' : info.time.completed ? 'step ends' : [];
    if (type === 'message.part.delta') return delta;
    if (type === 'session.status') return status.type;
    return part?.type === 'tool' ? `${part.callID} ${part.state.status}` : type === 'session.idle' ? type : [];
  });
  // The order is the point: both calls are announced before either runs, and the step ends after
  // the last of them has an outcome. The second step then brings its text piece by piece.
  expect(steps).toEqual([
    'question',
    'busy',
    ...['call_write_0 pending', 'call_write_1 pending', 'call_write_0 running', 'call_write_1 running'],
    ...['call_write_0 completed', 'call_write_1 error', 'step ends'],
    ...['Done ', 'with ', 'one.', 'step ends'],
    'idle',
    'session.idle',
  ]);
  const [, first, second] = await engine.messages();
  // Both steps answer the same question, so they share a parent; the second doesn't hang on the
  // first.
  expect(second.info).toMatchObject({ parentID: first.info.parentID, finish: 'stop', tokens: { total: 100 } });
});

test.each([
  { continuesAfterRefusal: true, requests: 2 },
  { continuesAfterRefusal: false, requests: 1 },
])('a refusal without a word ends the turn unless the configuration goes on: %o', async (row) => {
  const model = await serveTestModel([calls([write('a.md')]), says('So be it.')]);
  const engine = await openTestEngine({ model, permission: { write: 'ask' }, ...row });
  await engine.prompt('Write');
  const { id } = await engine.eventually(async () => {
    const { body } = await engine.ask('GET /permission');
    expect(body).toHaveLength(1);
    return body[0];
  });
  // No message goes with the refusal, unlike in the test above, where the model went on after one
  // with words.
  await engine.ask(`POST /session/${engine.id}/permissions/${id}`, { response: 'reject' });
  await engine.idle();
  // With one request the prepared "So be it." was not asked for: the turn ended with the refused
  // call.
  expect(model.requests).toHaveLength(row.requests);
});

test('each question says anew which tools it switches on or off', async () => {
  const model = await serveTestModel([says('One.'), says('Two.'), says('Three.')]);
  const engine = await openTestEngine({ model });
  await engine.prompt('1', { tools: { write: false, edit: false } });
  await engine.prompt('2', { tools: { edit: false } });
  await engine.prompt('3');
  await engine.idle();
  const offered = model.requests.map(({ tools }) => tools.map((tool: AnyJson) => tool.function.name));
  // Reduced to the two tools in question, so that other tools on offer don't matter.
  const written = offered.map((names) => ['write', 'edit'].filter((name) => names.includes(name)));
  // The second question names only edit, so write is back. The third brings no table, and that of
  // the second still holds.
  expect(written).toEqual([[], ['write'], ['write']]);
});

test('a stop ends the stream, the running tools and the waiting permissions at once', async () => {
  // The first answer sends its text and then leaves the stream open, so that nothing but the stop
  // can end it.
  const model = await serveTestModel([says('Half an', { end: 'silence' }), calls([write('a.md')])]);
  const engine = await openTestEngine({ model, permission: { write: 'ask' } });
  const stopped = { info: { error: { name: 'MessageAbortedError' }, time: { completed: expect.any(Number) } } };
  await engine.prompt('Write');
  // The stop is to come in the middle of the text. The part may not exist yet on the first looks,
  // hence the optional access.
  await engine.eventually(async () => expect((await engine.messages())[1].parts[0]?.text).toBe('Half an'));
  // Taking messages back is refused as a conflict while the turn is running.
  expect((await engine.ask(`POST /session/${engine.id}/revert`, { messageID: 'any' })).status).toBe(409);
  await engine.ask(`POST /session/${engine.id}/abort`, {});
  // The application takes messages back right after the answer to its stop.
  expect((await engine.ask('GET /session/status')).body).toEqual({});
  // Read without eventually, on purpose: the message must be closed by the time the stop is
  // answered, and it keeps the text that had come in.
  expect((await engine.messages())[1]).toMatchObject({ ...stopped, parts: [{ text: 'Half an' }] });

  await engine.prompt('Again');
  // This time the stop falls while a call waits for the person, with no text being streamed.
  await engine.eventually(async () => expect((await engine.ask('GET /permission')).body).toHaveLength(1));
  await engine.ask(`POST /session/${engine.id}/abort`, {});
  expect((await engine.ask('GET /permission')).body).toEqual([]);
  const state = { status: 'error', error: 'Tool execution aborted', metadata: { interrupted: true } };
  // Index 3 is the second answer, after a question, its answer and another question.
  expect((await engine.messages())[3]).toMatchObject({ ...stopped, parts: [{ state }] });
  // One for each of the two stops.
  expect(engine.events.filter(({ type }) => type === 'session.error')).toHaveLength(2);
});

test('a call that is stopped while a plugin looks at it does nothing', async () => {
  const model = await serveTestModel([calls([write('a.md')])]);
  // Replaced as soon as the hook runs; from then on, calling it lets the held tool call continue.
  let goOn = () => {};
  const holdCall = vi.fn(
    () =>
      new Promise<void>((done) => {
        goOn = done;
      }),
  );
  // The plugin is given as source text and can't close over a variable of the test, so it finds
  // the function as a global. This is taken back when the test ends.
  vi.stubGlobal('holdCall', holdCall);
  onTestFinished(() => void vi.unstubAllGlobals());
  const plugin = "export const Slow = { server: () => ({ 'tool.execute.before': () => holdCall() }) }";
  const engine = await openTestEngine({ model, plugin });
  await engine.prompt('Write');
  await engine.eventually(() => expect(holdCall).toHaveBeenCalled());
  await engine.ask(`POST /session/${engine.id}/abort`, {});
  // The hook is let go only after the stop, and the pause gives a write that wrongly went on the
  // time to show itself.
  goOn();
  await pause(50);
  expect(existsSync(join(engine.directory, 'a.md'))).toBe(false);
});

test('a step that fails in passing is tried again, and nobody reads a text twice', async () => {
  // A retry-after of zero keeps the test from waiting between the tries.
  const busy = { status: 429, headers: { 'retry-after': '0' }, body: {} };
  // Three tries at one step: a stream cut off in its text, a refusal for being busy, and the full
  // text, which begins with the same words as the first.
  const answers = [says('It was a dark and', { end: 'cut' }), busy, says('It was a dark and stormy night.')];
  const model = await serveTestModel(answers);
  const engine = await openTestEngine({ model });
  await engine.prompt('Tell me');
  await engine.idle();
  const tries = engine.events.filter(({ properties }) => properties.status?.type === 'retry');
  expect(tries.map(({ properties: { status } }) => [status.attempt, status.message])).toEqual([
    [1, expect.stringMatching(/^Connection reset by server/)],
    [2, expect.stringContaining('429')],
  ]);
  const [, answer] = await engine.messages();
  expect(answer).toMatchObject({ info: { finish: 'stop' }, parts: [{ text: 'It was a dark and stormy night.' }] });
  expect(answer.info.error).toBeUndefined();

  // Rebuilds what a reader has on the screen: deltas are added to their part, and an update
  // replaces the text unless it is shorter. After the cut, 17 characters stand there. Were the
  // second stream's opening words sent as deltas again, they would appear twice.
  const shown = new Map<string, string>();
  for (const { type, properties } of engine.events) {
    const { part, partID, delta } = properties;
    // A delta for a part not yet announced would be joined to "undefined" and fail the comparison,
    // so the order of the two events is tested, too.
    if (type === 'message.part.delta') shown.set(partID, shown.get(partID) + delta);
    if (type === 'message.part.updated' && part.messageID === answer.info.id) {
      const held = shown.get(part.id) ?? '';
      shown.set(part.id, part.text.length >= held.length ? part.text : held);
    }
  }
  // A single value means that the new try went on in the same part and didn't open a second one.
  expect([...shown.values()]).toEqual(['It was a dark and stormy night.']);
});

// Each row pairs an answer of the model with the error that must come of it. A 429 that asks for
// an hour's wait ends the turn, whereas the one with zero above was tried again. An error inside a
// stream and an answer cut for its length count as failures, too, although no HTTP status says so.
test.each([
  [
    { status: 402, body: { error: 'daily_budget_exhausted' } },
    { name: 'APIError', data: { statusCode: 402, responseBody: '{"error":"daily_budget_exhausted"}' } },
  ],
  [
    { status: 429, headers: { 'retry-after': '3600' }, body: {} },
    { name: 'APIError', data: { statusCode: 429 } },
  ],
  [
    { chunks: [{ error: { code: 400, message: 'No' } }] },
    { name: 'UnknownError', data: { message: '{"error":{"code":400,"message":"No"}}' } },
  ],
  [says('Endless', { reason: 'length' }), { name: 'MessageOutputLengthError' }],
])('the application can word the failure %o', async (answer, error) => {
  const model = await serveTestModel([answer]);
  const engine = await openTestEngine({ model });
  await engine.prompt('Go');
  await engine.idle();
  // The error is in the message as well as in the event, so it can still be read after the event
  // has passed.
  expect((await engine.messages())[1].info).toMatchObject({ error, time: { completed: expect.any(Number) } });
  expect(engine.events.find(({ type }) => type === 'session.error').properties).toMatchObject({ error });
});

test('a model that answers in one piece, or refuses to, has answered', async () => {
  // An ordinary JSON body with a message in place of a stream of deltas.
  const whole = (message: object) => ({ status: 200, body: { choices: [{ message, finish_reason: 'stop' }] } });
  const tool_calls = ['a.md', 'b.md'].map((name) => {
    const [tool, args] = write(name);
    return { id: name, function: { name: tool, arguments: JSON.stringify(args) } };
  });
  const model = await serveTestModel([whole({ content: null, tool_calls }), whole({ refusal: 'I would rather not.' })]);
  const engine = await openTestEngine({ model });
  await engine.prompt('Write both');
  await engine.idle();
  const [, calling, refusing] = await engine.messages();
  expect(calling.parts.map(({ state }: AnyJson) => state.status)).toEqual(['completed', 'completed']);
  // The words of a refusal become the text of an answer that finishes normally, not an error.
  expect(refusing).toMatchObject({ info: { finish: 'stop' }, parts: [{ text: 'I would rather not.' }] });
});

test('the third same call in a row is asked about', async () => {
  // One and the same answer is served three times, so tool and arguments are equal each time.
  const again = calls([['list', { path: '.' }]]);
  const model = await serveTestModel([again, again, again, says('I stop.')]);
  const engine = await openTestEngine({ model });
  await engine.prompt('Look around');
  await engine.eventually(async () => {
    const { body } = await engine.ask('GET /permission');
    // The list holds just this one permission: the first two calls ran without a question.
    expect(body).toMatchObject([{ permission: 'doom_loop', metadata: { tool: 'list' } }]);
  });
  // The third call waits for its permission, so the fourth answer has not been asked for.
  expect(model.requests).toHaveLength(3);
});

test('a subtask works in a conversation of its own and is taken up again by its id', async () => {
  const subtask = (more = {}) => ['task', { description: 'Count', prompt: 'Count the files', ...more }] as const;
  // Filled in after the first subtask; the model's function reads it when it answers, not when it
  // is set up.
  let taskID = '';
  // One model serves both the main conversation and the subtask, and tells them apart by the last
  // message.
  const model = await serveTestModel(({ messages }) => {
    const last = messages.at(-1);
    // A new subtask sends two messages, the system text and the prompt. More than two means that
    // it was taken up again with its earlier exchange.
    if (last.content === 'Count the files') return says(messages.length > 2 ? 'Still two.' : 'Two.');
    if (last.role === 'tool') return says('Thanks.');
    return calls(last.content === 'Twice again' ? Array(2).fill(subtask({ task_id: taskID })) : [subtask()]);
  });
  const engine = await openTestEngine({ model });
  await engine.prompt('How many?', { tools: { write: false } });
  await engine.idle();
  const begun = engine.events.find(({ type, properties }) => type === 'session.created' && properties.info.parentID);
  // The tool that the question switched off is restricted in the subtask as well.
  expect(begun.properties.info).toMatchObject({ parentID: engine.id, permission: [{ permission: 'write' }] });
  taskID = begun.properties.info.id;

  await engine.prompt('Twice again');
  await engine.idle(2);
  const results = (await engine.messages()).flatMap(({ parts }) => parts).filter(({ type }) => type === 'tool');
  // One result from the first question and two from the second, all with the same conversation's
  // id.
  expect(results.map(({ state }) => [state.metadata, state.output])).toEqual([
    [{ sessionId: taskID }, expect.stringMatching(/^Two\./)],
    [{ sessionId: taskID }, expect.stringMatching(/^Still two\./)],
    [{ sessionId: taskID }, expect.stringMatching(/^Still two\./)],
  ]);
  // Three prompts and three answers: one pair from the first question and two from the pair of
  // calls that took it up again.
  expect(await engine.messages(taskID)).toHaveLength(6);

  await engine.ask(`DELETE /session/${engine.id}`);
  // The subtask's conversation goes with the one that began it.
  expect((await engine.ask('GET /session')).body).toEqual([]);
});

test('a model that falls silent is given up after the time that the configuration allows', async () => {
  const { baseURL } = await serveTestModel([says('Well', { end: 'silence' })]);
  // This signal is not aborted in the test, so only the silence can end the stream.
  const { signal } = new AbortController();
  const pieces = streamFromModel({ baseURL, headers: {}, body: {}, silenceMs: 100, signal });
  // Pulled by hand: the first piece arrives before the wait of 100 ms begins that the next one
  // runs into.
  expect((await pieces.next()).value).toEqual({ type: 'text', text: 'Well' });
  await expect(pieces.next()).rejects.toThrow('TimeoutError: The operation timed out');
});
