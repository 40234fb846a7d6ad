/*
 * Runs the app in a browser against a fake main process and follows attached files from the
 * message field to the prompt. The tests check that a file stays with the chat it was dropped in,
 * that it leaves with its own message or comes back with it, and that a temporary chat turns it
 * away. Each test can change the fake's answers while the app runs, and then reads what was sent
 * from the prompts the fake has recorded.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';
import { session } from '../../testing/sample-chats.ts';

const FILE_ID = `fil_${'a'.repeat(32)}`;
const SESSIONS = [session('session-1', { title: 'Отчёт' }), session('session-2', { title: 'Письмо' })];

const openChats = () =>
  openApp({
    signedIn: true,
    sessionStatus: success('idle'),
    answers: {
      chatListSessions: () => success(SESSIONS),
      chatStoreDocument: () => success({ fileId: FILE_ID }),
      // With `ready` as the first answer the reader stops polling without a pause and goes
      // straight on to the stored text.
      chatFilePreparation: () => success({ state: 'ready' }),
      chatReadStoredDocument: () => success({ markdown: 'Срок', truncated: false, tokensEstimate: 1, fileId: FILE_ID }),
    },
  });

function carrying(file: File): DataTransfer {
  const data = new DataTransfer();
  data.items.add(file);
  return data;
}
const plan = () => carrying(new File(['Срок'], 'План.txt', { type: 'text/plain' }));
const paste = (clipboardData: DataTransfer) =>
  messageField.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
/**
 * The event has to be cancelable, because `defaultPrevented` is how a test sees that the page took
 * the drag. Listeners run before `dispatchEvent` returns, so the result can be read at once.
 */
const drag = (type: 'dragover' | 'drop', dataTransfer: DataTransfer) => {
  const over = new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true });
  messageField.element().dispatchEvent(over);
  return over.defaultPrevented;
};
const openChat = async (name: string) => {
  await userEvent.click(page.getByRole('navigation', { name: 'Чаты' }).getByRole('button', { name }));
  await expect.element(page.getByRole('heading', { name })).toBeVisible();
  // The tests type with plain keystrokes, which go to whatever has focus. Without this wait the
  // first letters could miss the field.
  await expect.element(messageField).toHaveFocus();
};
/**
 * One list per prompt, in the order of sending: a message of text alone gives an empty list.
 * Refused prompts count as well.
 */
const documentsSent = () =>
  main.prompts.map(({ parts }) => parts.flatMap((part) => (part.type === 'file' ? markdownOfDataUrl(part.url) : [])));

test('files wait in their chat beside the text, and come back with a message that is refused', async () => {
  await openChats();
  await expect.element(messageField).toHaveFocus();
  expect(drag('dragover', plan())).toBe(true);
  await expect.element(page.getByText('Отпустите, и файлы прикрепятся к сообщению')).toBeVisible();
  expect(drag('drop', plan())).toBe(true);
  await userEvent.keyboard('Сверь');
  await openChat('Письмо');
  await userEvent.keyboard('Привет{Enter}');
  await expect.poll(documentsSent).toEqual([[]]);

  await openChat('Отчёт');
  await expect.element(messageField).toHaveValue('Сверь');
  main.prompt = refusal('Нет связи.');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Не удалось отправить: Нет связи.').first()).toBeVisible();
  await expect.element(messageField).toHaveValue('Сверь');
  main.prompt = success(null);
  await userEvent.keyboard('{Enter}');
  const document = [expect.stringContaining('Срок')];
  // The empty list is the greeting from the other chat, the second prompt was refused and the
  // third accepted. Both of the latter carry the document, so a refusal gives back the file as
  // well as the words.
  await expect.poll(documentsSent).toEqual([[], document, document]);
});

test('a message that waits for its file leaves from any other chat, or waits in its own with the reason', async () => {
  await openChats();
  await expect.element(messageField).toHaveFocus();
  // Leaves a message waiting in the open chat: storing hangs on a promise that the test settles
  // later, so Enter can't send it yet. It then moves to the other chat while the upload is still
  // open.
  const send = async (text: string) => {
    const stored = new Promise<Result<{ fileId: string }>>((resolve) => {
      settle = resolve;
    });
    main.answers.chatStoreDocument = () => stored;
    drag('drop', plan());
    await userEvent.keyboard(`${text}{Enter}`);
    await expect.element(page.getByText('Отправлю, как только загрузятся файлы')).toBeInTheDocument();
    await openChat('Письмо');
  };
  // Each call of `send` puts the resolver of its own upload here. The declaration stands below
  // `send`, but it has run before the first call.
  let settle = (_: Result<{ fileId: string }>) => {};
  await send('Сверь');
  await userEvent.keyboard('Здесь другое');
  settle(success({ fileId: FILE_ID }));
  await expect.poll(documentsSent).toEqual([[expect.stringContaining('Срок')]]);
  // The message goes to the chat it was written in, though another is open. The `{}` asks only
  // that there is a second part.
  expect(main.prompts).toMatchObject([{ sessionID: 'session-1', parts: [{ text: 'Сверь' }, {}] }]);
  await expect.element(messageField).toHaveValue('Здесь другое');

  await openChat('Отчёт');
  // When storing fails, the reader still hands the file over to be read directly. That road has to
  // refuse too, or the message would leave after all.
  main.answers.chatReadDocument = () => refusal('Нет места.');
  await send('Сверь ещё раз');
  settle(refusal('Нет места.'));
  await expect.element(page.getByText('Сообщение не отправлено и ждёт в своём чате')).toBeVisible();
  await userEvent.click(page.getByRole('button', { name: 'Открыть чат' }));
  await expect.element(messageField).toHaveValue('Сверь ещё раз');
  await expect.element(page.getByText('Не удалось отправить: «План.txt»: Нет места.').first()).toBeVisible();
  // Only the field has the words.
  await expect.element(page.getByRole('log').getByText('Сверь ещё раз')).not.toBeInTheDocument();
  expect(main.prompts).toHaveLength(1);
});

test('a temporary chat takes no file by any road, and says why', async () => {
  await openChats();
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('{Control>}{Shift>}N{/Shift}{/Control}');
  await expect.element(page.getByRole('heading', { name: 'Временный чат' })).toBeVisible();
  const why = page.getByText('Во временном чате файлы и картинки не прикрепляются');
  paste(plan());
  await expect.element(why).toBeVisible();
  // With the first notice gone, the next one can only come from the drag.
  await userEvent.click(page.getByRole('button', { name: 'Закрыть' }));
  await expect.element(why).not.toBeInTheDocument();
  drag('dragover', plan());
  await expect.element(why).toBeVisible();
  drag('drop', plan());
  await expect.element(page.getByRole('button', { name: 'Закрыть' })).toBeVisible();
  await userEvent.keyboard('Привет{Enter}');
  await expect.poll(documentsSent).toEqual([[]]);
  expect(main.received('chatStoreDocument')).toEqual([]);
});
