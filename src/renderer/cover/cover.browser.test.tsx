/*
 * Drives the whole app in a browser, with `main` answering for the other side of the bridge, and
 * checks how the screens over the chat open, close and hand back the focus. The tests enter
 * through the sidebar or the store's openers, then look at which chat is shown and what has the
 * focus. Where timing matters, a reply is held back or the engine's state is changed between two
 * clicks. The last test checks the store alone, through its hook.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { refusal, success } from '../../shared/result.ts';
import { main } from '../testing/fake-bridge.ts';
import { messageField } from '../testing/message-field.ts';
import { openApp } from '../testing/open-app.tsx';
import { session, thread } from '../testing/sample-chats.ts';
import {
  closeCover,
  openAllChats,
  openDashboards,
  openMyFiles,
  openMyFilesAt,
  openPresetScreen,
  openTasks,
  useOpenCover,
} from './cover-store.ts';

const sidebar = page.getByRole('navigation', { name: 'Чаты' });
const button = (name: string | RegExp) => page.getByRole('button', { name });
const files = page.getByRole('main', { name: 'Файлы' });
const chatListSessions = () => success([session('Отчёт', { updatedAt: 2 }), session('Письмо')]);

test('a screen lies over the chat until it is left by key, by its button or for a chat', async () => {
  await openApp({ signedIn: true, answers: { chatListSessions }, sessionStatus: success('idle') });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Половина');
  await userEvent.click(button('Файлы'));
  await expect.element(files.getByRole('searchbox')).toHaveFocus();
  // The first Escape is used up by the search, which it empties; it takes the second to leave the
  // screen.
  await userEvent.keyboard('план{Escape}');
  await expect.element(files.getByRole('searchbox')).toHaveValue('');
  await userEvent.keyboard('{Escape}');
  await expect.element(files).not.toBeInTheDocument();
  // The button is still in the page, so it gets the focus back; the message field is the fallback.
  await expect.element(button('Файлы')).toHaveFocus();

  // The open chat, another one, a new one, and one whose notice was clicked.
  const leave = [
    () => userEvent.click(sidebar.getByRole('button', { name: 'Отчёт' })),
    () => userEvent.click(sidebar.getByRole('button', { name: 'Письмо' })),
    () => userEvent.click(button(/^Новый чат/)),
    async () => {
      // The push names no chat: the app asks for it afterwards, so the answer has to be in place
      // before the push.
      main.answers.chatTakeTaskOpen = () => 'Отчёт';
      main.push('chatTaskOpen');
    },
  ];
  for (const go of leave) {
    await userEvent.click(button('Задачи'));
    await expect.element(page.getByText('Задач по расписанию нет.')).toBeVisible();
    await go();
    await expect.element(messageField).toHaveFocus();
    await expect.element(page.getByText('Задач по расписанию нет.')).not.toBeInTheDocument();
  }
  // The text typed at the start has outlasted all the screens and the changes of chat in between.
  await expect.element(messageField).toHaveValue('Половина');

  // No button opened the screen this time, so going back ends in the message field.
  openMyFilesAt('Продажи');
  await expect.element(files.getByRole('searchbox')).toHaveValue('Продажи');
  await userEvent.click(button('Назад'));
  await expect.element(messageField).toHaveFocus();
});

test('the sidebar of a narrow window makes room for the chat that is chosen in it', async () => {
  const { innerWidth: width, innerHeight: height } = window;
  // The window is shared with the tests that follow, so its size is put back even when this test
  // fails.
  onTestFinished(() => page.viewport(width, height));
  await page.viewport(700, 800);
  await openApp({ signedIn: true, answers: { chatListSessions }, sessionStatus: success('idle') });
  await expect.element(messageField).toHaveFocus();
  // The second `Письмо` is the chat that is open already: the sidebar has to close although the
  // chat doesn't change.
  for (const chat of ['Письмо', 'Письмо', 'Отчёт']) {
    await userEvent.click(button('Показать боковую панель'));
    await userEvent.click(sidebar.getByRole('button', { name: chat }));
    await expect.element(sidebar).not.toBeInTheDocument();
    await expect.element(page.getByRole('heading', { name: chat })).toBeVisible();
    await expect.element(messageField).toHaveFocus();
  }
});

test('who has just sent the first message of a chat stays on the screen that they went to', async () => {
  // Does nothing until the app asks for a session; from then on it lets that request finish.
  let make = () => {};
  const created = { id: 'session-1', directory: '/chats', workingDirectory: null, resolvedWorkingDirectory: null };
  await openApp({
    signedIn: true,
    answers: {
      async chatCreateSession() {
        await new Promise<void>((resolve) => (make = resolve));
        return success({ ...created, title: null });
      },
    },
  });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Привет{Enter}');
  await userEvent.click(button('Файлы'));
  make();
  // The prompt goes out once the session exists, so the chat has its id by now. It went from null
  // to an id, which `CoverScreen` doesn't take for a change of chat; checking the focus before
  // this wait would prove nothing.
  await expect.poll(() => main.prompts.length).toBe(1);
  await expect.element(files.getByRole('searchbox')).toHaveFocus();
});

test('a dashboard of this device waits for the chats: none is opened as another device’s', async () => {
  const dashboard = { id: 'sales', kind: 'dashboard' as const, title: 'Продажи', headVersion: 1 };
  const chatArtifacts = () => success([{ ...dashboard, sourceThreadId: 'Отчёт', createdAtMs: 0, updatedAtMs: 0 }]);
  // While the engine is idle no chats are listed, so the source of the dashboard can't be told
  // from a chat of another device.
  await openApp({ signedIn: true, engine: 'idle', answers: { chatArtifacts, chatListSessions } });
  await expect.element(button('Повторить')).toHaveFocus();
  openDashboards();
  await userEvent.click(button('Продажи'));
  await expect.element(page.getByText('Чат пока не открыть')).toBeVisible();
  main.pushEngine('ready');
  // The second click has to wait for the listed chat, or it could meet the same notice again.
  await expect.element(sidebar.getByRole('button', { name: 'Отчёт' })).toBeVisible();
  await userEvent.click(page.getByRole('main', { name: 'Дашборды' }).getByRole('button', { name: 'Продажи' }));
  await expect.element(messageField).toHaveFocus();
  await expect.element(page.getByRole('heading', { name: 'Отчёт' })).toBeVisible();
});

test('a dashboard opens beside its chat on another device, and beside the open one when its own is gone', async () => {
  const dashboard = { kind: 'dashboard' as const, headVersion: 1, createdAtMs: 0, updatedAtMs: 0 };
  await openApp({
    signedIn: true,
    sessionStatus: success('idle'),
    answers: {
      chatListSessions,
      chatArtifacts: () =>
        success([
          { ...dashboard, id: 'sales', title: 'Продажи', sourceThreadId: 'gone' },
          { ...dashboard, id: 'stock', title: 'Склад', sourceThreadId: 'far' },
        ]),
      chatRemoteMessages: () => success([]),
      // Neither source is among the listed sessions. The probe finds `far` and refuses `gone`,
      // which gives the two cases of this test.
      chatProbeThread: (id) =>
        id === 'far' ? success(thread('far', { info: { title: 'Запасы' } })) : refusal('not_found'),
    },
  });
  await userEvent.click(sidebar.getByRole('button', { name: 'Отчёт' }));
  const open = async (title: string) => {
    openDashboards();
    await userEvent.click(page.getByRole('main', { name: 'Дашборды' }).getByRole('button', { name: title }));
    // `exact` is needed because names match by part otherwise, and `Дашборды` contains `Дашборд`.
    await expect
      .element(page.getByRole('complementary', { name: 'Дашборд', exact: true }).getByText(title).first())
      .toBeVisible();
  };
  await open('Продажи');
  await expect.element(page.getByRole('heading', { name: 'Отчёт' })).toBeVisible();
  await open('Склад');
  // `Запасы` is the title from the probed thread, not that of the dashboard, so the heading proves
  // that the chat itself has changed.
  await expect.element(page.getByRole('heading', { name: 'Запасы' })).toBeVisible();

  // Whoever looks for another chat leaves what stands beside this one.
  openAllChats();
  await expect.element(page.getByRole('main', { name: 'Все чаты' })).toBeVisible();
  // With the list out of the way, a pane that had merely been covered would show again.
  closeCover();
  await expect.element(page.getByRole('complementary', { name: 'Дашборд', exact: true })).not.toBeInTheDocument();
});

test('one screen at a time is wanted', async () => {
  const { result, act } = await renderHook(() => useOpenCover());
  const openers = [openAllChats, openDashboards, openTasks, openMyFiles, () => openPresetScreen('law'), closeCover];
  const seen: unknown[] = [];
  for (const open of openers) {
    await act(open);
    // Nothing is closed between the openers, so each has to replace the screen before it. After
    // `closeCover` the cover is null, which reads as undefined here.
    seen.push(result.current?.screen);
  }
  expect(seen).toEqual(['chats', 'dashboards', 'tasks', 'files', 'preset', undefined]);
});
