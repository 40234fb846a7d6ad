/*
 * Runs the registered tools against a test host and checks what the application receives, what the
 * person is asked and what the model gets back. Between the first and last tests, the cases go
 * through one helper: its answer option scripts the application, its ask option scripts the
 * person, and the recorded calls and questions are compared afterwards. The file tools work in two
 * steps, "find" and then "take", with the person's consent between them when it is needed.
 */
import { tool } from '@opencode-ai/plugin';
import { expect, it } from 'vitest';
import type { JsonObject } from '../../contract/json-object.ts';
import { testHost } from '../test-host.ts';
import { toolRegistry } from './tool-registry.ts';

/**
 * The file as the application identifies it. Tests can pass a different text as fileId to see
 * which of the two is sent on.
 */
const file = { fileId: 'fil_1', name: 'План.docx' };
/**
 * The tests ask for the bare name, so a request that carries /work/Счёт.pdf shows that the path
 * came from the application's answer.
 */
const local = { name: 'Счёт.pdf', sizeBytes: 12, localPath: '/work/Счёт.pdf' };

async function caller(options: Parameters<typeof testHost>[0] = {}) {
  const test = await testHost(options);
  const tools = toolRegistry(tool, test.host);
  // The given context is laid over the default one, so a test can change just the session or the
  // message.
  const call = (name: string, args: JsonObject, context = {}) =>
    tools[name]!.execute(args, { ...test.context, ...context });
  // A function and not an array, because the list of calls grows while the test runs.
  return { ...test, call, bodies: () => test.calls.map(({ body }) => body) };
}

it('leaves out what the application has no place for', async () => {
  const { host } = await testHost();
  const names = (settings: object) =>
    Object.keys(toolRegistry(tool, { ...host, settings: { ...host.settings, ...settings } }));
  const all = names({});
  // 1 signal, 11 page-reading, 4 page-acting, 1 dashboard, 9 library, 1 Python and 3 task tools
  // make 30. A new tool changes this number.
  expect(all).toHaveLength(30);
  const rest = names({ actions: false, libraryUrl: null, kernelUrl: null, tasksUrl: null });
  // Switching off actions removes the first row, libraryUrl the files and the picture tool,
  // kernelUrl run_python, and tasksUrl the last row. The filter keeps the registry's order, so
  // that order is checked too.
  expect(all.filter((name) => !rest.includes(name))).toEqual([
    ...['fill', 'go', 'flow', 'key'],
    ...['files_search', 'files_attach', 'files_outline', 'files_read', 'files_find', 'files_summary', 'files_tables'],
    ...['files_upload_local', 'presentation_add_picture', 'run_python'],
    ...['deferred_task_create', 'deferred_task_list', 'deferred_task_delete'],
  ]);
});

it('asks before a library file comes into the chat, and takes the file that was asked about', async () => {
  const { call, bodies, questions } = await caller({
    // A find answer that carries a file is what leads to the question; the take answer then brings
    // the text.
    answer: ({ body: { step } }) => ({
      body: step === 'find' ? { output: '', file } : { output: 'Its text', metadata: { libraryFile: file } },
    }),
  });
  expect(await call('files_attach', { fileId: 'as the model wrote it' })).toEqual({
    output: 'Its text',
    metadata: { libraryFile: file },
  });
  await call('files_read', { fileId: 'fil_1', address: 's2' });
  const question = { permission: 'library_file', patterns: ['fil_1'], always: [], metadata: file };
  // Two calls one after the other give two equal questions: consent to attach the file does not
  // cover the later read.
  expect(questions).toEqual([question, question]);
  // The first find carries the model's own words, but the take carries fil_1, the id shown in the
  // question. The person's consent and the file taken therefore match.
  expect(bodies()).toMatchObject([
    { tool: 'files_attach', step: 'find', args: { fileId: 'as the model wrote it' } },
    { tool: 'files_attach', step: 'take', args: { fileId: 'fil_1' } },
    { tool: 'files_read', step: 'find', args: { fileId: 'fil_1', address: 's2' } },
    { tool: 'files_read', step: 'take', asked: true, args: { fileId: 'fil_1', address: 's2' } },
  ]);
});

it('asks once for calls that want the same file at the same time', async () => {
  // The reply takes 100 ms, which keeps the first question open while the second call arrives.
  const { call, questions, bodies } = await caller({
    answer: () => ({ body: { output: '', file } }),
    ask: () => new Promise((answered) => setTimeout(answered, 100)),
  });
  await Promise.all(['files_outline', 'files_read'].map((name) => call(name, { fileId: 'fil_1' })));
  expect(questions).toHaveLength(1);
  // One reply serves both calls, and each still tells the application that the person was asked.
  expect(bodies().filter(({ asked }) => asked)).toHaveLength(2);
});

it('asks again in the next answer when a stop has left the question without a reply', async () => {
  // The first promise never settles, like a question nobody replied to; the second is settled from
  // the start. Each question takes the next one.
  const replies = [new Promise<void>(() => {}), Promise.resolve()];
  const { call, questions } = await caller({
    answer: () => ({ body: { output: 'Its text', file } }),
    ask: async () => replies.shift(),
  });
  // Not awaited, because this call never ends and would hang the test.
  void call('files_read', { fileId: 'fil_1' }, { messageID: 'stopped' });
  // The next call must start only after the first question is open, or the case would not be
  // tested.
  await expect.poll(() => questions.length).toBe(1);
  // Only messageID differs from the first call, and that is enough to get a question of its own
  // instead of waiting on the open one.
  expect(await call('files_read', { fileId: 'fil_1' }, { messageID: 'next' })).toEqual({ output: 'Its text' });
});

it('does not ask about a file that is in the chat', async () => {
  const { call, bodies, questions } = await caller({
    answer: ({ body: { tool: name, step } }) => ({
      body: { output: step === 'take' ? 'The map' : name === 'files_attach' ? 'Already attached' : '' },
    }),
  });
  expect(await call('files_attach', { fileId: 'fil_1' })).toBe('Already attached');
  expect(await call('files_outline', { fileId: 'fil_1' })).toEqual({ output: 'The map' });
  expect(questions).toEqual([]);
  // Without a file in the find answer nobody is asked. files_attach got a text and ended there;
  // files_outline got an empty output and went on to take, with asked set to false.
  expect(bodies().map(({ step, asked }) => [step, asked])).toEqual([
    ['find', undefined],
    ['find', undefined],
    ['take', false],
  ]);
});

it("uploads a file of the folder only with the person's word", async () => {
  let allowed = false;
  const { call, bodies, shown } = await caller({
    answer: () => ({ body: { output: 'ok', local } }),
    async ask() {
      // Throwing from ask stands for a refusal; the tool must turn it into a sentence that names
      // the file.
      if (!allowed) throw new Error('rejected');
    },
  });
  const upload = () => call('files_upload_local', { path: 'Счёт.pdf' });
  await expect(upload()).rejects.toThrow('The person declined to upload «Счёт.pdf» to the server.');
  // After the refusal only the find request was made and no sending notice was shown.
  expect([bodies().map(({ step }) => step), shown]).toEqual([['find'], []]);
  allowed = true;
  await upload();
  expect(shown).toEqual([{ sending: true }]);
  // The path is the localPath from the find answer, not the name that the model gave.
  expect(bodies().at(-1)).toEqual({
    sessionID: 'chat',
    tool: 'files_upload_local',
    step: 'take',
    directory: '/chats/one',
    args: { path: '/work/Счёт.pdf' },
  });
});

it('names the chat, the model and the turn that a call belongs to', async () => {
  const { call, bodies } = await caller();
  await call('show_artifact', { spec: '{}' });
  await call('deferred_task_list', {});
  await call('run_python', { code: '1' });
  // toEqual also fails on extra fields, so this fixes what each route is told: the dashboard gets
  // the turn, the task tool its name, and Python neither of them nor the model or folder.
  expect(bodies()).toEqual([
    { sessionID: 'chat', directory: '/chats/one', model: 'a-model', args: { spec: '{}' }, turn: 'question' },
    { sessionID: 'chat', directory: '/chats/one', model: 'a-model', tool: 'deferred_task_list', args: {} },
    { sessionID: 'chat', args: { code: '1' } },
  ]);
});

it('keeps dashboards and new tasks to the chat itself', async () => {
  const { call, calls } = await caller({ conversations: { subtask: { parentID: 'chat' } } });
  const subtask = { sessionID: 'subtask' };
  await expect(call('show_artifact', {}, subtask)).rejects.toThrow('A subtask cannot show a dashboard');
  await expect(call('deferred_task_create', {}, subtask)).rejects.toThrow('can only be created from the chat itself');
  // Both refusals come before any request to the application.
  expect(calls).toEqual([]);
  // Deleting stays possible from a subtask; only creating is kept to the chat.
  expect(await call('deferred_task_delete', { id: 'a' }, subtask)).toBe('done');
});

// An error text from the application passes through, 413 has a wording of its own, and 503 is
// reported by number. toThrow looks for a part of the message, so the full text may be longer.
it.each([
  [{ body: { error: 'No such thing.' } }, 'No such thing.'],
  [{ status: 413 }, 'The spec is too large to show (over 2 MB).'],
  [{ status: 503 }, 'Orvanta answered 503 to show_artifact'],
  [{ body: 'no JSON' }, 'Orvanta gave no answer to show_artifact'],
])('turns the answer %o into words for the model', async (answer, message) => {
  const { call } = await caller({ answer: () => answer });
  await expect(call('show_artifact', {})).rejects.toThrow(message);
});

it('ends a call with the turn, and says so when the application is gone', async () => {
  const stop = new AbortController();
  const { host, context } = await testHost({
    // Sends the start of a body and leaves it open, so the stop after 20 ms comes while the answer
    // is still being read.
    answer() {
      setTimeout(() => stop.abort(new Error('The turn was stopped')), 20);
      return { body: '{', hangs: true };
    },
  });
  const call = (settings: object, abort: AbortSignal) =>
    toolRegistry(tool, { ...host, settings: { ...host.settings, ...settings } }).run_python!.execute(
      {},
      { ...context, abort },
    );
  await expect(call({}, stop.signal)).rejects.toThrow('The turn was stopped');
  // Nothing is expected to listen on this port and context.abort is not fired here, so the error
  // comes from the failed connection, not from a stop.
  await expect(call({ kernelUrl: 'http://127.0.0.1:9/kernel' }, context.abort)).rejects.toThrow(
    'Orvanta did not answer. Check whether this call took effect before you repeat it.',
  );
});
