/*
 * Checks the screen of all chats in the running app, with the answers of the main process faked
 * per test. `openScreen` starts the app, opens the screen and waits for the search field; the
 * small helpers then find rows by title and read back what is listed and chosen. Several tests
 * refuse part of the work, at once or later, to see which chats come back and what the notice
 * says. Others cover the way out by Escape and the list when the server can't be reached.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeAnswers } from '../../../bridge/fake-main-process.ts';
import type { ThreadView } from '../../../contract/threads.ts';
import { refusal, success } from '../../../shared/result.ts';
import { openAllChats } from '../../cover/cover-store.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';
import { session, thread } from '../../testing/sample-chats.ts';

const screen = page.getByRole('main', { name: 'Все чаты' });
const list = screen.getByRole('list', { name: 'Список чатов' });
const search = screen.getByRole('searchbox');
const box = (title: string) => list.getByRole('checkbox', { name: `Выбрать «${title}»` });
/**
 * The exact name matters: «Удалить…» raises the question and «Удалить» confirms it, and a loose
 * match would confuse the two.
 */
const press = (name: string | RegExp) => userEvent.click(page.getByRole('button', { name, exact: true }));
/**
 * Each row has one button, its title, since the checkbox has another role; the result follows the
 * order on the page.
 */
const titles = () =>
  list
    .getByRole('button')
    .elements()
    .map((row) => row.textContent);
/**
 * Gives the labels of the checkboxes, such as «Выбрать «Чат 3»», not the bare titles.
 */
const chosen = () =>
  list
    .getByRole('checkbox', { checked: true })
    .elements()
    .map((one) => one.getAttribute('aria-label'));

/**
 * A null cursor makes it the last page, so these items are the whole list.
 */
const pageOf = (items: ThreadView[]) => ({
  ...{ items, next_cursor: null, deleting: [], parked: [], waiting: [] },
  onServer: items.map(({ id }) => id),
});
/**
 * The times fall by one, 1000, 999, 998 and so on, so the latest activity comes first and the
 * chats stay in the order of their numbers.
 */
const threads = (count: number) =>
  Array.from({ length: count }, (_, index) => thread(`Чат ${index + 1}`, { last_turn_at: 1000 - index }));

async function openScreen(answers: FakeAnswers) {
  await openApp({ signedIn: true, answers, sessionStatus: success('idle') });
  // The app puts the focus in the message field when it opens; waiting for that keeps it from
  // taking the focus from the search field later.
  await expect.element(messageField).toHaveFocus();
  openAllChats();
  await expect.element(search).toHaveFocus();
}

test('of five chats deleted at once the one that stays is told, and chosen again', async () => {
  // Reassigned as chats are deleted, so that a list fetched afterwards no longer has them.
  let items = threads(6);
  await openScreen({
    chatListThreads: () => success(pageOf(items)),
    chatDeleteSession({ sessionID }) {
      // The third of five is refused, so the test also shows that the deletions after a failure go
      // on.
      if (sessionID === 'Чат 3') return refusal('busy');
      items = items.filter(({ id }) => id !== sessionID);
      return success(null);
    },
  });
  await userEvent.click(box('Чат 1'));
  // Shift stays down until it is released below; the click on «Чат 5» then selects the range from
  // the anchor «Чат 1», five chats.
  await userEvent.keyboard('{Shift>}');
  await userEvent.click(box('Чат 5'));
  await userEvent.keyboard('{/Shift}');
  await expect.element(screen.getByRole('status').getByText('Выбрано: 5')).toBeVisible();
  await press('Удалить…');
  await expect.element(page.getByRole('dialog', { name: 'Удалить 5 чатов?' })).toBeVisible();
  await press('Удалить');
  await expect.element(page.getByText('Не удалось удалить 1 из 5 чатов')).toBeVisible();
  await expect.poll(titles).toEqual(['Чат 3', 'Чат 6']);
  // Compares the whole list, so «Чат 6», which was never chosen, must not be chosen now.
  expect(chosen()).toEqual(['Выбрать «Чат 3»']);
  await expect.element(search).toHaveFocus();
});

test('250 chats whose archiving is refused all come back, with one notice', async () => {
  await openScreen({
    chatListThreads: () => success(pageOf(threads(250))),
    chatPatchThreads: ({ ids }) =>
      success({ results: ids.map((id) => ({ id, state: 'refused' as const, code: 'not_found' as const })) }),
  });
  // Choosing all takes the rows that are listed, so the full 250 have to be there first.
  await expect.poll(titles).toHaveLength(250);
  await press('Выбрать все');
  await press('Архивировать');
  await expect.element(page.getByText('Не удалось архивировать чаты')).toBeVisible();
  await expect.poll(titles).toHaveLength(250);
  await expect.element(page.getByText('В архиве: 250 чатов')).not.toBeInTheDocument();
  // 250 refusals in one answer must end in a single notice, not one for each chat.
  expect(page.getByText('Не удалось архивировать чаты').elements()).toHaveLength(1);
  // All at once: what this page hasn't handed over ends with it.
  expect(main.received('chatPatchThreads').map(({ ids }) => ids.length)).toEqual([250]);
});

test('one notice says how many chats were archived, however late the others are refused, and brings back those alone', async () => {
  // Holds the way to answer the archive request; it is replaced once that request comes in.
  let answer = () => {};
  await openScreen({
    chatListThreads: () => success(pageOf(threads(4))),
    chatPatchThreads: ({ ids, archived }) =>
      new Promise((resolve) => {
        const results = ids.map((id) => ({ id, state: 'queued' as const }));
        answer = () => resolve(success({ results }));
        // Only archiving is held back; bringing chats back is answered straight away.
        if (!archived) answer();
      }),
  });
  await expect.poll(titles).toHaveLength(4);
  await press('Выбрать все');
  await press('Архивировать');
  const notices = page.getByRole('region', { name: /^Уведомления/ });
  // Anchored at both ends, so the region must hold this notice and nothing else.
  await expect.element(notices).toHaveTextContent(/^В архиве: 4 чатаВернуть$/);
  const refuse = (threadId: string) =>
    main.push('chatThreadRefused', { threadId, code: 'not_found', fields: ['archived'] });
  // This refusal comes while the request itself is still unanswered: 4 archived become 3, and the
  // same notice changes.
  refuse('Чат 1');
  await expect.element(notices).toHaveTextContent(/^В архиве: 3 чатаНе удалось архивировать чаты: 1 из 4Вернуть$/);
  // Now the request is answered as queued for all four, the refused «Чат 1» included; the next
  // refusal must still count from 3 to 2 and not start again at 4.
  answer();
  refuse('Чат 3');
  await expect.element(notices).toHaveTextContent(/^В архиве: 2 чатаНе удалось архивировать чаты: 2 из 4Вернуть$/);
  await expect.poll(titles).toEqual(['Чат 1', 'Чат 3']);
  await userEvent.click(notices.getByRole('button', { name: 'Вернуть' }));
  await expect.poll(titles).toHaveLength(4);
  // Undoing names the two chats that are still archived; the refused ones are back already.
  expect(main.received('chatPatchThreads').at(-1)).toEqual({ ids: ['Чат 2', 'Чат 4'], archived: false });
});

test('the screen stays when the open chat is deleted there, and Escape leaves it step by step', async () => {
  // The later `updatedAt` puts «Отчёт» first.
  const local = [session('Отчёт', { updatedAt: 2 }), session('Письмо', { updatedAt: 1 })];
  await openScreen({ chatListSessions: () => success(local), chatListThreads: () => refusal('unreachable') });
  await expect.element(screen.getByText('Нет связи с сервером — показаны чаты этого компьютера')).toBeVisible();
  await expect.poll(titles).toEqual(['Отчёт', 'Письмо']);
  await userEvent.click(list.getByRole('button', { name: 'Отчёт' }));
  await expect.element(page.getByRole('heading', { name: 'Отчёт' })).toBeVisible();

  openAllChats();
  // The chat opened just before is the one deleted, and the list read below shows that the screen
  // has outlived it.
  await userEvent.click(box('Отчёт'));
  await press('Удалить…');
  await press('Удалить');
  await expect.element(page.getByText('Чат удалён')).toBeVisible();
  await expect.poll(titles).toEqual(['Письмо']);

  await userEvent.click(box('Письмо'));
  await userEvent.click(search);
  // The first Escape empties the search field and goes no further.
  await userEvent.keyboard('письмо{Escape}');
  await expect.element(search).toHaveValue('');
  // The second leaves choosing, which the press on the checkbox had switched on; the third, below,
  // closes the screen.
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('button', { name: 'Выбрать', exact: true })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen).not.toBeInTheDocument();
  expect(main.received('chatDeleteSession')).toHaveLength(1);
});

test('without the server, the chats that are known are searched, put in order and archived all the same', async () => {
  const local = [session('Письмо'), session('План отпуска')];
  await openScreen({
    chatListSessions: () => success(local),
    chatListThreads: () =>
      success({ ...pageOf([thread('План'), thread('Смета')]), onServer: ['План', 'План отпуска'] }),
    chatPatchThread: () => success({ state: 'queued' }),
  });
  // «План отпуска» is on the server by `onServer` but not among the items, so it isn't listed yet;
  // «Письмо» is unknown to the server and is shown from this device.
  await expect.poll(titles).toEqual(['План', 'Смета', 'Письмо']);
  // Replaced after the first list has come, so the search has to make do with what is known by
  // then.
  main.answers.chatListThreads = () => refusal('unreachable');
  await userEvent.keyboard('план');
  await expect.element(screen.getByText('Нет связи с сервером — список может быть неактуален')).toBeVisible();
  // «План» comes from the list fetched earlier and «План отпуска» from the sessions of this
  // device.
  await expect.poll(titles).toEqual(['План', 'План отпуска']);
  await userEvent.click(box('План отпуска'));
  await press('Архивировать');
  // The queued change takes the chat out of the active list although the list can't be fetched
  // again.
  await expect.poll(titles).toEqual(['План']);
});
