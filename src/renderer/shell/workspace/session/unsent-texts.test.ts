/*
 * Checks what becomes of unsent texts, files and changed messages as chats are opened, left,
 * deleted or loaded anew. A window here is one store of unsent texts with real thread runtimes
 * over a fake main process. The tests write through the composer, read back the notes that the
 * main process received, and start a second store from those notes to play a restart. Notes go out
 * only after load, so a test that looks at them has to call it first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { success } from '../../../../shared/result.ts';
import { EMPTY_TEXT, type NamedText, withChange } from '../../../../shared/text-change.ts';
import type { UnsentNote, UnsentText } from '../../../../shared/unsent-text.ts';
import type { AttachmentFacts } from '../../../composer/attachments/attachment-facts.ts';
import { main } from '../../../testing/fake-bridge.ts';
import type { Attachment, AttachmentAdapter } from '../../../thread-runtime/attachment.ts';
import { createThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { type ActiveChat, draftSession } from '../active-chat.ts';
import { createUnsentTexts, type UnsentTexts } from './unsent-texts.ts';

// The fake main process is shared by all tests. The helper told replays every note it has
// recorded, so those of an earlier test would mix into the next.
beforeEach(() => main.reset());

/**
 * Plays a window that shows one chat at a time. Its runtime has an engine that answers nothing, so
 * a message goes on only where a test says so.
 */
function openWindow(attachments?: AttachmentAdapter) {
  const unsent = createUnsentTexts();
  let leave = () => {};
  return {
    unsent,
    open(chat: ActiveChat) {
      // The chat before is left first, as its view would be: leaving puts what waits for its field
      // into it. Each opening then makes a new runtime with an empty field, and hold moves the
      // text of the place's former field over.
      leave();
      const runtime = createThreadRuntime({
        adapter: { run: async function* () {} },
        ...(attachments && { attachments }),
        initialMessages: chat.initial,
        edits: unsent.editsOf(chat),
      });
      leave = unsent.hold(runtime, () => chat);
      unsent.chatChanged(chat);
      // The edits and the thread are added to the composer itself, not to a copy, so a test can
      // hold on to it and go on reading its current state, even after the chat was left.
      return Object.assign(runtime.composer, { edits: runtime.edits, thread: runtime.thread });
    },
  };
}

/** Sends a message, of which nobody knows yet whether the engine gets it. */
function send(unsent: UnsentTexts, from: ActiveChat, text: string, attachments: readonly Attachment[] = []): string {
  // Returned so that a test can later say what became of the message, by arrived or comeBack, or
  // find it in a history by the same id.
  const id = crypto.randomUUID();
  unsent.leave(from, { id, text, attachments });
  return id;
}

/** A message as the chat's history has it. */
const inHistory = (text: string, sentAt: number, typedId?: string) => ({
  ...{ id: typedId ?? 'msg_1', engineId: 'msg_1', ...(typedId && { typedId }) },
  ...{ role: 'user' as const, content: [{ type: 'text' as const, text }] },
  metadata: { custom: { sentAt } },
});

/**
 * A chat that is already made. The given fields come last and win over those of the draft it
 * starts from.
 */
const chat = (id: string, more: Partial<ActiveChat> = {}): ActiveChat => ({
  ...draftSession(),
  draft: false,
  id,
  ...more,
});

/** What the main process has been told last of each chat. */
async function told(): Promise<Readonly<Record<string, UnsentText>>> {
  // Notes are sent in a microtask queued by the change. Waiting one turn lets those queued before
  // go out first.
  await Promise.resolve();
  // Starts empty and goes through all notes in the order they came, since a change can be read
  // only on top of the long note before it, which may be of another chat.
  let longNote: NamedText = EMPTY_TEXT;
  const read = (note: UnsentNote): UnsentText => {
    if ('unsent' in note) return note.unsent;
    longNote = withChange(longNote, note.change) ?? longNote;
    return JSON.parse(longNote.text);
  };
  // Several notes of one chat give the same key several times, and the last one stays.
  return Object.fromEntries(main.received('chatNoteUnsentText').map((note) => [note.place, read(note)]));
}

/** The window of the program's next run, before it has heard what was left. */
async function openNextWindow() {
  // The notes are read before the new window exists and become the answer to its load. The caller
  // calls load itself, so that a test can write something before it.
  const left = await told();
  main.answers.chatUnsentTexts = () => success(left);
  return openWindow();
}

// The text that comes back waits while the field holds something else. Leaving the draft puts it
// in front, so the next draft reads both, with an empty line between them.
test('new chats share one place, in which nothing replaces what waits there', () => {
  const { unsent, open } = openWindow();
  const left = draftSession();
  open(left).setText('Сначала');
  const next = open(draftSession());
  expect(next.state.text).toBe('Сначала');
  unsent.bringBack(left, { text: 'Не ушло' });
  expect(next.state.text).toBe('Сначала');
  expect(open(chat('chat')).state.text).toBe('');
  expect(open(draftSession()).state.text).toBe('Не ушло\n\nСначала');
});

// Here the field is empty when the text comes back, so it is filled right away and no chat has to
// be left.
test('what got nowhere comes back at once where its chat is open again and nothing is written', () => {
  const { unsent, open } = openWindow();
  const left = draftSession();
  open(left);
  const next = open(draftSession());
  unsent.bringBack(left, { text: 'Не ушло' });
  expect(next.state.text).toBe('Не ушло');
});

// A temporary draft has a place made of its view key. What came back is put into its field on
// leaving, and the field is dropped in the same step, so neither kind of new chat finds it.
test('of a temporary chat that was never made nothing stays', () => {
  const { unsent, open } = openWindow();
  const temporary = draftSession({ temporary: true });
  open(temporary).setText('Секрет');
  unsent.bringBack(temporary, { text: 'Секрет' });
  for (const chat of [draftSession(), draftSession({ temporary: true })]) expect(open(chat).state.text).toBe('');
});

test('what was written in a chat and changed in its messages is there after a restart', async () => {
  const { unsent, open } = openWindow();
  await unsent.load();
  open(chat('a')).setText('Начало');
  open(chat('b')).edits.set('0 Вопрос', 'Вопрос точнее');
  open(draftSession()).setText('Новое');

  const next = await openNextWindow();
  await next.unsent.load();
  expect(next.open(chat('a')).state.text).toBe('Начало');
  expect([...next.open(chat('b')).edits]).toEqual([['0 Вопрос', 'Вопрос точнее']]);
  expect(next.open(draftSession()).state.text).toBe('Новое');
});

test('what version 0.28 has left, which knows no ids, is taken up, and kept as it can read it', async () => {
  const since = 1000;
  const file = { name: 'Договор.docx', contentType: 'application/msword', fileId: 'fil_1' };
  const left = {
    ...{ text: 'Черновик', files: [file], edits: { '1 Да': 'Да, но точнее' } },
    outgoing: [
      { text: 'Ушло', since },
      { text: 'Не ушло', since },
    ],
  };
  main.answers.chatUnsentTexts = () => success({ a: left });
  const { unsent, open } = openWindow();
  await unsent.load();
  // The history has the same words twice and is sent at 1000, 1001 and 1002. Without ids a message
  // counts as arrived when its words are there at 1000 or later: that holds for the one at 1002,
  // while the other outgoing text has no match and stays in the field.
  const initial = ['Да', 'Да', 'Ушло'].map((text, place) => ({
    ...inHistory(text, since + place),
    ...{ id: `msg_${place}`, engineId: `msg_${place}` },
  }));
  const composer = open(chat('a', { initial }));
  expect(composer.state).toMatchObject({ text: 'Черновик\n\nНе ушло', attachments: [{ name: file.name }] });
  expect([...composer.edits]).toEqual([['msg_1', 'Да, но точнее']]);
  composer.edits.set('msg_1', 'Да, но короче');
  // The change goes back under the key it came with, although the open chat knows the message as
  // msg_1.
  expect((await told()).a).toMatchObject({
    ...left,
    text: 'Черновик\n\nНе ушло',
    edits: { '1 Да': 'Да, но короче' },
    outgoing: [],
  });
});

test('of a long text only its changes are told, and the whole again to whoever has lost it', async () => {
  const { unsent, open } = openWindow();
  await unsent.load();
  // 80,000 characters, well over the 10,000 up to which a note carries the whole text.
  const long = 'Договор '.repeat(10_000);
  const composer = open(chat('a'));
  composer.setText(long);
  await told();
  const first = main.received('chatNoteUnsentText').length;
  composer.setText(`${long}!`);
  open(chat('b')).setText(`Другой ${long}!`);
  expect(await told()).toMatchObject({ a: { text: `${long}!` }, b: { text: `Другой ${long}!` } });
  // Two notes of some 80,000 characters each fit in less than 1000, because the one of chat b is
  // told as a change of the one of chat a.
  expect(JSON.stringify(main.received('chatNoteUnsentText').slice(first)).length).toBeLessThan(1000);

  const ofChat = () => main.received('chatNoteUnsentText').filter(({ place }) => place === 'a');
  const known = ofChat().length;
  // Answers that the text before is unknown to the first further note of chat a, and that all is
  // well to the second. The store then has to start again from nothing, which shows as a change
  // without a predecessor.
  main.answers.chatNoteUnsentText = () => ofChat().length > known + 1;
  open(chat('a')).setText(long);
  // The second note follows only after the answer to the first, so the test looks until it has
  // come.
  await vi.waitFor(() => expect(ofChat().at(-1)).toMatchObject({ change: { before: null } }));
  expect((await told()).a?.text).toBe(long);
});

test('what is typed before the window hears of an earlier text takes nothing away from it', async () => {
  const { unsent, open } = openWindow();
  await unsent.load();
  open(chat('a')).setText('Раньше');

  const next = await openNextWindow();
  const composer = next.open(chat('a'));
  composer.setText('Сейчас');
  await next.unsent.load();
  // The field isn't touched under the person's hands: the earlier text waits beside it. The note
  // already joins both, and the field does so when the chat is opened again.
  expect(composer.state.text).toBe('Сейчас');
  expect((await told()).a?.text).toBe('Раньше\n\nСейчас');
  expect(next.open(chat('a')).state.text).toBe('Раньше\n\nСейчас');
});

test('nobody is told what is written in a temporary chat, nor what a chat held that becomes one', async () => {
  const { unsent, open } = openWindow();
  await unsent.load();
  open(chat('made', { temporary: true })).setText('Секрет');
  send(unsent, chat('made', { temporary: true }), 'Секрет');
  let draft = draftSession();
  // Held without the window's helper, because the chat has to change while its view stays. The
  // function given to hold reads the variable anew at each call.
  const runtime = createThreadRuntime({ adapter: { run: async function* () {} } });
  unsent.hold(runtime, () => draft);
  runtime.composer.setText('Ещё не секрет');
  expect((await told())['']?.text).toBe('Ещё не секрет');
  draft = { ...draft, temporary: true };
  unsent.chatChanged(draft);
  runtime.composer.setText('Секрет');
  // Turning temporary moves the field away from the place of new chats, which is then told to be
  // empty. The comparison covers every place, so a note of the made temporary chat would fail it
  // too.
  expect(await told()).toEqual({ '': { text: '', edits: {}, outgoing: [] } });
});

// The time is that of the history's message, counted from when the lost one set out. One
// millisecond after, the words are enough to know it; one before, it must be an earlier message
// with the same words. With the id neither matters.
test.each([
  ['never arrived', [], 'Да'],
  ['arrived all the same', [{ text: 'Да', afterMs: 1, isMarked: true }], ''],
  ['arrived at an engine that loses its id', [{ text: 'Да', afterMs: 1, isMarked: false }], ''],
  ['only repeats an earlier one', [{ text: 'Да', afterMs: -1, isMarked: false }], 'Да'],
])('after a restart a message that %s stands in its chat once', async (_, asked, text) => {
  const { unsent, open } = openWindow();
  await unsent.load();
  open(chat('a'));
  unsent.arrived(send(unsent, chat('a'), 'Ушло'));
  const id = send(unsent, chat('a'), 'Да');
  // The first message has arrived and left no record, so the one in question is the first that is
  // still on its way.
  const since = (await told()).a?.outgoing[0]?.since ?? 0;

  const next = await openNextWindow();
  await next.unsent.load();
  const initial = asked.map(({ text: words, afterMs, isMarked }) =>
    inHistory(words, since + afterMs, isMarked ? id : undefined),
  );
  expect(next.open(chat('a', { initial })).state.text).toBe(text);
  expect((await told()).a).toMatchObject({ text, edits: {}, outgoing: [] });
});

test('a message that was on its way when the window was loaded anew leaves the field once it is in the chat', async () => {
  const { unsent, open } = openWindow();
  await unsent.load();
  open(chat('a')).setText('Дальше');
  const id = send(unsent, chat('a'), 'Ушло');
  const next = await openNextWindow();
  await next.unsent.load();
  const composer = next.open(chat('a'));
  expect(composer.state.text).toBe('Дальше\n\nУшло');
  composer.setText('Дальше\n\nУшло\n\nИ ещё');
  // The id alone tells that it is the same message: the time 0 lies long before it set out. Only
  // its words leave the field, and what was written around them stays.
  composer.thread.reset([inHistory('Ушло', 0, id)]);
  expect(composer.state.text).toBe('Дальше\n\nИ ещё');
});

test('a message of which only the answer was lost leaves the field once it is in the chat', () => {
  const { unsent, open } = openWindow();
  const composer = open(chat('a'));
  const id = send(unsent, chat('a'), 'Ушло');
  // The field is empty and the message isn't to stay in its place, so it goes into the field
  // instead of standing in the thread as refused.
  unsent.comeBack(id, { isShown: true, isInPlace: false });
  composer.thread.reset([]);
  expect(composer.state.text).toBe('Ушло');
  composer.thread.reset([inHistory('Ушло', 0, id)]);
  expect(composer.state.text).toBe('');
});

/**
 * The name is made from the id, and without more facts nothing says that the server has the file.
 */
const file = (id: string, more: AttachmentFacts = {}): Attachment & AttachmentFacts => ({
  ...{ id, type: 'document', name: `${id}.txt`, contentType: 'text/plain', ...more },
  status: { type: 'requires-action', reason: 'composer-send' },
});

test('after a restart a file is known by what the server calls it, also one that was stored after its chat was left', async () => {
  const stored = { fileIds: ['fil_1'] };
  let tellStored = () => {};
  // The executor runs at once, so tellStored is the real function before anything can call it.
  const arrival = new Promise<void>((resolve) => {
    tellStored = resolve;
  });
  const attachments: AttachmentAdapter = {
    ...{ accept: '', refusal: null, send: async (sent) => success(sent), remove: async () => {} },
    // Gives the file twice: first as it was chosen, then, once the test allows it, with the id
    // under which the server holds it.
    async *add() {
      yield file('План');
      await arrival;
      yield file('План', stored);
    },
    async *takeBack() {},
  };
  const { unsent, open } = openWindow(attachments);
  await unsent.load();
  // Not awaited here: adding ends only after tellStored, so the test would wait for itself. By
  // then the chat has been left, and its field must still take up the id.
  const added = open(chat('a')).add(new File([], 'План.txt'));
  send(unsent, chat('b'), '', [file('Смета', stored)]);
  await told();
  open(draftSession());
  tellStored();
  await added;

  const next = await openNextWindow();
  await next.unsent.load();
  const files = (id: string) => next.open(chat(id)).state.attachments;
  expect(files('a')).toMatchObject([{ name: 'План.txt', ...stored }]);
  expect(files('b')).toMatchObject([{ name: 'Смета.txt', ...stored }]);
  // Nobody has looked yet whether the server still has them.
  expect((await told()).a?.files).toEqual([{ name: 'План.txt', contentType: 'text/plain', fileId: 'fil_1' }]);
});

test('files wait beside the text of their chat; after a restart it says which are missing', async () => {
  const { unsent, open } = openWindow();
  await unsent.load();
  const composer = open(chat('a'));
  composer.setText('Сверь');
  void composer.add(file('План'));
  send(unsent, chat('b'), '', [file('Смета')]);
  open(draftSession());
  // A file chooser was still open.
  void composer.add(file('Отчёт'));
  // The composer of the chat that was left still writes to the field of that place, so the late
  // file is there as well when the chat is opened again.
  expect(open(chat('a')).state).toMatchObject({ text: 'Сверь', attachments: [file('План'), file('Отчёт')] });

  const next = await openNextWindow();
  await next.unsent.load();
  const names = (id: string) => next.open(chat(id)).state.attachments.map(({ name, status }) => [name, status.type]);
  // Neither file has an id of the server, so after the restart only the names are left, marked as
  // incomplete.
  expect(names('a')).toEqual([
    ['План.txt', 'incomplete'],
    ['Отчёт.txt', 'incomplete'],
  ]);
  expect(names('b')).toEqual([['Смета.txt', 'incomplete']]);
});

test('what points at a dashboard is a text of its own, which a restart keeps whole', async () => {
  const { unsent, open } = openWindow();
  await unsent.load();
  const chip: Attachment = {
    ...{ id: 'block:a1:2:regions', type: 'document', name: 'Блок «Регионы»' },
    contentType: 'application/x-orvanta-dashboard-block',
    status: { type: 'complete' },
    content: [
      { type: 'file', data: 'data:text/markdown;base64,', mimeType: 'text/markdown', filename: 'Блок «Регионы»' },
    ],
  };
  void open(chat('a')).add(chip);
  await told();
  const next = await openNextWindow();
  await next.unsent.load();
  // Unlike a file without an id, it comes back complete and with its content, equal in every
  // field.
  expect(next.open(chat('a')).state.attachments).toEqual([chip]);
});

test('what is written in a chat that has gone waits in a new one, beside what stands there', async () => {
  const { unsent, open } = openWindow();
  await unsent.load();
  open(draftSession()).setText('Начатое');
  const gone = open(chat('gone'));
  gone.edits.set('earlier', 'Изменённый вопрос');
  gone.setText('Недописанное');
  void gone.add(file('План'));
  // The field moves to the place of new chats together with its file, and the changed question
  // goes there as text. Whatever comes back to the old chat afterwards is sent on to the same
  // place.
  unsent.moveToNewChat();
  // Its view gives back what only its thread has shown.
  unsent.bringBack(chat('gone'), { text: 'Не ушло' });
  const next = open(draftSession());
  // Four texts from four sources, each expected exactly once. They are sorted because their order
  // isn't what is checked.
  expect(next.state.text.split('\n\n').toSorted()).toEqual(
    ['Изменённый вопрос', 'Начатое', 'Не ушло', 'Недописанное'].toSorted(),
  );
  expect(next.state.attachments).toMatchObject([{ name: 'План.txt' }]);
  expect(await told()).toMatchObject({ '': { text: next.state.text }, gone: { text: '', edits: {} } });
  expect(open(chat('gone')).state.text).toBe('');
});

test('what waits for the next new chat is told wherever the person is, and what waited in a deleted chat is gone', async () => {
  const { unsent, open } = openWindow();
  await unsent.load();
  // The store looks at the new chat's place in a microtask as well, so its state is read only
  // after told has waited.
  const waits = async () => {
    await told();
    return unsent.newChat.state.waits;
  };
  const composer = open(draftSession());
  composer.setText('Начатое');
  // The text is there, but the draft itself is open, so nothing waits elsewhere. Opening chat a
  // turns the same text into something that waits.
  expect(await waits()).toBe(false);
  open(chat('a'));
  expect(await waits()).toBe(true);
  open(draftSession()).setText('');
  open(chat('a'));
  expect(await waits()).toBe(false);

  const id = send(unsent, chat('gone'), 'Ждёт файла');
  unsent.chatDeleted('gone');
  // The record went with the chat, so the late return finds nothing to put back. The note that
  // leaving had queued is made only after that, and tells of an empty place.
  unsent.comeBack(id, { isShown: false, isInPlace: false });
  expect((await told()).gone).toEqual({ text: '', edits: {}, outgoing: [] });
  expect(open(chat('gone')).state.text).toBe('');
});
