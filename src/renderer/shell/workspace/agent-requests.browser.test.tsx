/*
 * Runs the whole app in a browser against a fake bridge, to see how requests of the engine reach
 * the person and what becomes of a half-written answer. The first test fills the list of waiting
 * requests and resumes the event stream, so that they are found by asking the engine; the second
 * sends question events directly. The list is shared by both tests, so each empties it before it
 * opens the app.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { refusal, success } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';
import { session } from '../../testing/sample-chats.ts';

const dialog = page.getByRole('alertdialog');
const sidebar = page.getByRole('navigation', { name: 'Чаты' });

/** What the engine waits for, whoever listens. */
let waiting: readonly RelayedEvent[] = [];

function asked(type: string, chat: string, properties: object): RelayedEvent {
  return { type, sessionID: chat, directory: `/chats/${chat}`, properties: { sessionID: chat, ...properties } };
}
const toWrite = (id: string, path: string) =>
  asked('permission.asked', 'session-1', {
    id,
    permission: 'write',
    metadata: { filepath: path, resolvedPath: path, resolvedArea: 'elsewhere', resolvedGuards: [] },
  });

const openChats = () =>
  openApp({
    signedIn: true,
    answers: {
      chatListSessions: () => success([session('session-1', { title: 'Отчёт' }), session('session-2')]),
      chatPendingPermissions: () => success(waiting),
      chatReplyPermission({ permissionID }) {
        // An answered request leaves the list, so a later resume can't bring it back.
        waiting = waiting.filter(({ properties }) => properties.id !== permissionID);
        return success(null);
      },
    },
  });

test('what is asked during a gap in the event stream waits for the person, each in its chat and once', async () => {
  waiting = [];
  await openChats();
  await expect.element(page.getByRole('heading', { name: 'Отчёт' })).toBeVisible();
  const question = { question: 'Какой?', header: 'Выбор', custom: true };
  // No event goes out for these two: the window can learn of them only from the list, after the
  // stream resumes.
  waiting = [
    toWrite('per_1', '/srv/отчёт.md'),
    asked('question.asked', 'session-2', { id: 'que_1', questions: [question] }),
  ];
  // The second round lists the same requests again. Had it queued a second copy, a dialog would
  // still be there after the one click below.
  for (let gap = 0; gap < 2; gap += 1) {
    main.resumeEngineStream();
    await expect.element(dialog).toHaveTextContent('/srv/отчёт.md');
  }
  // The question belongs to a chat that isn't open, so a mark on its row stands in for the panel.
  const row = sidebar.getByRole('listitem').filter({ hasText: 'session-2' });
  await expect.element(row.getByRole('img', { name: 'Ассистент задал вопрос' })).toBeVisible();
  await userEvent.click(dialog.getByRole('button', { name: 'Разрешить один раз' }));
  await expect.element(dialog).not.toBeInTheDocument();
  expect(main.received('chatReplyPermission')).toMatchObject([{ permissionID: 'per_1', response: 'once' }]);
});

test('an answer in one’s own words outlives a turn that ends before it was given, and only then', async () => {
  waiting = [];
  await openChats();
  await expect.element(page.getByRole('heading', { name: 'Отчёт' })).toBeVisible();
  const panel = page.getByRole('region', { name: 'Вопрос ассистента' });
  const write = async (id: string, text: string) => {
    const questions = [{ question: 'Какой?', header: 'Выбор', custom: true }];
    main.event('question.asked', { id, sessionID: 'session-1', questions });
    await panel.getByRole('textbox').fill(text);
  };
  main.answers.chatReplyQuestion = ({ requestID }) => {
    // The event comes before the reply's own result, so the panel has to know already that this
    // answer is the person's.
    main.event('question.replied', { requestID });
    return success(null);
  };
  await write('que_given', 'Короткий');
  await userEvent.click(panel.getByRole('button', { name: 'Готово' }));
  await expect.element(panel).not.toBeInTheDocument();
  await write('que_ended', 'Подробный');
  // The turn ends with the answer unsent, and its text moves to the message field. The exact value
  // also shows that the first answer, which was given, left nothing there.
  main.event('session.idle');
  await expect.element(panel).not.toBeInTheDocument();
  await expect.element(messageField).toHaveValue('Подробный');

  // Somebody else was quicker.
  main.answers.chatReplyQuestion = ({ requestID }) => {
    // The same event as before, but the refusal that follows means the text wasn't taken, so it
    // has to come back.
    main.event('question.replied', { requestID });
    return refusal('Нет такого вопроса');
  };
  await messageField.fill('');
  await write('que_elsewhere', 'Опоздавший');
  await userEvent.click(panel.getByRole('button', { name: 'Готово' }));
  await expect.element(messageField).toHaveValue('Опоздавший');
  // However a question ended, nothing of its half-written answer stays in storage.
  expect(sessionStorage.getItem('orvanta.question-progress')).toBe('{}');
});
