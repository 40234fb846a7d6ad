/*
 * Runs the app against a fake bridge and checks the notices of scheduled tasks and of messages
 * held up by their files. The helpers find rows, marks and buttons by role and name; each test
 * then brings about a notice and follows its button to the chat.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { refusal, success } from '../../../../shared/result.ts';
import type { TablesWait } from '../../../../shared/tables-wait.ts';
import type { TaskNotice } from '../../../../shared/task-board.ts';
import { main } from '../../../testing/fake-bridge.ts';
import { messageField } from '../../../testing/message-field.ts';
import { openApp } from '../../../testing/open-app.tsx';
import { session } from '../../../testing/sample-chats.ts';

const SESSIONS = [session('session-1', { title: 'Отчёт' }), session('session-2', { title: 'Письмо' })];
const row = (title: string) => page.getByRole('navigation', { name: 'Чаты' }).getByRole('button', { name: title });
/**
 * Without a name it matches whatever image the row has, so a test can also check that there is no
 * mark at all.
 */
const mark = (title: string, name?: string) =>
  page
    .getByRole('listitem')
    .filter({ hasText: title })
    .getByRole('img', name === undefined ? {} : { name });
const heading = (name: string) => page.getByRole('heading', { name });
const button = (name: string) => page.getByRole('button', { name });

/**
 * A test's own answers are spread last and win over the default list.
 */
const openChats = (answers: typeof main.answers = {}) =>
  openApp({
    signedIn: true,
    sessionStatus: success('idle'),
    answers: { chatListSessions: () => success(SESSIONS), ...answers },
  });

test('a task tells what it does wherever the person is, and leads to its chat or goes on longer', async () => {
  // Taken one by one: the first extension is refused, the second succeeds.
  const outcomes = [refusal('Нет связи.'), success([])];
  await openChats({ chatScheduledTaskCommand: () => outcomes.shift() as never });
  await expect.element(heading('Отчёт')).toBeVisible();
  const notice: TaskNotice = {
    kind: 'completed',
    sessionID: 'session-2',
    taskId: 't1',
    heading: 'Сводка',
    text: 'Готова',
  };
  main.push('chatTaskNotice', notice);
  await expect.element(mark('Письмо')).toHaveAccessibleName('Новый ответ');
  await userEvent.click(button('Открыть чат'));
  await expect.element(heading('Письмо')).toBeVisible();

  // Its request stands in the chat that is open.
  main.push('chatTaskNotice', { ...notice, kind: 'awaiting-permission', heading: 'Ждёт разрешения' });
  // In the order of the outcomes above: failure, then success.
  for (const told of ['Не удалось продлить задачу. Попробуйте ещё раз в правой панели.', 'Задача продлена']) {
    main.push('chatTaskNotice', { ...notice, kind: 'expiring' });
    // The one before may still be on its way out.
    await userEvent.click(button('Продлить').first());
    await expect.element(page.getByText(told)).toBeVisible();
  }
  // Index 1 is the second request, the one that succeeded.
  expect(main.received('chatScheduledTaskCommand')[1]).toEqual({ sessionID: 'session-2', id: 't1', command: 'extend' });
  // The chat was open when the later notices came, so none of them marked it unread.
  await expect.element(mark('Письмо', 'Новый ответ')).not.toBeInTheDocument();
  // Checked after later toasts have been seen, so this one isn't merely late.
  await expect.element(page.getByText('Ждёт разрешения')).not.toBeInTheDocument();
});

test('a message that waits for a decision about its files is found again from any other chat', async () => {
  const status: TablesWait = { stage: 'refused', tables: [{ title: 'Продажи', why: 'Разные колонки.' }] };
  await openChats({
    // Never settles, so the prompt stays under way for the whole test.
    chatPrompt: () => new Promise(() => {}),
    chatTablesWaitStatus: () => status,
  });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Сколько?{Enter}');
  const card = page.getByText('Разные колонки.');
  await expect.element(card).toBeVisible();
  // While its chat is open, the card alone asks for the decision.
  await expect.element(button('Открыть чат')).not.toBeInTheDocument();

  await userEvent.click(row('Письмо'));
  await expect.element(mark('Отчёт')).toHaveAccessibleName('Сообщение ждёт вашего решения о файлах');
  await userEvent.click(button('Открыть чат'));
  await expect.element(heading('Отчёт')).toBeVisible();
  // Cancelling from the card's region settles the decision, and the mark must go with it.
  await userEvent.click(page.getByRole('region', { name: /решения/ }).getByRole('button', { name: 'Отменить' }));
  await expect.element(mark('Отчёт')).not.toBeInTheDocument();
});
