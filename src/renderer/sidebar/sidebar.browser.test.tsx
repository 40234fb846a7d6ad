/*
 * Runs the sidebar in a browser against the fake `main` bridge. A test sets what the bridge
 * answers, renders the whole sidebar in `Window` or a single hook under `SidebarScope`, then
 * changes the answers or pushes engine events and waits for what comes of it. `sessions` is
 * shared: the answer set before each test reads it when called, so a new array shows up with the
 * next read of the list, which an event has to bring about.
 */
import '../theme.css';
import { focusManager, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import type { ThreadGroupView } from '../../contract/thread-groups.ts';
import type { LocalSession } from '../../shared/engine-session.ts';
import type { EngineStatus } from '../../shared/engine-state.ts';
import { refusal, success } from '../../shared/result.ts';
import { SidebarFooter } from '../shell/footer/sidebar-footer.tsx';
import { main } from '../testing/fake-bridge.ts';
import { session, thread } from '../testing/sample-chats.ts';
import { useThreadGroups } from './queries/chat-groups.ts';
import { refreshServerThreads } from './queries/list-refresh.ts';
import { useOwnDevice } from './queries/local-sessions.ts';
import { useServerThreads } from './queries/server-threads.ts';
import { Sidebar, SidebarScope } from './sidebar.tsx';

/** What the engine lists. */
let sessions: LocalSession[];
const list = page.getByRole('navigation', { name: 'Чаты' });
/**
 * Read from the DOM at each call and in document order, so that `expect.poll` sees the rows as
 * they stand, sorting included.
 */
const titles = () => [...list.element().querySelectorAll('[data-session-id]')].map((row) => row.textContent);
const mark = (chat: string, name: string) =>
  list.getByRole('listitem').filter({ hasText: chat }).getByRole('img', { name });

beforeEach(() => {
  sessions = [];
  main.reset({ answers: { chatListSessions: () => success(sessions) } });
});

/**
 * Holds the open chat as the app around the sidebar would, beginning with 'b'. `begun` wins over
 * it, which lets a test open a chat that the list doesn't have yet.
 */
function Window({ engine, begun = null }: { engine: EngineStatus; begun?: string | null }) {
  const [openId, setOpenId] = useState<string | null>('b');
  const state = { status: engine, reason: null };
  return (
    <SidebarScope>
      <Sidebar
        activeId={begun ?? openId}
        engine={state}
        onOpen={(target) => setOpenId(target.kind === 'local' ? target.session.id : null)}
        onNewChat={() => setOpenId(null)}
        onNewChatIn={() => setOpenId(null)}
        onOpenPreset={() => {}}
        onActiveGone={() => setOpenId(null)}
        footer={<SidebarFooter engine={state} account={<button type="button">Аккаунт</button>} />}
      />
    </SidebarScope>
  );
}

/**
 * One chat per character, each older than the one before: 'abc' gives a, b and c with 100, 99 and
 * 98, so they are listed in the order written.
 */
const chats = (ids: string) => [...ids].map((id, index) => session(id, { updatedAt: 100 - index }));
/**
 * The session id goes both on the event and into its properties; extra properties come last and
 * could replace it there.
 */
const tell = (sessionID: string, type: string, properties: object = {}) =>
  main.push('chatEngineEvent', { type, sessionID, directory: null, properties: { sessionID, ...properties } });

test('the chats of this device stand there newest first, and stay as the engine has them', async () => {
  // 'part' has a parent, so it must not show up among the root chats expected below.
  sessions = [session('old', { updatedAt: 1 }), session('part', { parentID: 'old' }), session('new', { updatedAt: 2 })];
  const window = await render(<Window engine="starting" />);
  await expect.element(page.getByRole('status')).toHaveTextContent('Запуск ассистента…');
  // The list is asked for once the engine is ready, not while it starts.
  expect(main.received('chatListSessions')).toHaveLength(0);
  await window.rerender(<Window engine="ready" />);
  await expect.poll(titles).toEqual(['new', 'old']);

  // With 3 against 2 the renamed chat moves to the top. The new array alone changes nothing on
  // screen; the event below makes the list be read again.
  sessions = [session('old', { title: 'Отчёт', updatedAt: 3 }), session('new', { updatedAt: 2 })];
  tell('old', 'session.updated');
  await expect.poll(titles).toEqual(['Отчёт', 'new']);
  // Leaving 'ready' turns the query off, but the rows it had must stay.
  await window.rerender(<Window engine="restarting" />);
  expect(titles()).toEqual(['Отчёт', 'new']);
});

test('a row tells what its chat does while another is open', async () => {
  sessions = chats('abc');
  await render(<Window engine="ready" />);
  await expect.poll(titles).toHaveLength(3);
  // Both 'a' and the open chat 'b' get to work and finish, so that 'a' earns its mark for a new
  // answer while 'b' is the one being looked at.
  for (const id of 'ab') tell(id, 'session.status', { status: { type: 'busy' } });
  await expect.element(mark('a', 'Работает')).toBeVisible();
  for (const id of 'ab') tell(id, 'session.idle');
  tell('c', 'session.error', { error: { name: 'ProviderError' } });
  await expect.element(mark('c', 'Ответ прервался ошибкой')).toBeVisible();
  await expect.element(list.getByRole('button', { name: 'b', exact: true })).toHaveAttribute('aria-current', 'true');
  await expect.element(mark('a', 'Новый ответ')).toBeVisible();
  await list.getByRole('button', { name: 'a', exact: true }).click();
  await expect.element(list.getByRole('button', { name: 'a', exact: true })).toHaveAttribute('aria-current', 'true');
});

test('a chat that has just begun comes into sight as soon as it is listed', async () => {
  // Long enough to scroll: with 'chat 59' in view the top is out of sight, and that is where the
  // new chat lands, its 200 being above the highest 100.
  sessions = Array.from({ length: 60 }, (_, index) => session(`chat ${index}`, { updatedAt: 100 - index }));
  const window = await render(<Window engine="ready" />);
  await expect.poll(titles).toHaveLength(60);
  list.getByRole('button', { name: 'chat 59', exact: true }).element().scrollIntoView();
  // The chat is open before the list knows it, so scrolling to it has to wait for its row.
  await window.rerender(<Window engine="ready" begun="new" />);
  sessions = [session('new', { updatedAt: 200 }), ...sessions];
  tell('new', 'session.created');
  await expect.element(list.getByRole('button', { name: 'new', exact: true })).toBeInViewport();
});

test('a list that can’t be read is not an empty one', async () => {
  main.answers.chatListSessions = () => refusal('gone');
  await render(<Window engine="ready" />);
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось прочитать чаты');
  // The sections' wrapper is hidden while a failed first read leaves no rows, so nothing claims
  // that there are no chats.
  await expect.element(page.getByText('Здесь появятся ваши чаты')).not.toBeVisible();
  main.answers.chatListSessions = () => success([]);
  await page.getByRole('button', { name: 'Повторить' }).click();
  await expect.element(list).toHaveTextContent('Здесь появятся ваши чаты');
});

test('groups keep their order and outlive a failure, and the device is asked for once', async () => {
  const group = (position: number): ThreadGroupView => ({
    ...{ id: `${position}`, name: 'Работа', color: 'gray', created_ms: 0 },
    position,
  });
  // An empty device id is still an answer: `device` goes from null to '' below, and must not be
  // asked for again.
  main.answers = { chatThreadGroups: () => refusal('unreachable'), chatDeviceId: () => '' };
  const { result, act } = await renderHook(
    () => ({ ...useThreadGroups(), device: useOwnDevice(), cache: useQueryClient() }),
    { wrapper: SidebarScope },
  );
  expect(result.current).toMatchObject({ groups: [], loaded: false, failed: false, device: null });
  await vi.waitFor(() => expect(result.current).toMatchObject({ failed: true, device: '' }));
  // Given out of order on purpose; the hook has to sort them by position.
  main.answers.chatThreadGroups = () => success([3, 0, 1].map(group));
  await act(() => refreshServerThreads(result.current.cache));
  await vi.waitFor(() => expect(result.current.groups.map(({ position }) => position)).toEqual([0, 1, 3]));
  main.answers.chatThreadGroups = () => refusal('unreachable');
  await act(() => refreshServerThreads(result.current.cache));
  // The third call is the refused one. Waiting for it keeps the check below from passing on the
  // state before it.
  await vi.waitFor(() => expect(main.received('chatThreadGroups')).toHaveLength(3));
  // A refusal after a success leaves `failed` false, since the groups read earlier are still there
  // to show.
  expect(result.current).toMatchObject({ loaded: true, failed: false });
  expect(main.received('chatDeviceId')).toHaveLength(1);
});

test('while another list of the server is on its way, the one before stays', async () => {
  main.answers = {
    // The chat's id repeats the query, which tells whose answer is on show.
    chatListThreads: (query) =>
      success({
        items: [thread(query?.q ?? 'all')],
        next_cursor: null,
        onServer: [],
        deleting: [],
        parked: [],
        waiting: [],
      }),
  };
  const { result, rerender } = await renderHook(
    (q?: string) => useServerThreads({ section: 'all', q }, { keepPrevious: true }),
    { wrapper: SidebarScope },
  );
  const shown = () => [result.current.data?.pages[0]?.items[0]?.id, result.current.isPlaceholderData];
  await expect.poll(shown).toEqual(['all', false]);
  await rerender('отчёт');
  // Checked without polling, right after the query changed: the old item stays, marked as a
  // placeholder.
  expect(shown()).toEqual(['all', true]);
  await expect.poll(shown).toEqual(['отчёт', false]);
});

test('lists that follow the focus follow the window’s, not whether it can be seen', async () => {
  await renderHook(useThreadGroups, { wrapper: SidebarScope });
  const focusedAfter = (type: string) => {
    dispatchEvent(new Event(type));
    return focusManager.isFocused();
  };
  // The page can be seen throughout, yet 'visibilitychange' after 'blur' leaves the focus lost;
  // 'focus' brings it back.
  expect(['blur', 'visibilitychange', 'focus'].map(focusedAfter)).toEqual([false, false, true]);
});
