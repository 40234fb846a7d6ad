/*
 * Drives a real composer, with the file adapter and the stores behind it, against the answers of a
 * fake bridge, and checks what becomes of documents, pictures and folders between being added and
 * being sent. A test calls `openChat` first, since that fills `main.answers`; an answer set before
 * it would be overwritten. Documents then hang at `reading` until the test settles it, and
 * messages that leave are collected in `sent`. Servers that fail, lose a file or come back are
 * played by replacing single answers midway.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { base64ToBytes } from '../../../contract/base64-text.ts';
import type { DocumentText } from '../../../shared/document-reading.ts';
import { markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { drawnPicture } from '../../testing/drawn-picture.ts';
import { main } from '../../testing/fake-bridge.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { createThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { attachFiles, chooseFiles, filesOf } from './attach-files.ts';
import { createAttachedFiles } from './attached-files.ts';
import { createFileAttachmentAdapter } from './file-attachment-adapter.ts';
import { attachmentsOf } from './unsent-files.ts';

beforeEach(() => main.reset());

/**
 * A data URL. Its bytes, taken from behind the comma, make the file that is attached, and the
 * image in the sent message has to equal the whole URL again.
 */
const PICTURE = drawnPicture(1, 1);
const PICTURE_BYTES = base64ToBytes(PICTURE.slice(PICTURE.indexOf(',') + 1));
const FILE_ID = `fil_${'a'.repeat(32)}`;

/** Something that the test lets happen. */
function later<Value>() {
  // Only a placeholder: the executor of a promise runs at once, so `settle` is already the real
  // resolver when it is returned.
  let settle = (_: Value) => {};
  const promise = new Promise<Value>((resolve) => {
    settle = resolve;
  });
  return { promise, settle };
}

/**
 * `more` comes last, so that it can add `preparing` or override a default.
 */
const textOf = (markdown: string, more: Partial<DocumentText> = {}): Result<DocumentText> =>
  success({ markdown, truncated: false, tokensEstimate: 1, fileId: FILE_ID, ...more });

/** A server that stores at once and reads when told. */
function openChat() {
  // One promise answers for all documents of the chat, also for those added after it has settled.
  // It settles only once, so a test that wants another outcome later has to replace the answer
  // itself.
  const reading = later<Result<DocumentText>>();
  // Read anew through the closures below, so a test can change the model or the kind of chat after
  // the composer is open.
  const model = { acceptsImage: true, temporary: false };
  Object.assign(main.answers, {
    chatStoreDocument: () => success({ fileId: FILE_ID }),
    // Says ready even when `reading` settles with a refusal; the refusal itself then comes from
    // the answers that read the document.
    chatFilePreparation: () => reading.promise.then(() => success({ state: 'ready' })),
    chatReadStoredDocument: () => reading.promise,
    chatReadDocument: () => reading.promise,
    chatCancelDocument: () => undefined,
  } satisfies typeof main.answers);
  // One entry for each run, holding the files of its last message. Composers from `openAnother`
  // add to the same list, so `sent[1]` can come from another composer than `sent[0]`.
  const sent: (readonly Attachment[])[] = [];
  const files = createAttachedFiles();
  const adapter = createFileAttachmentAdapter({
    files,
    capabilities: () => model,
    temporary: () => model.temporary,
  });
  // Another composer gets a state of its own but the same adapter, which is how it finds documents
  // that were attached in the first one.
  const open = () =>
    createThreadRuntime({
      attachments: adapter,
      adapter: {
        async *run({ messages }) {
          sent.push(messages.at(-1)?.attachments ?? []);
          yield { content: [], status: { type: 'complete', reason: 'stop' } };
        },
      },
    }).composer;
  return { composer: open(), openAnother: open, files, adapter, reading, model, sent };
}

const states = (attachments: readonly Attachment[]) => attachments.map(({ status }) => status.type);
/**
 * Gives the text of a document and just the type of any other part, so a picture shows as `image`
 * and an attachment without content as an empty list.
 */
const markdownOf = ({ content = [] }: Attachment) =>
  content.map((part) => (part.type === 'file' ? markdownOfDataUrl(part.data) : part.type));

// The second size is 50 × 1024 × 1024 + 1, one byte more than 50 MB in binary units.
test.each([
  [0, 'Файл пустой.'],
  [52_428_801, 'Файл больше 50 МБ — Orvanta его не примет. Разбейте выгрузку или уберите лишние колонки.'],
])('a file of %i bytes is refused in words, without a request', async (size, message) => {
  const { composer } = openChat();
  for (const name of ['План.docx', 'Снимок.png']) {
    const file = new File([], name);
    // An own property hides the getter of the prototype, so no 50 MB have to be allocated.
    Object.defineProperty(file, 'size', { value: size });
    await composer.add(file);
  }
  const refused = { status: { type: 'incomplete', message } };
  expect(composer.state.attachments).toMatchObject([refused, refused]);
  expect(main.received('chatStoreDocument')).toEqual([]);
});

test('a message leaves once its document is stored, and its text comes after it', async () => {
  const { composer, adapter, reading, sent } = openChat();
  // Not awaited: adding ends only when the document has been read, and that happens further down.
  void composer.add(new File(['a'], 'План.docx'));
  await vi.waitFor(() => expect(composer.state.attachments).toMatchObject([{ preparing: {}, fileIds: [FILE_ID] }]));
  await composer.send();
  expect(composer.state.attachments).toEqual([]);
  // The server holds the file but `reading` is still open, so `forMessage` hands out the file id
  // with `awaiting` and no content.
  expect(sent[0]).toMatchObject([{ awaiting: true, fileIds: [FILE_ID] }]);

  const wait = adapter.waitFor(sent[0]!);
  expect(wait).toMatchObject({ names: ['План.docx'], documents: true });
  reading.settle(textOf('# Срок'));
  const settled = await wait!.settled;
  expect(settled.failed).toEqual([]);
  expect(settled.ready.map(markdownOf)).toEqual([['# Срок']]);
  // The text went to the waiting message; it must not bring the chip back into the composer.
  expect(composer.state.attachments).toEqual([]);
  // The same question may be asked again.
  expect((await adapter.waitFor(sent[0]!)!.settled).ready.map(markdownOf)).toEqual([['# Срок']]);
  // There was one document, so the slice is empty, and without anything to wait for the answer is
  // null.
  expect(adapter.waitFor(settled.ready.slice(1))).toBeNull();
});

test('a document that could not be read after all is the person’s to decide about, and is read again for another try', async () => {
  const { composer, adapter, reading, sent } = openChat();
  void composer.add(new File(['a'], 'План.docx'));
  await vi.waitFor(() => expect(composer.state.attachments).toMatchObject([{ preparing: {} }]));
  await composer.send();
  const wait = adapter.waitFor(sent[0]!);
  reading.settle(refusal('Нет связи.'));
  const { ready, failed } = await wait!.settled;
  expect(failed).toEqual([{ name: 'План.docx', reason: 'Нет связи.' }]);
  // The failed document is also among the ready ones, with the reason as its text, so the question
  // can go on without it.
  expect(ready.map(markdownOf)).toEqual([['Файл не удалось подготовить: Нет связи.']]);

  // Only the answer for the stored copy changes; `chatReadDocument` would still refuse. The second
  // try has to use the copy that the server kept.
  main.answers.chatReadStoredDocument = () => textOf('# Срок');
  expect((await adapter.waitFor(sent[0]!)!.settled).ready.map(markdownOf)).toEqual([['# Срок']]);
});

// The same sentence marks a table as partial but not a Word file, where it may be ordinary text. A
// table that is still being prepared can be sent, while a Word file in that state counts as
// failed.
test.each([
  ['План.docx', textOf('файл прочитан не до конца'), { status: { type: 'requires-action' }, ready: true }],
  ['Продажи.csv', textOf('Внимание: файл прочитан не до конца'), { ready: true, partial: true }],
  ['Продажи.csv', textOf('', { preparing: true }), { status: { type: 'requires-action' }, stillPreparing: true }],
  ['План.docx', textOf('', { preparing: true }), { status: { message: 'Документ читается слишком долго.' } }],
  ['План.docx', refusal('Документ защищён паролем.'), { status: { message: 'Документ защищён паролем.' } }],
])('%s shows how it was read: %o', async (name, outcome, shown) => {
  const { composer, reading } = openChat();
  // Settled beforehand, so that `add` can be awaited to its end.
  reading.settle(outcome);
  await composer.add(new File(['a'], name));
  expect(composer.state.attachments).toMatchObject([shown]);
  // `toMatchObject` overlooks additional keys, so an unexpected `partial` would go unnoticed
  // without this line.
  expect('partial' in composer.state.attachments[0]!).toBe('partial' in shown);
});

test('a document that is removed while it is read is given up, and never comes back', async () => {
  const { composer, reading } = openChat();
  const added = composer.add(new File(['a'], 'План.docx'));
  await vi.waitFor(() => expect(composer.state.attachments).toMatchObject([{ preparing: {} }]));
  const { id } = composer.state.attachments[0]!;
  await composer.remove(id);
  // `stop` cancels at the server under the id of the attachment, and only because no outcome has
  // come yet.
  expect(main.received('chatCancelDocument')).toEqual([id]);
  // The late answer lets the pending `add` finish. The document isn't wanted any more, so its text
  // isn't even requested.
  reading.settle(textOf('# Срок'));
  await added;
  expect(composer.state.attachments).toEqual([]);
  expect(main.received('chatReadStoredDocument')).toEqual([]);
});

test('a picture waits for a model that sees it, and the message with it', async () => {
  const { composer, model, sent } = openChat();
  composer.setText('Что здесь?');
  await composer.add(new File([PICTURE_BYTES], 'Снимок.png'));
  // Switched after the picture was accepted, so the refusal has to come at sending.
  model.acceptsImage = false;
  await composer.send();
  expect(sent).toEqual([]);
  expect(composer.state).toMatchObject({ text: 'Что здесь?', sending: false });
  expect(states(composer.state.attachments)).toEqual(['requires-action']);

  model.acceptsImage = true;
  await composer.send();
  const content = [{ type: 'image', image: PICTURE }];
  expect(sent).toMatchObject([[{ name: 'Снимок.png', fileIds: [FILE_ID], content }]]);
});

test('a folder stays, and its message with it', async () => {
  const { composer, sent } = openChat();
  const dropped = new DataTransfer();
  dropped.items.add(new File(['a'], 'Отчёты.docx'));
  const [item] = dropped.items;
  // The item really holds a file; the replaced method makes it look like a folder. Its name ends
  // in `.docx`, so the ending can't be what tells them apart.
  Object.defineProperty(item, 'webkitGetAsEntry', { value: () => ({ isDirectory: true }) });
  attachFiles(composer, filesOf({ items: [item] } as unknown as DataTransfer));
  const folder = [{ name: 'Отчёты.docx', type: 'file', status: { type: 'requires-action' } }];
  await vi.waitFor(() => expect(composer.state.attachments).toMatchObject(folder));
  await composer.send();
  // The folder shows `requires-action` like a file that is ready, yet it holds the message back.
  expect(sent).toEqual([]);
  expect(composer.state.attachments).toMatchObject(folder);
});

test('a damaged picture stays, and its message with it', async () => {
  const { composer, sent } = openChat();
  await composer.add(new File(['a'], 'Снимок.png'));
  await composer.send();
  expect(sent).toEqual([]);
  // The single byte is no image, but `pictureStates` only checks that the file can be read. The
  // damage therefore comes out at sending and leaves the status as it was.
  expect(states(composer.state.attachments)).toEqual(['requires-action']);
});

test('a picture that is deleted from the disk before its message leaves comes from the server', async () => {
  const { composer, sent } = openChat();
  main.answers.filesContent = () => success(PICTURE_BYTES);
  const file = new File([PICTURE_BYTES], 'Снимок.png');
  await composer.add(file);
  // `isReadable` slices off the first byte, and here that fails as for a deleted file. `fileOf`
  // then turns to the file id from the upload, which is why the file breaks only after `add`.
  file.slice = () => ({ arrayBuffer: () => Promise.reject(new DOMException('Gone', 'NotFoundError')) }) as Blob;
  await composer.send();
  expect(sent).toMatchObject([[{ content: [{ image: PICTURE }] }]]);
});

test('a message whose document fails at the last moment stays, and goes without it only if that fails again', async () => {
  const { composer, reading, sent } = openChat();
  main.answers.chatStoreDocument = () => refusal('Нет связи.');
  composer.setText('Сверь');
  const added = composer.add(new File(['a'], 'План.docx'));
  await vi.waitFor(() => expect(states(composer.state.attachments)).toEqual(['running']));
  // Sent while the chip is still running. Nothing was stored, so `forMessage` waits for the
  // reading, and its refusal keeps the message, because the person hadn't seen the failure yet.
  const early = composer.send();
  expect(composer.state.sending).toBe(true);
  reading.settle(refusal('Нет связи.'));
  await Promise.all([early, added]);
  expect(sent).toEqual([]);
  expect(composer.state).toMatchObject({ text: 'Сверь', attachments: [{ status: { message: 'Нет связи.' } }] });
  // Now the chip shows the failure. `forMessage` reads once more, is refused again and lets the
  // message go with `leftOut`.
  await composer.send();
  expect(sent).toMatchObject([[{ leftOut: 'Нет связи.' }]]);

  await composer.add(new File(['a'], 'Отчёт.docx'));
  expect(states(composer.state.attachments)).toEqual(['incomplete']);
  // Storing works again while `reading` still refuses. The new try gets a file id before its
  // outcome, so the message leaves as `awaiting`.
  main.answers.chatStoreDocument = () => success({ fileId: FILE_ID });
  await composer.send();
  expect(sent[1]).toMatchObject([{ awaiting: true, fileIds: [FILE_ID] }]);
});

test('files go on in another composer from where they were, also those that a message took along in vain', async () => {
  const { composer, openAnother, reading, sent } = openChat();
  void composer.add(new File(['a'], 'План.docx'));
  await composer.add(new File([PICTURE_BYTES], 'Снимок.png'));
  await vi.waitFor(() => expect(composer.state.attachments).toMatchObject([{ preparing: {} }, {}]));
  const next = openAnother();
  // Attachments are passed on as they stand, without a new `File`.
  for (const attachment of composer.state.attachments) void next.add(attachment);
  await next.send();

  const last = openAnother();
  // What the message took along unread goes back to `running` here, and its text arrives through
  // the reading that was already under way.
  for (const attachment of sent[0]!) void last.add(attachment);
  await vi.waitFor(() => expect(states(last.state.attachments)).toEqual(['running', 'requires-action']));
  reading.settle(textOf('# Срок'));
  await vi.waitFor(() => expect(last.state.attachments).toMatchObject([{ ready: true }, {}]));
  await last.send();
  expect(sent[1]!.map(markdownOf)).toEqual([['# Срок'], ['image']]);
});

/**
 * The first two have a file id and can be fetched; the third was never stored, so nothing can
 * bring it back.
 */
const ofEarlierPage = () =>
  attachmentsOf([
    { name: 'План.docx', contentType: 'application/msword', fileId: FILE_ID },
    { name: 'Снимок.png', contentType: 'image/png', fileId: FILE_ID },
    { name: 'Отчёт.docx', contentType: 'application/msword' },
  ]);

test('files of an earlier page go on from the server, and only those that it doesn’t hold are missing', async () => {
  const { composer, reading, sent } = openChat();
  const picture = later<Result<Uint8Array, 'unreachable'>>();
  main.answers.filesContent = () => picture.promise;
  for (const attachment of ofEarlierPage()) void composer.add(attachment);
  const fileIds = [FILE_ID];
  await vi.waitFor(() =>
    expect(composer.state.attachments).toMatchObject([{ preparing: {}, fileIds }, { fileIds }, {}]),
  );
  expect(states(composer.state.attachments)).toEqual(['running', 'running', 'incomplete']);
  reading.settle(textOf('# Срок'));
  await vi.waitFor(() => expect(composer.state.attachments).toMatchObject([{ ready: true }, {}, {}]));
  // Sending begins while the picture is still on its way, and has to wait for its bytes.
  const sending = composer.send();
  picture.settle(success(PICTURE_BYTES));
  await sending;
  // The third file goes along by name only, with no content.
  expect(sent[0]?.map(markdownOf)).toEqual([['# Срок'], ['image'], []]);
  expect(sent[0]).toMatchObject([{ fileIds }, { fileIds, content: [{ image: PICTURE }] }, {}]);
  expect(main.received('chatStoreDocument')).toEqual([]);
});

test('a file that the server has lost says so, and is there once the server has it again', async () => {
  const { composer, openAnother, reading } = openChat();
  reading.settle(textOf('# Срок'));
  Object.assign(main.answers, {
    // A lost document is answered with null, a lost picture with a refusal.
    chatReadStoredDocument: () => success(null),
    filesContent: () => refusal('not_found'),
  } satisfies typeof main.answers);
  for (const attachment of ofEarlierPage().slice(0, 2)) await composer.add(attachment);
  const gone = { status: { message: 'Файла больше нет на сервере. Прикрепите его ещё раз.' } };
  expect(composer.state.attachments).toMatchObject([gone, gone]);

  main.answers.chatReadStoredDocument = () => textOf('# Срок');
  main.answers.filesContent = () => success(PICTURE_BYTES);
  // Adding the failed chips to another composer is what makes them try again.
  const next = openAnother();
  for (const attachment of composer.state.attachments) await next.add(attachment);
  expect(next.state.attachments).toMatchObject([
    { ready: true },
    { file: { name: 'Снимок.png', size: PICTURE_BYTES.length } },
  ]);
  expect(states(next.state.attachments)).toEqual(['requires-action', 'requires-action']);
});

test('a picture of an earlier page waits for a server that is away', async () => {
  // Faked before the picture is added, so that the pauses between tries run on the fake clock.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { composer } = openChat();
  main.answers.filesContent = () => refusal('unreachable');
  const added = composer.add(ofEarlierPage()[1]!);
  // A minute of refusals must not turn into a failure; the next try after it comes within two
  // seconds.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(states(composer.state.attachments)).toEqual(['running']);
  main.answers.filesContent = () => success(PICTURE_BYTES);
  await vi.advanceTimersByTimeAsync(2000);
  await added;
  expect(states(composer.state.attachments)).toEqual(['requires-action']);
});

test('a document is handed over once, and again only if the server has lost it before it was read', async () => {
  const { composer, reading } = openChat();
  reading.settle(textOf('# Срок'));
  await composer.add(new File(['a'], 'План.docx'));
  expect(main.received('chatReadDocument')).toEqual([]);
  main.answers.chatReadStoredDocument = () => success(null);
  await composer.add(new File(['a'], 'Смета.docx'));
  // The list covers the whole test, so a single entry also proves that the first document was
  // never handed over this way.
  expect(main.received('chatReadDocument')).toMatchObject([{ filename: 'Смета.docx' }]);
  expect(composer.state.attachments).toMatchObject([{ ready: true }, { ready: true }]);
});

test('a temporary chat opens no file chooser, and takes nothing from one that was open before', async () => {
  const { composer, model } = openChat();
  // Keeps the browser from opening a real chooser; the spy's context gives access to the input,
  // which `chooseFiles` doesn't hand out.
  const click = vi.spyOn(HTMLInputElement.prototype, 'click').mockReturnValue();
  onTestFinished(() => click.mockRestore());
  chooseFiles(composer);
  expect(click).toHaveBeenCalledOnce();
  const chooser = click.mock.contexts[0] as HTMLInputElement;
  expect(chooser.accept).toContain('.docx');

  // The chat turns temporary while the chooser is open, so the files chosen in it must be dropped.
  model.temporary = true;
  const chosen = new DataTransfer();
  chosen.items.add(new File(['a'], 'План.docx'));
  chooser.files = chosen.files;
  chooser.dispatchEvent(new Event('change'));
  chooseFiles(composer);
  // Still the one click from before: the second `chooseFiles` opened nothing.
  expect(click).toHaveBeenCalledOnce();
  await expect(composer.add(new File(['a'], 'План.docx'))).rejects.toThrow('A temporary chat takes no attachments');
  expect(composer.state.attachments).toEqual([]);
  expect(main.received('chatStoreDocument')).toEqual([]);
});
