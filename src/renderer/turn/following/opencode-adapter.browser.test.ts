/*
 * Runs the adapter inside a thread runtime against the fake bridge `main`, and follows messages
 * from sending to the end of their answer. openChat resets the bridge and builds a thread; a test
 * then acts as the person through the thread and as the engine through `main`. Results are checked
 * on both sides: what was asked of the engine in main.prompts, and what is shown in thread.state.
 * The registers behind turnActivity and outgoingSend are shared, and are looked up by the one
 * session id used here. Promises that a test resolves itself hold a send open at the moment to be
 * examined.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { markdownDataUrl, markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';
import type { AttachmentFacts } from '../../composer/attachments/attachment-facts.ts';
import type { SettledDocuments } from '../../composer/attachments/message-preparation.ts';
import { turnActivity } from '../../engine/turn-activity.ts';
import { main } from '../../testing/fake-bridge.ts';
import type { Attachment, AttachmentPart } from '../../thread-runtime/attachment.ts';
import type { MessageRecord } from '../../thread-runtime/thread-message.ts';
import { createThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { historyToThreadMessages } from '../messages/history-to-messages.ts';
import { resumeSend, resumeTurn } from './follow-answer.ts';
import { type AdapterDeps, createOpencodeAdapter } from './opencode-adapter.ts';
import { outgoingSend } from './outgoing-send.ts';

const SESSION = { sessionID: 'session-1', directory: '/chats/session-1' };
/**
 * It carries no consent request, so the delivery takes it as final and doesn't ask the engine a
 * second time.
 */
const REFUSED = { ok: false, reason: 'Нет связи.' } as const;

const said = (role: 'user' | 'assistant', text: string): MessageRecord => ({ role, content: [{ type: 'text', text }] });

interface OpenChat {
  readonly deps?: Partial<AdapterDeps>;
  readonly answers?: Parameters<typeof main.reset>[0];
  readonly messages?: readonly MessageRecord[];
}

/**
 * `deps` is spread last, so a test can replace any of the adapter's defaults, while `answers`
 * decides what the bridge replies.
 */
function openChat({ deps, answers = {}, messages = [] }: OpenChat = {}) {
  main.reset(answers);
  const restored: string[] = [];
  // The keeper remembers the words of each message that sets out, and `restored` collects those
  // that are given back, in order. A message that comes back without having left would show there
  // as undefined.
  const leaving = new Map<string, string>();
  const { thread } = createThreadRuntime({
    initialMessages: messages,
    adapter: createOpencodeAdapter({
      session: async () => SESSION,
      getModelId: () => 'model-1',
      getSkillNames: () => ['mail', 'report'],
      workingDirectory: () => '/work',
      keeper: {
        leave: ({ id, text }) => void leaving.set(id, text),
        arrived: () => {},
        comeBack: (id) => void restored.push(leaving.get(id)!),
      },
      ...deps,
    }),
  });
  onTestFinished(thread.dispose);
  return {
    thread,
    restored,
    last: () => thread.state.messages.at(-1)!,
    question: () => thread.state.messages.findLast(({ role }) => role === 'user')!,
    settled: () => vi.waitFor(() => expect(thread.state.running).toBe(false)),
    // Counts all prompts since the last reset of the bridge, not just new ones: a test that has
    // seen three waits for the next with sent(4).
    sent: (count = 1) => vi.waitFor(() => expect(main.prompts).toHaveLength(count)),
  };
}

/**
 * The facts lie beside the usual attachment fields, not inside its content. A part that isn't a
 * file, such as a picture, leaves the content type empty.
 */
const attachment = (name: string, part: AttachmentPart, facts: AttachmentFacts): Attachment & AttachmentFacts => ({
  ...{ id: name, type: 'file', name, contentType: part.type === 'file' ? part.mimeType : '' },
  ...{ status: { type: 'complete' }, content: [part], ...facts },
});
const fileId = (digit: string) => `fil_${digit.repeat(32)}`;
/**
 * A document as it looks once it is read: its text as Markdown in a data URL, with the id of the
 * stored original kept apart.
 */
const report = (markdown: string) =>
  attachment(
    'Отчёт.docx',
    { type: 'file', data: markdownDataUrl(markdown), mimeType: 'text/markdown' },
    { fileIds: [fileId('a')] },
  );

test('a message brings its skills, its words and its files, each in the form that the model reads', async () => {
  const { thread, sent } = openChat();
  const picture = attachment(
    'a.png',
    { type: 'image', image: 'data:image/png;base64,AA==' },
    { fileIds: [fileId('b')] },
  );
  thread.append({ text: ' Сверь /mail и /report ', attachments: [report('# Итог'), picture] });
  await sent();
  // The parts are taken off so that the rest of the request can be compared by itself. Of the two
  // stored files only the picture's id is expected in `fileIds`; the document names its own inside
  // its text.
  const { parts, ...request } = main.prompts[0]!;
  expect(request).toMatchObject({ ...SESSION, modelID: 'model-1', workingDirectory: '/work', fileIds: [fileId('b')] });
  expect(parts).toMatchObject([
    { type: 'text', text: 'Используй навыки «mail» и «report».' },
    { type: 'text', text: 'Сверь /mail и /report' },
    { type: 'file', mime: 'text/markdown', filename: 'Отчёт.docx' },
    { type: 'file', mime: 'image/png', filename: 'a.png', url: 'data:image/png;base64,AA==' },
  ]);
  const document = parts[2]?.type === 'file' ? markdownOfDataUrl(parts[2].url) : null;
  // The back reference \1 demands that the closing tag repeats the twelve hex digits of the
  // opening one, whatever they are.
  expect(document).toMatch(
    /^<document id="([0-9a-f]{12})" name="Отчёт.docx" files="fil_a+">\n# Итог\n<\/document id="\1">$/,
  );
});

/**
 * Three finished turns as the engine has them: q1, a-q1, q2, a-q2, q3, a-q3. `three` shows the
 * same turns in the same order under other texts, so its message at index 2 belongs to q2.
 */
const recorded = ['q1', 'q2', 'q3'].flatMap((id) => [
  { info: { id, role: 'user' }, parts: [{ type: 'text', text: id }] },
  {
    info: { id: `a-${id}`, role: 'assistant', time: { created: 1, completed: 2 } },
    parts: [{ type: 'text', text: 'Да' }],
  },
]);
const three = ['1', '2', '3'].flatMap((text) => [said('user', text), said('assistant', 'Да')]);

test('only an edit and a second answer take the place of what the engine has, and never of what it hasn’t got', async () => {
  const { thread, settled, sent, question } = openChat({
    answers: { history: recorded, prompt: REFUSED },
    messages: three,
  });
  const replaced = () => main.prompts.map(({ replaces }) => replaces);
  thread.append({ text: 'Отвергнутое' });
  await settled();
  expect(question().undelivered).toBe(true);
  // The refused message never reached the engine, so asking again is a plain send: both prompts so
  // far must lack `replaces`.
  thread.reload(thread.state.messages.at(-1)!.id);
  await settled();
  expect(replaced()).toEqual([undefined, undefined]);

  main.prompt = { ok: true, value: null };
  thread.append({ text: '4' });
  await sent(3);
  main.beginAnswer().finish();
  await settled();
  // The engine's history has to contain q4 before the reload, as the place of a question is given
  // by its own id and the id of the question before it.
  main.history = [...recorded, { info: { id: 'q4', role: 'user' }, parts: [{ type: 'text', text: '4' }] }];
  expect(question().undelivered).toBeUndefined();
  thread.reload(thread.state.messages.at(-1)!.id);
  await sent(4);
  main.beginAnswer().finish();
  await settled();
  thread.edit(thread.state.messages[2]!.id, 'Два');
  await sent(5);
  // The first two prompts were checked above. The third is new and replaces nothing; the reload
  // asks q4 anew after q3; the edit puts other words in the place of q2, after q1, and so isn't
  // asked anew.
  expect(replaced().slice(2)).toEqual([
    undefined,
    { messageID: 'q4', after: 'q3', isAskedAnew: true },
    { messageID: 'q2', after: 'q1', isAskedAnew: false },
  ]);
});

test('a task’s note is answered anew as the task has written it, not by what the person reads of it', async () => {
  const metadata = { orvantaNote: 'task-fired', orvantaNoteLabel: 'Сработала задача' };
  const note = { type: 'text', text: 'Проверь почту', synthetic: true, metadata };
  // The slice picks only a-q1, so the thread is the note at index 0 and its answer at index 1,
  // which is the one reloaded.
  const history = [{ info: { id: 'n', role: 'user' }, parts: [note] }, ...recorded.slice(1, 2)];
  const { thread, sent } = openChat({ answers: { history }, messages: historyToThreadMessages(history) });
  thread.reload(thread.state.messages[1]!.id);
  await sent();
  // The part goes back with its synthetic mark and metadata. Had it been rebuilt from the shown
  // text, these would be missing.
  expect(main.prompts[0]).toMatchObject({ replaces: { messageID: 'n' }, parts: [note] });
});

test('an edit whose history can’t be read sends nothing, and a shorter thread never takes back what it doesn’t show', async () => {
  const { thread, settled, restored, question, last, sent } = openChat({
    answers: { answers: { chatLoadMessages: () => REFUSED } },
    messages: three,
  });
  thread.edit(thread.state.messages[2]!.id, 'Два');
  await settled();
  expect(last().status).toMatchObject({ error: 'Не удалось перемотать историю: Нет связи.' });
  expect(question()).toMatchObject({ content: [{ text: 'Два' }], undelivered: true });
  // Back to the first wording, the one the engine has. The reload then fails on the same
  // unreadable history, but its question stays delivered.
  thread.switchVariant(question().id, 0);
  thread.reload(thread.state.messages[1]!.id);
  await settled();
  expect(question().undelivered).toBeUndefined();
  // Only the edit gives words back; the failed reload had no new ones to return.
  expect([main.prompts, restored]).toEqual([[], ['Два']]);

  // Opening a second chat resets the bridge, so `sent` from the first chat counts this one's
  // prompts from zero. Its thread is empty while the engine knows three turns, and the new message
  // must simply follow them.
  const short = openChat({ answers: { history: recorded } });
  short.thread.append({ text: 'Новое' });
  await sent();
  expect(main.prompts[0]?.replaces).toBeUndefined();
});

test('an edit can be stopped while the engine doesn’t answer', async () => {
  const { thread, settled, restored } = openChat({
    answers: { answers: { chatLoadMessages: () => new Promise(() => {}) } },
    messages: three,
  });
  thread.edit(thread.state.messages[2]!.id, 'Два');
  // The stop has to fall while the history is being loaded, so the test first waits until it was
  // asked for.
  await vi.waitFor(() => expect(main.received('chatLoadMessages')).toHaveLength(1));
  thread.cancel();
  await settled();
  // All six earlier messages are shown again, and the edited words return to the person.
  expect([thread.state.messages.length, restored]).toEqual([three.length, ['Два']]);
});

test.each([
  ['has reached the engine', { ok: true, value: null } as const, undefined, 2],
  ['has not', { ok: false, reason: 'Ход остановлен до отправки.' } as const, true, 1],
])(
  'a message that is stopped on its way shows so at once, and is known to the engine only if it %s',
  async (_, answer, undelivered, aborts) => {
    // The engine's reply is held back, which keeps the message between leaving and arriving while
    // the stop is pressed.
    let reply = () => {};
    const prompt = new Promise<typeof answer>((resolve) => {
      reply = () => resolve(answer);
    });
    const { thread, settled, sent, last, question } = openChat({ answers: { prompt } });
    thread.append({ text: 'Привет' });
    await sent();
    thread.cancel();
    // This must hold before reply() is called: the stop is shown without waiting for the engine.
    // Only the reply then decides whether the message counts as undelivered.
    await vi.waitFor(() => expect(last().status).toEqual({ type: 'incomplete', reason: 'cancelled' }));
    reply();
    await settled();
    // Wherever the stop was pressed, it counts from the sending.
    expect(last().metadata?.custom.sentAt).toBeTypeOf('number');
    expect(question().undelivered).toBe(undelivered);
    expect(main.aborts).toBe(aborts);
    expect(turnActivity().busy()).toBe(false);
  },
);

test('a message waits for its documents, and for the person where one of them can’t be read', async () => {
  let settle = (_: SettledDocuments) => {};
  const wait = {
    names: ['Отчёт.docx'],
    documents: true,
    settled: new Promise<SettledDocuments>((resolve) => {
      settle = resolve;
    }),
    cancel: vi.fn(),
  };
  // Each send gets this same wait object, so the second message below finds its documents already
  // settled with a failure.
  const { thread, last, sent, settled } = openChat({ deps: { documentsReady: () => wait } });
  thread.append({ text: 'Сверь', attachments: [report('')] });
  const args = { names: ['Отчёт.docx'], seconds: 0, stage: 'document' };
  await vi.waitFor(() => expect(last().content).toMatchObject([{ toolName: 'orvanta-file-preparation', args }]));
  expect(turnActivity().runs(SESSION.sessionID)).toBe(true);

  const failed = [{ name: 'Отчёт.docx', reason: 'Файл пустой.' }];
  settle({ ready: [report('Файл не удалось подготовить: Файл пустой.')], failed });
  // It is looked at once a second.
  await vi.waitFor(() => expect(last().content).toMatchObject([{ args: { stage: 'document-failed', failed } }]), {
    timeout: 5_000,
  });
  // Waiting for the person isn't a running turn, unlike waiting for the document, which counted as
  // one above.
  expect(turnActivity().runs(SESSION.sessionID)).toBe(false);
  expect(main.prompts).toEqual([]);

  // A scheduled task has its turn meanwhile.
  main.beginAnswer('task').finish();
  // The person's decision, without which the message would not leave: no prompt had gone out until
  // here.
  outgoingSend(SESSION.sessionID)?.continueWithoutFiles();
  await sent();
  // The preparation step disappears, and nothing of the task's turn may show up as this message's
  // answer.
  await vi.waitFor(() => expect(last().content).toEqual([]));
  const answer = main.beginAnswer('answer');
  answer.write('Сверил');
  await vi.waitFor(() => expect(last()).toMatchObject({ status: { type: 'running' }, content: [{ text: 'Сверил' }] }));
  expect(turnActivity().runs(SESSION.sessionID)).toBe(true);
  // The words and one more part: a document that failed still leaves its trace in the message.
  expect(main.prompts[0]?.parts).toHaveLength(2);

  answer.finish();
  await settled();
  thread.append({ text: 'Ещё', attachments: [report('')] });
  await vi.waitFor(() => expect(outgoingSend(SESSION.sessionID)).not.toBeNull());
  thread.cancel();
  await settled();
  // Taken back before it left, it stops nothing else.
  expect(main.aborts).toBe(0);
});

test('a turn counts as running although the engine was started anew for its message', async () => {
  let accept = () => {};
  const prompt = new Promise<{ ok: true; value: null }>((resolve) => {
    accept = () => resolve({ ok: true, value: null });
  });
  const { thread, sent } = openChat({ answers: { prompt } });
  thread.append({ text: 'Привет' });
  await sent();
  // Forgets the running turns while the prompt is still open, so the turn must be entered again
  // once the engine accepts.
  turnActivity().reset();
  accept();
  await vi.waitFor(() => expect(turnActivity().runs(SESSION.sessionID)).toBe(true));
});

test('rules of a folder are accepted once, and the same message goes out again', async () => {
  const consent = { directory: '/work', weakenings: ['Без вопросов'], state: 'state-1' };
  const askFolderConsent = vi.fn(async () => true);
  const { thread, settled, restored, last } = openChat({
    deps: { askFolderConsent },
    answers: {
      prompt: { ok: false, reason: 'Нужно согласие.', consent },
      answers: { chatAllowFolderRules: () => ({ ok: true, value: null }) },
    },
  });
  thread.append({ text: 'Привет' });
  await settled();
  // The bridge gives the same refusal with the same consent request to both prompts, yet the
  // person is asked once. The second refusal is final and gives the words back.
  expect(askFolderConsent).toHaveBeenCalledExactlyOnceWith(consent, SESSION.sessionID, expect.any(AbortSignal));
  expect(main.received('chatAllowFolderRules')).toEqual([{ directory: '/work', state: 'state-1' }]);
  expect(main.prompts).toHaveLength(2);
  expect(last().status).toMatchObject({ error: 'Не удалось отправить: Нужно согласие.' });
  expect(restored).toEqual(['Привет']);
});

test('a message goes on when its chat is left, and a refusal waits there until the chat is opened again', async () => {
  let refuse = () => {};
  const prompt = new Promise<typeof REFUSED>((resolve) => {
    refuse = () => resolve(REFUSED);
  });
  let create = () => {};
  const created = new Promise<typeof SESSION>((resolve) => {
    create = () => resolve(SESSION);
  });
  const { thread, sent, restored } = openChat({ deps: { session: () => created }, answers: { prompt } });
  thread.append({ text: 'Привет' });
  // The view is gone before the session even exists. The send has to outlive it, wait for the
  // session and still reach the engine.
  thread.dispose();
  create();
  await sent();
  refuse();
  // With nobody watching, the refusal stays with the send, which remains findable by its session.
  // Leaving the chat is no stop, hence no aborts.
  await vi.waitFor(() => expect(outgoingSend(SESSION.sessionID)?.outcome).toEqual(REFUSED));
  expect(main.aborts).toBe(0);

  const send = outgoingSend(SESSION.sessionID)!;
  expect(restored).toEqual(['Привет']);
  const reopened = createThreadRuntime({ adapter: { run: vi.fn() }, initialMessages: [send.message] }).thread;
  // The reopened thread starts with just the question. Following the send shows the stored
  // refusal, and having shown it removes the send from the register.
  reopened.resume({ parentId: reopened.state.messages[0]!.id, run: resumeSend(send) });
  await vi.waitFor(() => expect(reopened.state.running).toBe(false));
  expect(reopened.state.messages).toMatchObject([
    { content: [{ text: 'Привет' }], undelivered: true },
    { status: { error: 'Не удалось отправить: Нет связи.' } },
  ]);
  expect(outgoingSend(SESSION.sessionID)).toBeNull();
});

test('a turn that runs already is taken up with the words that came while its chat was opened', async () => {
  main.reset();
  const answer = (text: string, time = {}) => [
    { info: { id: 'q1', role: 'user' }, parts: [{ type: 'text', text: 'Привет' }] },
    {
      info: { id: 'a1', role: 'assistant', time: { created: 1_000, ...time } },
      parts: [{ id: 'a1-text', messageID: 'a1', type: 'text', text }],
    },
  ];
  main.history = answer('Добрый день, Анна');
  const { thread } = createThreadRuntime({ adapter: { run: vi.fn() }, initialMessages: [said('user', 'Привет')] });
  onTestFinished(thread.dispose);
  // The thread is given the older state, the answer at "Добрый", while the history has moved on.
  // The longer text can therefore only come from reading the history again.
  thread.resume({ parentId: thread.state.messages[0]!.id, run: resumeTurn(SESSION, answer('Добрый').slice(1)) });
  const shown = (text: string) => vi.waitFor(() => expect(thread.state.messages[1]?.content).toMatchObject([{ text }]));
  await shown('Добрый день, Анна');
  main.event('message.part.delta', { messageID: 'a1', partID: 'a1-text', delta: ' Ивановна' });
  await shown('Добрый день, Анна Ивановна');

  // No event brings the exclamation mark; it stands only in the history. Seeing it after
  // session.idle proves that a completed turn is read once more as a whole.
  main.history = answer('Добрый день, Анна Ивановна!', { completed: 5_000 });
  main.event('session.idle');
  await shown('Добрый день, Анна Ивановна!');
  expect(thread.state.messages[1]?.metadata?.custom).toMatchObject({ sentAt: 1_000, finishedAt: 5_000 });
  expect(main.aborts).toBe(0);
});
