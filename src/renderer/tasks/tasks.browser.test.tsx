/*
 * Runs the card and the screen in a browser against a fake bridge. The fake reads the shared list
 * of tasks at each call, so a test first replaces the list and then pushes a change, or sends a
 * command, to have it read anew. The list and the answers are set up again before each test.
 */
import '../theme.css';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { refusal, success } from '../../shared/result.ts';
import type { TaskBoard } from '../../shared/task-board.ts';
import { SidebarScope } from '../sidebar/sidebar.tsx';
import { main } from '../testing/fake-bridge.ts';
import { session } from '../testing/sample-chats.ts';
import { TasksCard } from './tasks-card.tsx';
import { TasksScreen } from './tasks-screen.tsx';

type Task = TaskBoard['scheduled'][number];
/**
 * The id equals the title, so that the fake can rebuild a task from its id alone and a test can
 * name it by what is shown.
 */
const task = (title: string, more: Partial<Task> = {}): Task => ({
  id: title,
  sessionID: 'Отчёты',
  title,
  schedule: 'каждый день в 9:00',
  status: 'active',
  statusLabel: 'активна',
  next: 'завтра в 09:00',
  last: 'запущена вчера в 09:00',
  expires: 'действует до 7 января в 09:00',
  actions: ['stop'],
  ...more,
});
/**
 * With no next run the card falls back to the last one.
 */
const EXPIRED: Partial<Task> = {
  status: 'expired',
  statusLabel: 'истекла',
  next: null,
  expires: null,
  actions: ['extend', 'remove'],
};

let tasks: Task[];
const button = (name: string | RegExp) => page.getByRole('button', { name });
const row = (title: string) => page.getByRole('listitem').filter({ hasText: title });

beforeEach(() => {
  tasks = [task('Сводка'), task('Почта', { ...EXPIRED, sessionID: 'Письма' })];
  main.reset({
    answers: {
      chatTaskBoard: () => ({ scheduled: tasks }),
      chatScheduledTasks: (chatId) => tasks.filter(({ sessionID }) => sessionID === chatId),
      chatScheduledTaskCommand({ id, command }) {
        // Extending swaps the task for a fresh active one, with the default chat as well. Any
        // other command drops the first task of the list, whichever id it names.
        tasks = command === 'extend' ? tasks.map((each) => (each.id === id ? task(id) : each)) : tasks.slice(1);
        return success(null);
      },
    },
  });
});

test('the tasks of a chat stand beside it, change with it, and can be ended there', async () => {
  await render(
    <SidebarScope>
      <TasksCard chatId="Отчёты" />
    </SidebarScope>,
  );
  await expect.element(row('Сводка')).toHaveTextContent('следующий раз завтра в 09:00 · действует до 7 января');
  main.answers.chatScheduledTaskCommand = () => refusal('Gone');
  // The second click of the pair has a detail of 2, which TaskActions ignores; hence one command
  // below, which is refused.
  await userEvent.dblClick(button('Остановить'));
  expect(main.received('chatScheduledTaskCommand')).toHaveLength(1);
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не получилось. Попробуйте ещё раз.');
  tasks = [task('Сводка', { ...EXPIRED }), task('Архив')];
  main.push('chatScheduledTasksChanged');
  await expect.element(row('Архив')).toBeVisible();
  // The texts come from two neighbouring paragraphs, and text content joins them without a space.
  await expect.element(row('Сводка')).toHaveTextContent('истекла' + 'запущена вчера');
  tasks = [];
  main.push('chatScheduledTasksChanged');
  await expect.element(page.getByRole('region', { name: 'Задачи чата' })).not.toBeInTheDocument();
});

test('all tasks stand under their chats, are searched by either name, and take one command at a time', async () => {
  tasks.push(task('Чужая', { sessionID: 'elsewhere' }), task('Сбой', { status: 'failed', actions: ['remove'] }));
  await render(
    <SidebarScope>
      <TasksScreen
        activeId={null}
        sessions={[session('Отчёты'), session('Письма')]}
        titleOf={({ id }) => id}
        onOpen={() => {}}
        onClose={() => {}}
      />
    </SidebarScope>,
  );
  // Four tasks are on the board, but "elsewhere" isn't among the sessions, which leaves three.
  await expect.element(page.getByRole('radio', { name: 'Все · 3' })).toBeChecked();
  await expect.element(page.getByRole('region', { name: 'Отчёты' })).toHaveTextContent(/Сводка.*Сбой/);
  // The search field has the focus from the start. The space is trimmed and case doesn't matter;
  // "Почта" is found by its chat "Письма", not by its own title.
  await userEvent.keyboard(' ПИСЬ');
  await expect.element(row('Почта')).toBeVisible();
  expect(row('Сводка').query()).toBeNull();
  await userEvent.keyboard('{Escape}');
  // Two need attention: "Почта" has expired and "Сбой" has failed.
  await userEvent.click(page.getByRole('radio', { name: 'Требуют внимания · 2' }));
  expect(row('Сводка').query()).toBeNull();

  let answer = () => {};
  // Taken before it is replaced, because the new answer hands over to it.
  const { chatScheduledTaskCommand } = main.answers;
  main.answers.chatScheduledTaskCommand = async (command) => {
    // Holds the command open until the test calls answer, so that the next press meets a busy
    // task.
    await new Promise<void>((resolve) => (answer = resolve));
    return chatScheduledTaskCommand?.(command) ?? refusal('Gone');
  };
  await userEvent.click(button('Продлить'));
  // Force presses without waiting for the button to become enabled, which it isn't while the
  // extension is under way.
  await userEvent.click(row('Почта').getByRole('button', { name: 'Убрать' }), { force: true });
  answer();
  // Extended, it is active again, and the attention filter no longer lets it through.
  await expect.element(row('Почта')).not.toBeInTheDocument();
  expect(main.received('chatScheduledTaskCommand')).toEqual([{ sessionID: 'Письма', id: 'Почта', command: 'extend' }]);

  // The list is empty here too, yet the alert must stand in place of the text for no tasks.
  main.answers.chatTaskBoard = () => ({ scheduled: [], isUnreadable: true });
  main.push('chatScheduledTasksChanged');
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Задачи не удалось прочитать/);
  expect(page.getByText('Задач по расписанию нет.').query()).toBeNull();
});
