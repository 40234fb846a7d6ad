/*
 * Drives the chat runtime from outside, with async generators standing for the engine, and checks
 * what the thread and composer then hold. A question or a changed answer goes in through the
 * thread or composer, the adapter's run receives the conversation up to that question, and what it
 * yields turns up in thread.state.messages. Many tests share an echo adapter whose numbered
 * answers tell which request wrote them. The others bring their own adapter, to hold an answer
 * open, break it off or refuse it. Answers arrive asynchronously, so the tests poll the state
 * before they compare it.
 */
import { expect, test, vi } from 'vitest';
import { refusal, success } from '../../shared/result.ts';
import type { Attachment, AttachmentAdapter } from './attachment.ts';
import { takeOut } from './message-field.ts';
import { detached, type RunRequest, type RunResult } from './thread.ts';
import type { MessageRecord, ThreadMessage } from './thread-message.ts';
import { createThreadRuntime, type ThreadRuntime } from './thread-runtime.ts';

/**
 * Reasoning and tool calls count as empty text. Unlike userText it doesn't trim, so a stray space
 * would show up in a comparison.
 */
const textOf = ({ content }: Pick<ThreadMessage, 'content'>) =>
  content.map((part) => (part.type === 'text' ? part.text : '')).join('');
const shown = ({ thread }: ThreadRuntime) => thread.state.messages.map(textOf);
/**
 * Complete unless told otherwise: more is spread last, so a status given there replaces the
 * finished one.
 */
const written = (text: string, more: Partial<RunResult> = {}): RunResult => ({
  content: [{ type: 'text', text }],
  status: { type: 'complete', reason: 'stop' },
  ...more,
});
const said = (role: 'user' | 'assistant', text: string): MessageRecord => ({ role, content: [{ type: 'text', text }] });

/** Answers each question with its own words and a count. */
function openEcho(initialMessages: readonly MessageRecord[] = [], attachments?: AttachmentAdapter) {
  // Grows by one with each run, before the answer is put together, so its length is the number in
  // that answer: «B 4» comes from the fourth request.
  const requests: RunRequest[] = [];
  const runtime = createThreadRuntime({
    adapter: {
      async *run(request) {
        requests.push(request);
        // The conversation handed to run ends with the question, for a reload too: the answer
        // being replaced isn't part of it.
        const asked = textOf(request.messages.at(-1)!);
        yield written(`${asked} ${requests.length}`, asked === 'refused' ? { undelivered: true } : {});
      },
    },
    initialMessages,
    ...(attachments && { attachments }),
  });
  // Relies on running being true by the time append, edit or reload returns. If it were set later,
  // the first poll would pass at once and the test would compare too early.
  const settled = () => vi.waitFor(() => expect(runtime.thread.state.running).toBe(false));
  const ask = async (text: string) => {
    runtime.thread.append({ text });
    await settled();
  };
  return { runtime, requests, settled, ask };
}

test('an edited message replaces all that followed it, and the old variant comes back whole', async () => {
  const { runtime, requests, settled, ask } = openEcho();
  const { thread } = runtime;
  await ask('a');
  await ask('b');
  await ask('c');
  // Place 2 is «b», after «a» and «a 1». The edit's request therefore holds three messages, «a»,
  // «a 1» and «B», and nothing of «b 2» or what came after.
  thread.edit(thread.state.messages[2]!.id, 'B');
  await settled();
  expect(shown(runtime)).toEqual(['a', 'a 1', 'B', 'B 4']);
  expect(requests.map(({ reason, messages }) => [reason, messages.length])).toEqual([
    ['new', 1],
    ['new', 3],
    ['new', 5],
    ['edit', 3],
  ]);
  // Variants are numbered from the oldest, so the edited question is index 1 of 2 and the original
  // keeps index 0.
  const { id, variants } = thread.state.messages[2]!;
  expect(variants).toEqual({ index: 1, count: 2 });

  thread.switchVariant(id, 0);
  expect(shown(runtime)).toEqual(['a', 'a 1', 'b', 'b 2', 'c', 'c 3']);
  const [, , oldVariant, , afterIt] = thread.state.messages;
  // The newest conversation is still «a», «a 1», «B», «B 4». The old «b» isn't in it, but one
  // place before it stands «a 1», which is. From «c» it takes three steps back, past «b 2» and
  // «b», to get there.
  expect([0, 1].map((places) => thread.goesOn(oldVariant!.id, places))).toEqual([false, true]);
  expect([0, 1, 2, 3].map((places) => thread.goesOn(afterIt!.id, places))).toEqual([false, false, false, true]);

  // Asked while the old variant is on display, yet it follows «B 4»: a new question goes to the
  // end of the newest conversation and brings that back into view.
  await ask('d');
  expect(shown(runtime)).toEqual(['a', 'a 1', 'B', 'B 4', 'd', 'd 5']);
});

test('an answer written anew is a variant of the answer, and the messages before it stay the same objects', async () => {
  const { runtime, requests, settled, ask } = openEcho([said('user', 'old'), said('assistant', 'known')]);
  await ask('a');
  const before = runtime.thread.state.messages;
  runtime.thread.reload(before[3]!.id);
  await settled();
  expect(requests.at(-1)).toMatchObject({ reason: 'reload', messages: before.slice(0, 3) });
  expect(shown(runtime)).toEqual(['old', 'known', 'a', 'a 2']);
  // Compared by identity, not by content: numbering the variants makes new objects for the two
  // answers alone, so whoever draws the earlier messages can tell that nothing changed.
  expect(runtime.thread.state.messages.slice(0, 3).every((message, index) => message === before[index])).toBe(true);
  expect(runtime.thread.state.messages[3]!.variants).toEqual({ index: 1, count: 2 });
});

test('a question that got nowhere is marked until an answer to it arrives', async () => {
  const { runtime, settled, ask } = openEcho();
  await ask('refused');
  const [question, answer] = runtime.thread.state.messages;
  expect(question!.undelivered).toBe(true);
  runtime.thread.edit(question!.id, 'better');
  await settled();
  expect(runtime.thread.state.messages[0]!.undelivered).toBeUndefined();
  // The adapter's mark arrives with the answer but belongs to the question, so the answer itself
  // never carries it.
  expect(answer!.undelivered).toBeUndefined();
});

test('a question that can’t take the place of an earlier one leaves the conversation as it was', async () => {
  const { runtime, settled, ask } = openEcho();
  const { thread } = runtime;
  await ask('a');
  await ask('b');
  thread.edit(thread.state.messages[0]!.id, 'refused');
  await settled();
  expect(shown(runtime)).toEqual(['refused', 'refused 3']);
  // One place before the first message there is nothing, and that counts as part of the newest
  // conversation.
  expect(thread.goesOn(thread.state.messages[0]!.id, 1)).toBe(true);
  // The refused edit was shown but didn't become the newest end, so «c» follows «b 2» instead of
  // «refused 3».
  await ask('c');
  expect(shown(runtime)).toEqual(['a', 'a 1', 'b', 'b 2', 'c', 'c 4']);
});

test('variants that earlier views have left stand where they stood, and what is written goes on with the newest', async () => {
  // Takes the digit off the words but leaves it in the engine's name: «b1» and «b2» both read «b»,
  // and the answers «to b1» and «to b2» tell them apart.
  const line = (...questions: readonly string[]) =>
    questions.flatMap((name) => [
      { ...said('user', name.replace(/\d/, '')), engineId: name },
      said('assistant', `to ${name}`),
    ]);
  // «b» was asked twice, then edited, and so was what had followed its first answer.
  const kept = [
    { after: 'gone', isAskedAnew: false, messages: line('lost') },
    { after: 'a', isAskedAnew: false, messages: line('b2', 'c') },
    { after: 'a', isAskedAnew: true, messages: line('b1', 'd2') },
    { after: 'b1', isAskedAnew: false, messages: line('d1') },
    { after: 'a', isAskedAnew: false, messages: line('B') },
    { after: null, isAskedAnew: false, messages: line('first') },
  ];
  // Holds the question «a» that most of the kept variants follow. They can't be placed until this
  // beginning has been read, as the view opens with «B» alone.
  const beginning = { messages: line('a'), earlier: null };
  const { thread } = createThreadRuntime({
    initialMessages: line('B'),
    earlier: { count: 2, read: async () => success(beginning) },
    adapter: {
      async *run() {
        yield written('answer');
      },
      // Order matters, the latest first: «b1» is the same question as «b2» asked again, so only
      // its answer is added, beside «to b2», and «d1» needs «b1» to be there already. «lost»
      // follows a question that is nowhere and never gets a place; «B» is in the conversation
      // already and isn't added twice.
      async *earlierVariants() {
        yield* kept;
      },
    },
  });
  await thread.readVariants();
  await thread.whole();
  const texts = () => thread.state.messages.map(textOf);
  const choose = (place: number, index: number) => thread.switchVariant(thread.state.messages[place]!.id, index);
  expect(texts()).toEqual(['a', 'to a', 'B', 'to B']);
  // Place 0 has «first» and «a», place 2 has «b» and «B». Asking «b» twice adds no third question
  // there, only a second answer below it.
  expect(thread.state.messages.map(({ variants }) => variants?.count)).toEqual([2, undefined, 2, undefined]);
  expect(thread.showsEarlier()).toBe(false);

  // Below a variant, what was placed first is shown at the start, so «b» opens with «to b2», the
  // later answer, although «to b1» has index 0.
  choose(2, 0);
  expect(texts()).toEqual(['a', 'to a', 'b', 'to b2', 'c', 'to c']);
  choose(3, 0);
  expect(texts()).toEqual(['a', 'to a', 'b', 'to b1', 'd', 'to d2']);
  choose(4, 0);
  expect(texts()).toEqual(['a', 'to a', 'b', 'to b1', 'd', 'to d1']);
  choose(0, 0);
  expect(texts()).toEqual(['first', 'to first']);
  expect(thread.showsEarlier()).toBe(true);

  thread.append({ text: 'e' });
  await vi.waitFor(() => expect(thread.state.running).toBe(false));
  expect(texts()).toEqual(['a', 'to a', 'B', 'to B', 'e', 'answer']);
  expect(thread.showsEarlier()).toBe(false);

  // The same messages are handed over afresh without their variants, and nobody calls readVariants
  // here again: the thread has to put them back by itself.
  thread.reset([...line('a'), ...line('B')]);
  await vi.waitFor(() => expect(thread.state.messages[2]!.variants).toEqual({ index: 1, count: 2 }));
});

test('an answer that is stopped before it was asked for anew shows what there was', async () => {
  const cancelled = { type: 'incomplete', reason: 'cancelled' } as const;
  const runtime = createThreadRuntime({
    initialMessages: [said('user', 'a'), said('assistant', 'known'), said('user', 'b'), said('assistant', 'last')],
    adapter: {
      async *run() {
        // Undelivered with nothing written: the new answer must vanish, and «known» with all that
        // followed it must show again. The question keeps no mark, since it had been answered
        // before.
        yield { content: [], status: cancelled, undelivered: true };
      },
    },
  });
  const { thread } = runtime;
  thread.reload(thread.state.messages[1]!.id);
  await vi.waitFor(() => expect(thread.state.running).toBe(false));
  expect(shown(runtime)).toEqual(['a', 'known', 'b', 'last']);
  expect(thread.state.messages[0]!.undelivered).toBeUndefined();
});

test('one answer is written at a time; stopping it differs from leaving it', async () => {
  const reasons: boolean[] = [];
  const open = () =>
    createThreadRuntime({
      adapter: {
        async *run({ signal }) {
          yield written('begun', { status: { type: 'running' } });
          // Holds the answer open until the signal aborts, so running stays true for as long as
          // the test needs.
          await new Promise((resolve) => signal.addEventListener('abort', resolve));
          // Both stopping and leaving abort the signal; detached tells them apart, false for
          // cancel and true for dispose.
          reasons.push(detached(signal));
          yield written('ended', { status: { type: 'incomplete', reason: 'cancelled' } });
        },
      },
    });
  const stopped = open();
  stopped.thread.append({ text: 'a' });
  // Neither this question nor the reset below may take effect while «a» is being answered, so the
  // list still holds just «a» and its answer.
  stopped.thread.append({ text: 'b' });
  stopped.thread.reset([]);
  await vi.waitFor(() => expect(shown(stopped)).toEqual(['a', 'begun']));
  stopped.thread.cancel();
  await vi.waitFor(() => expect(shown(stopped)).toEqual(['a', 'ended']));

  const left = open();
  left.thread.append({ text: 'a' });
  await vi.waitFor(() => expect(shown(left)).toEqual(['a', 'begun']));
  left.thread.dispose();
  await vi.waitFor(() => expect(reasons).toEqual([false, true]));
  // The adapter still yields «ended» after dispose, but a thread that was left no longer takes it
  // in.
  expect(shown(left)).toEqual(['a', 'begun']);
});

test('an answer that began elsewhere goes on below the message that it answers', async () => {
  const { runtime, settled } = openEcho([said('user', 'a')]);
  const { thread } = runtime;
  // Each yield replaces the answer's content instead of adding to it, which is why «half» is gone
  // in the end.
  thread.resume({
    parentId: thread.state.messages[0]!.id,
    async *run() {
      yield written('half', { status: { type: 'running' } });
      yield written('whole');
    },
  });
  expect(thread.state.running).toBe(true);
  await settled();
  expect(shown(runtime)).toEqual(['a', 'whole']);
});

test('a failing adapter ends its answer as failed, with what was written so far', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const runtime = createThreadRuntime({
    adapter: {
      async *run() {
        yield { content: [{ type: 'text', text: 'Half' }], status: { type: 'running' } };
        throw new Error('Broken');
      },
    },
  });
  runtime.thread.append({ text: 'a' });
  await vi.waitFor(() => expect(runtime.thread.state.running).toBe(false));
  expect(runtime.thread.state.messages[1]).toMatchObject({
    content: [{ type: 'text', text: 'Half' }],
    status: { type: 'incomplete', reason: 'error' },
  });
});

const READY = { type: 'requires-action', reason: 'composer-send' } as const;
const attachment = (id: string): Attachment => ({ id, type: 'file', name: id, contentType: 'a/b', status: READY });

const ANY_FILE: AttachmentAdapter = {
  accept: '*',
  refusal: null,
  async *add() {},
  async *takeBack() {},
  send: async (sent) => success(sent),
  remove: async () => {},
};

test('an attachment shows its newest state with its own facts, and one that cannot go keeps the message here', async () => {
  const refuses = new Set(['bad.txt']);
  const removed: string[] = [];
  const { runtime, requests, settled } = openEcho([], {
    ...ANY_FILE,
    // Both yields have the same id, so the second takes the place of the first and the file stays
    // one attachment, with its fileIds kept.
    async *add({ file }) {
      yield { ...attachment(file.name), status: { type: 'running', reason: 'uploading', progress: 0 } };
      yield { ...attachment(file.name), fileIds: ['fil_1'] } as Attachment;
    },
    async send(sent) {
      return refuses.has(sent.id) ? refusal('Too old') : success({ ...sent, status: { type: 'complete' } });
    },
    remove: async ({ id }) => void removed.push(id),
  });
  const { composer } = runtime;
  composer.setText('look');
  await composer.add(new File(['a'], 'good.txt'));
  await composer.add(new File(['b'], 'bad.txt'));
  expect(composer.state.attachments).toMatchObject([{ fileIds: ['fil_1'] }, { fileIds: ['fil_1'] }]);

  await composer.send();
  // One refusal holds back the whole message. «good.txt» could have gone, but it too is ready
  // again, so a later send can take it.
  expect(requests).toEqual([]);
  expect(composer.state).toMatchObject({
    text: 'look',
    attachments: [{ status: READY }, { status: READY }],
    sending: false,
  });

  await composer.remove('bad.txt');
  await composer.add({ ...attachment('chip'), status: { type: 'complete' } });
  // The same id a second time makes no second attachment: the sent message has «chip» once.
  await composer.add(attachment('chip'));
  await composer.send();
  await settled();
  // Sending mustn't remove files from the adapter; only the one that was taken out by hand is
  // listed.
  expect(removed).toEqual(['bad.txt']);
  expect(composer.state).toMatchObject({ text: '', attachments: [], sending: false });
  expect(runtime.thread.state.messages[0]!.attachments).toMatchObject([
    { id: 'good.txt', fileIds: ['fil_1'], status: { type: 'complete' } },
    { id: 'chip' },
  ]);
});

test('a message whose attachments take time waits for a running answer, and takes nothing of the next one along', async () => {
  let makeReady = () => {};
  const runtime = createThreadRuntime({
    initialMessages: [said('user', 'a'), said('assistant', 'known')],
    adapter: {
      async *run({ signal }) {
        await new Promise((resolve) => signal.addEventListener('abort', resolve));
        yield written('ended');
      },
    },
    attachments: {
      ...ANY_FILE,
      send: (sent) =>
        new Promise((resolve) => {
          // Lets the test decide when a file is ready. The composer has to call send before its
          // own first wait, or makeReady would still be an earlier function and the awaited send
          // would never end.
          makeReady = () => resolve(success(sent));
        }),
    },
  });
  const { thread, composer } = runtime;
  composer.setText('b');
  await composer.add(attachment('first'));
  const early = composer.send();
  thread.reload(thread.state.messages[1]!.id);
  makeReady();
  await early;
  // The file is ready, but the reload has begun an answer in the meantime, so words and file stay
  // in the field.
  expect(composer.state).toMatchObject({ text: 'b', attachments: [{ id: 'first' }] });
  thread.cancel();
  await vi.waitFor(() => expect(thread.state.running).toBe(false));

  runtime.field.set({ text: 'known\n\nb', returned: [{ id: 'known', text: 'known', attachments: [], since: 0 }] });
  const changed = composer.send();
  // Leaves «b» of «known», a break and «b». The text that set out is no longer what stands here,
  // so nothing is sent and the rest stays.
  takeOut(runtime.field, 'known');
  makeReady();
  await changed;
  expect(composer.state).toMatchObject({ text: 'b', attachments: [{ id: 'first' }], sending: false });

  const late = composer.send();
  composer.setText('bc');
  await composer.add(attachment('second'));
  makeReady();
  await late;
  // What was sent is taken off the front: «bc» less «b» leaves «c». The second file came after the
  // send had begun and stays for the next message.
  expect(composer.state).toMatchObject({ text: 'c', attachments: [{ id: 'second' }] });
  expect(thread.state.messages[2]).toMatchObject({ content: [{ text: 'b' }], attachments: [{ id: 'first' }] });
  // The answer to «b» waits for an abort, so the thread has to be left to end it.
  thread.dispose();
});
