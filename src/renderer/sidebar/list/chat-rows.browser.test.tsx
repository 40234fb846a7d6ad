/*
 * Runs the sidebar's sections, chords, menus and archive dialog in a real browser against a fake
 * bridge. The bridge's answers read and change the module's `sessions` and `threads`, so an action
 * in the page alters this small backend and the next read shows the result. Most expectations go
 * through `titles`, which folds the three sections into one string: `ab||cde` means a and b
 * pinned, an empty group, and c, d and e below. Each test starts from that state, which
 * `beforeEach` builds anew and waits for.
 */
import '../../theme.css';
import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ThreadView } from '../../../contract/threads.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { Toaster } from '../../kit/toaster.tsx';
import { useLiveStore } from '../../live/live-provider.tsx';
import { main } from '../../testing/fake-bridge.ts';
import { session, thread } from '../../testing/sample-chats.ts';
import { refreshServerThreads } from '../queries/list-refresh.ts';
import { useLocalSessions } from '../queries/local-sessions.ts';
import { inSection } from '../queries/thread-sections.ts';
import { SidebarSections } from '../sections/sidebar-sections.tsx';
import { SidebarScope } from '../sidebar.tsx';
import { olderOnServer, useArchiveManyDialog } from './archive-many-dialog.tsx';
import { ChatChords } from './chat-chords.ts';
import { ChatRowsScope } from './chat-rows.tsx';
import { RowMenuEnvContext } from './row-actions.ts';
import { createVisibleOrder } from './visible-order.ts';

/** What the engine and the server have. The last chat is another device's. */
let sessions: LocalSession[];
let threads: ThreadView[];
/**
 * Set by `Lists` while it renders, since refreshing needs the query client that only a component
 * can reach.
 */
let refresh: () => void;
const fork = vi.fn<(row: { readonly id: string }) => void>();
const env = { composeMarkdown: async () => '', fork };

/**
 * A date without a time is parsed as UTC, so the moment is the same in each time zone.
 */
const OLD = Date.parse('2020-01-01');

/**
 * Changes only what the fake server holds; the page learns of it at its next read. New objects are
 * made instead of altering those already handed out.
 */
function changeThread(id: string, change: Partial<ThreadView>): void {
  threads = threads.map((chat) => (chat.id === id ? { ...chat, ...change } : chat));
}

beforeEach(async () => {
  // The mock lives as long as the module, so calls from an earlier test would otherwise still be
  // counted.
  fork.mockClear();
  sessions = [...'abcd'].map((id) => session(id));
  // The index serves as age in milliseconds: a rested last at `OLD`, e at `OLD - 4`, which gives
  // the order a to e. Only a and b are pinned, at `OLD` and `OLD - 1`.
  threads = [...'abcde'].map((id, age) =>
    thread(id, { last_turn_at: OLD - age, pinned_at: 'ab'.includes(id) ? OLD - age : null }),
  );
  main.reset({
    answers: {
      chatListSessions: () => success(sessions),
      // Reads `threads` at each call, so a changed chat turns up in its new section. `onServer`
      // names archived chats too, though `items` leaves them out.
      chatListThreads({ section } = {}) {
        const items = threads.filter((chat) => inSection(chat, section) && chat.archived_at === null);
        return success({
          items,
          next_cursor: null,
          onServer: threads.map(({ id }) => id),
          deleting: [],
          parked: [],
          waiting: [],
        });
      },
      chatThreadGroups: () => success([{ id: 'g', name: 'Работа', color: 'blue', position: 0, created_ms: 0 }]),
      // An absent field means no change, while a null `group_id` is a value and takes the chat out
      // of its group. Archiving or moving to a group also unpins, and pinning or unpinning also
      // ends archiving.
      chatPatchThread({ id, patch: { pinned, archived, group_id, read } }) {
        if (pinned !== undefined) changeThread(id, { pinned_at: pinned ? OLD : null, archived_at: null });
        if (archived !== undefined) changeThread(id, { archived_at: archived ? OLD : null, pinned_at: null });
        if (group_id !== undefined) changeThread(id, { group_id, pinned_at: null });
        if (read !== undefined) changeThread(id, { unread: !read });
        return success({ state: 'applied' });
      },
      chatSetTitle({ sessionID, title }) {
        sessions = sessions.map((chat) => (chat.id === sessionID ? { ...chat, title } : chat));
        return success(null);
      },
    },
  });
  await render(
    <SidebarScope>
      <RowMenuEnvContext value={env}>
        <Lists />
      </RowMenuEnvContext>
      <Toaster />
    </SidebarScope>,
  );
  // Both the sessions and the threads must have arrived before a test acts on the rows.
  await expect.poll(titles).toBe('ab||cde');
});

function Lists() {
  const cache = useQueryClient();
  refresh = () => refreshServerThreads(cache);
  const [activeId, setActiveId] = useState<string | null>('a');
  // Passed as an initializer, so the order is created once and shared by the rows, the chords and
  // the sections across renders.
  const [order] = useState(createVisibleOrder);
  const archiveMany = useArchiveManyDialog();
  const startNew = () => setActiveId(null);
  return (
    <>
      <ChatRowsScope
        {...{ activeId, order }}
        onOpen={(target) => setActiveId(target.kind === 'local' ? target.session.id : target.id)}
        onNewChat={startNew}
      >
        <ChatChords order={order} activeId={activeId} />
        <SidebarSections
          {...{ activeId, order }}
          local={useLocalSessions(useLiveStore(), true)}
          onNewChat={startNew}
          onNewChatIn={startNew}
        />
      </ChatRowsScope>
      <button type="button" onClick={() => archiveMany.open(() => olderOnServer({ section: 'ungrouped' }, OLD - 2))}>
        Старые
      </button>
      {archiveMany.dialog}
    </>
  );
}

/** Section by section. */
const titles = () =>
  ['Закреплённые', 'Работа', 'Чаты']
    .map((section) => document.querySelectorAll(`[aria-label="${section}"] [data-session-id]`))
    .map((rows) => [...rows].map((row) => row.textContent).join(''))
    .join('|');
const openChat = () => document.querySelector('[data-session-id][aria-current]')?.textContent ?? null;
/**
 * The exact name matters: with one-letter titles, a loose match would also find other buttons that
 * contain the letter.
 */
const row = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Locators look the element up when used, so they can be made before anything is rendered.
 */
const menu = page.getByRole('menu', { name: 'Действия с чатом' });
const field = page.getByRole('textbox', { name: 'Название чата' });

async function openMenu(name: string): Promise<void> {
  await row(name).click({ button: 'right' });
  await expect.element(menu).toBeVisible();
}

/** As on a keyboard that writes other letters. */
function press(code: string, more: KeyboardEventInit = {}): void {
  // The key is a Cyrillic letter whatever the code, so only a handler that goes by the physical
  // `code` can pass. The event starts at the focused element and bubbles, as a real one would.
  const key = new KeyboardEvent('keydown', { code, key: 'ф', bubbles: true, cancelable: true, ...more });
  document.activeElement?.dispatchEvent(key);
}

async function choose(name: string, code: string): Promise<void> {
  await openMenu(name);
  press(code);
}

test('the menu offers what fits the chat', async () => {
  const entries = () => menu.element().textContent;
  await openMenu('a');
  expect(entries()).not.toMatch(/Отметить/);
  expect(entries()).toMatch(/^Открепить.*Переименовать.*Создать ветку/);
  // With Shift held, the archive key must do nothing; the last expectation of this test would miss
  // a if it did.
  press('KeyA', { shiftKey: true });
  await userEvent.keyboard('{Escape}');
  await expect.element(row('a')).toHaveFocus();
  // Chat e has no local session, so it can't be renamed, but a branch can still be made from it.
  await openMenu('e');
  expect(entries()).toMatch(/^Закрепить.*Отметить непрочитанным/);
  expect(entries()).not.toMatch(/Переименовать/);
  press('KeyF');
  await expect.poll(() => fork.mock.calls).toMatchObject([[{ id: 'e' }]]);
  expect(titles()).toBe('ab||cde');
});

// Archiving clears the pin on the fake server, so undoing has to restore the pin as well, or a
// would land among the unpinned chats.
test('a pinned chat that is archived by mistake comes back to its old place', async () => {
  await choose('a', 'KeyA');
  await expect.poll(titles).toBe('b||cde');
  // Whoever works by keyboard goes on at the next one.
  await expect.element(row('b')).toHaveFocus();
  await page.getByRole('button', { name: 'Вернуть' }).click();
  await expect.poll(titles).toBe('ab||cde');
});

test('a chat moves into a group by keyboard alone, and the focus goes with it', async () => {
  await openMenu('b');
  // The number of steps follows the order of the menu's entries: four down reach the one for
  // groups, and the right arrow opens its submenu.
  for (const key of ['{ArrowDown}', '{ArrowDown}', '{ArrowDown}', '{ArrowDown}', '{ArrowRight}']) {
    await userEvent.keyboard(key);
  }
  await expect.element(page.getByRole('menuitemradio', { name: 'Работа' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(titles).toBe('a|b|cde');
  await expect.element(row('b')).toHaveFocus();
});

test('the focus stays in sight with a chat that is unpinned by keyboard, wherever its place is', async () => {
  // Sixty newer chats make the list longer than the view. With its last turn at 1, b falls to the
  // very bottom once unpinned, so keeping it in sight takes scrolling.
  const newer = Array.from({ length: 60 }, (_, index) => thread(`Новее ${index}`, { last_turn_at: OLD }));
  threads = [...threads.filter(({ id }) => id !== 'b'), ...newer, thread('b', { last_turn_at: 1, pinned_at: 1 })];
  refresh();
  await expect.element(row('Новее 59')).toBeInTheDocument();
  await expect.element(row('b')).toBeInViewport();
  row('b').element().focus();
  // Tab goes from the title to the row's menu button, and Enter presses it.
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(menu).toBeVisible();
  press('KeyP');
  await expect.poll(titles).toMatch(/^a\|\|.*b$/);
  await expect.element(row('b')).toHaveFocus();
  await expect.element(row('b')).toBeInViewport();
});

test('a title is written on while its row moves, and kept by whoever leaves the field', async () => {
  await choose('c', 'KeyR');
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('Отчёт{Home}');
  // The server moves the chat while its title is half written. The row then stands in another
  // section, and the letters typed next show that the field kept both its focus and its caret.
  changeThread('c', { group_id: 'g' });
  refresh();
  // The chat being renamed is missing from the string because its row is drawn without a title
  // button.
  await expect.poll(titles).toBe('ab||de');
  await userEvent.keyboard('1 ');
  await row('d').click();
  await expect.poll(titles).toBe('ab|1 Отчёт|de');
  // Leaving the field stores the title exactly once, with the text from before and after the move.
  expect(main.received('chatSetTitle')).toEqual([{ sessionID: 'c', title: '1 Отчёт', directory: '/chats/c' }]);
});

test.each([
  ['Escape', 'Иначе{Escape}'],
  ['a blank title', ' {Enter}'],
])('%s leaves the title as it was', async (_, keys) => {
  await choose('c', 'KeyR');
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard(keys);
  await expect.element(row('c')).toHaveFocus();
  expect(main.received('chatSetTitle')).toEqual([]);
});

test('a title that could not be stored isn’t shown as if it were, and can be sent again', async () => {
  // Keeps the working answer so that the retry can succeed after the failing one has been put in
  // its place.
  const { chatSetTitle: store } = main.answers;
  main.answers.chatSetTitle = () => Promise.reject(new Error('No answer'));
  await row('c').dblClick();
  await userEvent.keyboard('Отчёт{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось переименовать чат');
  // The old title has to be back while the alert still offers to send the new one.
  await expect.poll(titles).toBe('ab||cde');
  main.answers.chatSetTitle = store!;
  await page.getByRole('button', { name: 'Повторить' }).click();
  await expect.poll(titles).toBe('ab||Отчётde');
});

// Cancelling comes first and must return the focus to the row. Then the server refuses the
// deletion: b has been opened in place of a by then, and a returns to the list.
test('a deleted chat that was open makes room for another of this device; one that can’t be deleted comes back', async () => {
  main.answers.chatDeleteSession = () => refusal('Нет связи');
  await choose('a', 'KeyD');
  await expect
    .element(page.getByRole('dialog', { name: 'Удалить чат?' }))
    .toHaveAccessibleDescription('«a» Действие необратимо.');
  await page.getByRole('button', { name: 'Отмена' }).click();
  await expect.element(row('a')).toHaveFocus();
  await choose('a', 'KeyD');
  await page.getByRole('button', { name: 'Удалить' }).click();
  await expect.poll(openChat).toBe('b');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось удалить чатНет связи');
  await expect.poll(titles).toBe('ab||cde');
});

test('a mark that the server refuses is taken back', async () => {
  await choose('c', 'KeyU');
  await expect.element(page.getByRole('img', { name: 'Новый ответ' })).toBeInTheDocument();
  // The call itself succeeds and carries the server's refusal inside, unlike `refusal`, which
  // stands for a call that failed.
  main.answers.chatPatchThread = () => success({ state: 'refused', code: 'invalid_request' });
  await choose('d', 'KeyU');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось отметить чат непрочитанным');
  // Only the mark of c is left; the one set on d ahead of the answer is gone.
  expect(page.getByRole('img', { name: 'Новый ответ' }).elements()).toHaveLength(1);
});

test('Tab enters the list at the open chat and goes on to its menu, and the arrows go through the list', async () => {
  await row('b').click();
  // Takes the focus out of the list, so that the entry falls back to the open chat.
  (document.activeElement as HTMLElement).blur();
  // Lists whatever Tab can stop at within the rows: one title and its menu button. A title has no
  // label of its own, so its text is used.
  const reachable = () =>
    [...document.querySelectorAll('[data-row] [tabindex="0"]')].map((part) => part.ariaLabel ?? part.textContent);
  await expect.poll(reachable).toEqual(['b', 'Действия с чатом']);
  document.querySelector<HTMLElement>('[data-session-id][tabindex="0"]')?.focus();
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(row('c')).toHaveFocus();
  await expect.poll(reachable).toEqual(['c', 'Действия с чатом']);
  // End goes to e, and one more step down wraps to a.
  await userEvent.keyboard('{End}{ArrowDown}');
  await expect.element(row('a')).toHaveFocus();
});

test('keys go from chat to chat as they are listed', async () => {
  const opened: (string | null)[] = [];
  // From a, Tab opens b, the fifth digit e, Tab wraps to a, and Shift+Tab wraps back to e. There
  // is no ninth chat, so the last chord changes nothing.
  for (const code of ['Tab', 'Digit5', 'Tab', 'Shift+Tab', 'Digit9']) {
    press(code.replace('Shift+', ''), { ctrlKey: true, shiftKey: code.startsWith('Shift') });
    // Gives React a turn to render the newly opened chat before it is read and the next chord is
    // pressed.
    await new Promise((resolve) => setTimeout(resolve));
    opened.push(openChat());
  }
  expect(opened).toEqual(['b', 'e', 'a', 'e', 'e']);
  press('Backspace', { ctrlKey: true, shiftKey: true });
  await expect.poll(titles).toBe('ab||cd');
});

test('only a title that is cut off is shown whole, to whoever rests on it', async () => {
  const hint = page.getByRole('tooltip');
  sessions = sessions.map((chat) =>
    chat.id === 'c' ? { ...chat, title: 'Очень длинное название '.repeat(20) } : chat,
  );
  // Changing `sessions` alone shows nothing; the engine's event is what makes the page read them
  // again.
  main.push('chatEngineEvent', { type: 'session.updated', sessionID: 'c', directory: null, properties: {} });
  const long = page.getByRole('button', { name: /^Очень/ });
  await expect.element(long).toBeVisible();
  // Only these two functions are faked, which lets the test pass the hint's delay without waiting
  // for it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    await row('d').hover();
    await vi.advanceTimersByTimeAsync(600);
    expect(hint.elements()).toHaveLength(0);
    await long.hover();
    await vi.advanceTimersByTimeAsync(600);
  } finally {
    // Runs even when an expectation throws, or later tests would wait on a clock that nobody
    // moves.
    vi.useRealTimers();
  }
  await expect.element(hint).toHaveTextContent(/^Очень длинное/);
});

test('all old chats are counted over every page before they are archived', async () => {
  // The limit is `OLD - 2`. Chat c rested exactly then and stays, d at `OLD - 3` is older, x on
  // the second page counts too, and `part` is left out for its parent. That makes two.
  const pages = [
    { items: threads.slice(2, 4), next_cursor: 'next' },
    { items: [thread('x'), thread('part', { parent_thread_id: 'x' })], next_cursor: null },
  ];
  main.answers.chatPatchThreads = ({ ids }) => success({ results: ids.map((id) => ({ id, state: 'applied' })) });
  main.answers.chatListThreads = ({ cursor } = {}) =>
    success({ ...pages[cursor ? 1 : 0]!, onServer: [], deleting: [], parked: [], waiting: [] });
  await page.getByRole('button', { name: 'Старые' }).click();
  const dialog = page.getByRole('dialog', { name: 'Архивировать 2 чата?' });
  await dialog.getByRole('button', { name: 'Архивировать' }).click();
  expect(main.received('chatPatchThreads')).toEqual([{ ids: ['d', 'x'], archived: true }]);

  // A refused page must end in the message about the failure, not in a count of zero.
  main.answers.chatListThreads = () => refusal('unreachable');
  await page.getByRole('button', { name: 'Старые' }).click();
  await expect.element(page.getByRole('dialog')).toHaveTextContent('Не удалось получить список');
});
