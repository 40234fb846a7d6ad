/*
 * Renders the whole column of sections in a browser against a fake bridge and checks what stands
 * where, what is sent and where the focus goes. The fake answers from two variables, threads and
 * groups, which a test sets before rendering and may replace later, followed by a refresh or a
 * pushed event that makes the column ask again. A test can also swap single answers to delay or
 * refuse them. Since updates arrive asynchronously, most checks poll. The view store and the
 * visible order outlive a test, so the setup before each one has to put the views back.
 */
import '../../theme.css';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import type { ThreadView } from '../../../contract/threads.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { Toaster } from '../../kit/toaster.tsx';
import { main } from '../../testing/fake-bridge.ts';
import { session, thread } from '../../testing/sample-chats.ts';
import { ChatRowsScope } from '../list/chat-rows.tsx';
import { createVisibleOrder, foldedRows, visibleRows } from '../list/visible-order.ts';
import { inSection } from '../queries/thread-sections.ts';
import { SidebarScope } from '../sidebar.tsx';
import { sidebarView } from '../view/sidebar-view-store.ts';
import { SidebarSections } from './sidebar-sections.tsx';

/**
 * One instance for all tests. The sections take their entries out of it as they unmount.
 */
const order = createVisibleOrder();
/**
 * The setup below doesn't clear its calls, which matters to the last test, where exactly one is
 * expected.
 */
const newChatIn = vi.fn();
/** What the server has. */
let threads: readonly ThreadView[];
/**
 * Read anew on each request, like threads, so assigning it changes nothing on screen until the
 * column asks again.
 */
let groups: readonly ThreadGroupView[];

/**
 * The id is also the name, so tests can use one word both to find the section and to put chats in
 * it.
 */
const group = (id: string, position: number): ThreadGroupView => ({
  id,
  name: id,
  color: 'red',
  position,
  created_ms: 0,
});

// A grouping, sort or fold that one test chose would otherwise carry over to the next.
beforeEach(() => {
  for (const section of Object.keys(sidebarView().state.sections)) {
    sidebarView().resetView(section);
    sidebarView().setCollapsed(section, false);
  }
  [threads, groups] = [[], []];
  // Takes back the answers that a test replaced as well as what was received, so that counts of
  // requests start from zero.
  main.reset({
    answers: {
      chatThreadGroups: () => success([...groups]),
      chatListThreads(query) {
        // The defaults come first, so whatever the query names wins over them.
        const { sort, dir, section } = { sort: 'last_turn', dir: 'desc', ...query };
        // The filter also makes a new array, so sorting it in place leaves the test's own list
        // alone.
        const items = threads.filter((listed) => inSection(listed, section));
        // Ids stand in for titles: ascending puts a before b, descending turns that round. For any
        // other sort the items stay in the order in which the test lists them.
        if (sort === 'title') items.sort((one, other) => (one.id < other.id ? -1 : 1) * (dir === 'asc' ? 1 : -1));
        // The ids on the server are those of all threads, not just of the section asked for, so
        // each section can tell which local chats the server already has.
        return success({
          items,
          next_cursor: null,
          onServer: threads.map(({ id }) => id),
          deleting: [],
          parked: [],
          waiting: [],
        });
      },
    },
  });
});
// Done here rather than at the end of the test that fakes the clock, so that it also happens when
// that test fails.
afterEach(() => {
  vi.useRealTimers();
});

/**
 * The active chat stays null throughout, since opening does nothing and a new chat sets null. The
 * fixed height makes the column scroll, and the text field is a place outside it that can take the
 * focus.
 */
function Column({ local }: { readonly local: readonly LocalSession[] }) {
  const [activeId, setActiveId] = useState<string | null>(null);
  const onNewChat = () => setActiveId(null);
  return (
    <ChatRowsScope activeId={activeId} order={order} onOpen={() => {}} onNewChat={onNewChat}>
      <nav aria-label="Чаты" className="h-100 overflow-y-auto">
        <SidebarSections
          activeId={activeId}
          order={order}
          local={local}
          onNewChat={onNewChat}
          onNewChatIn={newChatIn}
        />
      </nav>
      <textarea aria-label="Сообщение" />
      <Toaster />
    </ChatRowsScope>
  );
}

/**
 * One shared array, so that rendering again doesn't look like a change of the local chats.
 */
const NO_SESSIONS: readonly LocalSession[] = [];
const show = (local = NO_SESSIONS) =>
  render(
    <SidebarScope>
      <Column local={local} />
    </SidebarScope>,
  );

/** «Чаты: a b» */
const shown = () =>
  page
    .getByRole('navigation')
    .getByRole('region')
    .elements()
    .map((section) => {
      const rows = [...section.querySelectorAll('[data-session-id]')];
      // A section without rows ends in a colon and a space, and the expected strings below include
      // that space.
      return `${section.getAttribute('aria-label')}: ${rows.map((row) => row.getAttribute('data-session-id')).join(' ')}`;
    });

/**
 * Plays a window that loses and regains the focus, after which the column is expected to fetch
 * again.
 */
const refresh = () => {
  for (const type of ['blur', 'focus']) dispatchEvent(new Event(type));
};

/**
 * Goes through the menu by keyboard alone, as the button is transparent until its header is
 * hovered or focused.
 */
const choose = async (section: string, entry: string) => {
  const button = page.getByRole('button', { name: `Группировка и сортировка: ${section}` });
  await expect.element(button).toBeInTheDocument();
  button.element().focus();
  await userEvent.keyboard('{Enter}');
  // Exact, so that an entry whose text merely contains the wanted one doesn't match.
  const item = page.getByRole('menu').getByText(entry, { exact: true });
  await expect.element(item).toBeVisible();
  // The text may sit inside the entry, so this climbs to the element with the role. Matching the
  // start of the role covers plain, radio and checkbox entries alike.
  item.element().closest<HTMLElement>('[role^="menuitem"]')?.focus();
  await userEvent.keyboard('{Enter}');
};
/**
 * Goes by way of the heading, so as not to pick up the section's menu button as well.
 */
const header = (name: string) => page.getByRole('region', { name }).getByRole('heading', { name }).getByRole('button');

test('each chat stands in one section, those that only this device has under «Чаты»', async () => {
  // Listed against their positions, so the expected order shows that the column sorts by position.
  groups = [group('Работа', 1), group('Дом', 0)];
  // The first chat is both pinned and in a group, and is expected among the pinned ones only.
  threads = [
    thread('pinned', { pinned_at: 1, group_id: 'Дом' }),
    thread('report', { group_id: 'Работа' }),
    thread('other', { updated_ms: 5 }),
  ];
  // One session is unknown to the server, the other is there too and must not appear twice. The
  // unknown one, updated at 9, comes before the other chat at 5.
  await show([session('new', { updatedAt: 9 }), session('report')]);
  await expect.poll(shown).toEqual(['Закреплённые: pinned', 'Дом: ', 'Работа: report', 'Чаты: new other']);
  // One request for each section: the pinned chats, the two groups and the rest.
  expect(main.received('chatListThreads')).toHaveLength(4);
  await expect
    .element(page.getByRole('region', { name: 'Дом', exact: true }))
    .toHaveTextContent('Перетащите чаты сюда');
});

test('who has no chat is offered one, and not before that is known', async () => {
  // Replaced as soon as the promise is made. The empty function only gives the variable a value
  // from the start.
  let answer: () => void = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Kept so that the delayed answer can hand on to the usual one.
  const list = main.answers.chatListThreads!;
  main.answers.chatListThreads = async (query) => {
    await answered;
    return list(query);
  };
  await show();
  await expect.element(page.getByRole('status', { name: 'Список чатов загружается' })).toBeInTheDocument();
  // Checked while the answer is still held back, so the missing offer can't be put down to a list
  // that has chats.
  expect(page.getByText('Здесь появятся ваши чаты').elements()).toEqual([]);
  answer();
  await expect.element(page.getByText('Здесь появятся ваши чаты')).toBeVisible();
  expect(shown()).toEqual(['Чаты: ']);
});

test('a change of one chat leaves the rows of all others as they were', async () => {
  threads = ['a', 'b', 'c'].map((id) => thread(id));
  await show();
  await expect.poll(shown).toEqual(['Чаты: a b c']);
  // Keeps the row objects themselves, to be compared by identity below.
  const before = visibleRows(order.state);
  // All three threads are new objects, though only b differs. Rows that stay identical thus owe it
  // to the column and not to the fake.
  threads = [thread('a'), thread('b', { unread: true }), thread('c')];
  refresh();
  await expect.poll(() => visibleRows(order.state)[1]?.serverUnread).toBe(true);
  // Compares by reference: a new but equal object for a or c would count as changed and make the
  // test fail.
  expect(visibleRows(order.state).map((row, index) => row === before[index])).toEqual([true, false, true]);
});

test('without the server the column says so, and goes on with what it has', async () => {
  threads = [thread('b'), thread('a')];
  const list = main.answers.chatListThreads!;
  // Refused from the first request on, so nothing but the local session can be shown.
  main.answers.chatListThreads = () => refusal('unreachable');
  await show([session('own')]);
  await expect.element(page.getByText('Нет связи с сервером — показаны чаты этого компьютера')).toBeVisible();
  expect(shown()).toEqual(['Чаты: own']);

  main.answers.chatListThreads = list;
  refresh();
  await expect.poll(shown).toEqual(['Чаты: b a own']);
  // Now the server goes away after it has answered. The new sort needs a new request, which is
  // refused, so the rows keep their old order and the notice speaks of a list that may be out of
  // date.
  main.answers.chatListThreads = () => refusal('unreachable');
  await choose('Чаты', 'Название');
  await expect.element(page.getByText('Нет связи с сервером — список может быть неактуален')).toBeVisible();
  expect(shown()).toEqual(['Чаты: b a own']);

  main.answers.chatListThreads = list;
  refresh();
  // The direction is still descending, so by title own comes before b, and b before a.
  await expect.poll(shown).toEqual(['Чаты: own b a']);
  expect(page.getByText('Нет связи').elements()).toEqual([]);
});

test('a folded section tells what its chats wait for, and they are passed over', async () => {
  groups = [group('Работа', 0)];
  threads = [thread('a', { group_id: 'Работа' }), thread('b', { group_id: 'Работа', unread: true }), thread('c')];
  // Chat a is also a session of this device, which the engine event below refers to.
  await show([session('a')]);
  await expect.poll(shown).toEqual(['Работа: a b', 'Чаты: c']);
  header('Работа').element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(header('Работа')).toHaveAttribute('aria-expanded', 'false');
  // Chat b is unread, and the folded header speaks for it.
  await expect.element(page.getByRole('img', { name: 'В этой группе есть новый ответ' })).toBeVisible();
  const busy = { sessionID: 'a', status: { type: 'busy' } };
  // Work in progress on a takes precedence over the unread b, since the header shows one state for
  // the whole section.
  main.push('chatEngineEvent', { type: 'session.status', sessionID: 'a', directory: null, properties: busy });
  await expect.element(page.getByRole('img', { name: 'В этой группе ассистент работает' })).toBeVisible();
  const ids = (rows: ReturnType<typeof visibleRows>) => rows.map(({ id }) => id).join('');
  // The folded rows are still published, but apart from the visible ones, so a walk along the rows
  // meets only c.
  expect([ids(visibleRows(order.state)), ids(foldedRows(order.state))]).toEqual(['c', 'ab']);
});

test('who scrolls to the end of a section gets the rest of it, also after it was folded', async () => {
  groups = [group('Работа', 0)];
  main.answers.chatListThreads = (query) => {
    // The cursor is simply the offset as text, and a request without one starts at 0.
    const from = Number(query?.cursor ?? 0);
    // Offsets 0 and 100 give fifty chats each, 50 gives none but points on to 100, and 150 gives
    // none and ends the list. Other sections end at once.
    const isLast = query?.section !== 'group:Работа' || from === 150;
    // The second page has nothing to show.
    const items = isLast || from === 50 ? [] : Array.from({ length: 50 }, (_, index) => thread(`${from + index}`));
    return success({
      items,
      next_cursor: isLast ? null : `${from + 50}`,
      onServer: [],
      deleting: [],
      parked: [],
      waiting: [],
    });
  };
  await show();
  const count = () => document.querySelectorAll('[data-session-id]').length;
  await expect.poll(count).toBe(50);
  // Folds the section and unfolds it again, so that the button at its end is mounted a second time
  // and must still react to scrolling.
  for (const _ of ['fold', 'unfold']) await userEvent.click(header('Работа'));
  await expect.poll(count).toBe(50);
  const list = page.getByRole('navigation').element();
  list.scrollTo(0, list.scrollHeight);
  // One scroll has to get past the empty page at 50, or the count would stay at fifty.
  await expect.poll(count).toBe(100);
  list.scrollTo(0, list.scrollHeight);
  // The last page brings no chats, so only the missing button tells that the end was reached.
  await expect.poll(() => page.getByRole('button', { name: 'Показать ещё' }).elements()).toEqual([]);
});

test('chats move to the next bucket at midnight', async () => {
  // Months count from 0, so this is a minute before midnight on 20 March. Only Date is faked:
  // timers run on, and rendering and polling need them.
  vi.useFakeTimers({ now: new Date(2026, 2, 20, 23, 59), toFake: ['Date'] });
  // Faking the clock notifies nobody. The event gives the column a reason to look at the date
  // again, here and after midnight.
  document.dispatchEvent(new Event('visibilitychange'));
  // Updated at 23:59, so one minute later the chat already belongs to yesterday.
  threads = [thread('a', { updated_ms: Date.now() })];
  await show();
  await expect.element(page.getByRole('group', { name: 'Сегодня' })).toHaveTextContent('a');
  vi.setSystemTime(new Date(2026, 2, 21, 0, 0));
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.element(page.getByRole('group', { name: 'Вчера' })).toHaveTextContent('a');
});

test('a group gets its name in place, and the keyboard goes on at its header', async () => {
  groups = [group('Работа', 0)];
  // Echoes the patch on top of the group, as a server that accepts it would.
  main.answers.chatUpdateThreadGroup = ({ id, patch }) => success({ ...group(id, 0), ...patch } as ThreadGroupView);
  await show();
  const field = page.getByRole('textbox', { name: 'Название группы' });
  const names: string[] = [];
  // A blank name, a name given up with Escape, and one with spaces around it.
  for (const keys of ['  {Enter}', 'Дом{Escape}', ' Отпуск {Enter}']) {
    await choose(groups[0]!.name, 'Переименовать');
    await expect.element(field).toHaveFocus();
    await userEvent.keyboard(keys);
    // Waits for the focus to come back before the next round opens the menu.
    await expect.element(page.getByRole('heading').getByRole('button')).toHaveFocus();
    names.push(document.activeElement?.textContent ?? '');
  }
  // Just one request for three attempts: the blank and the abandoned name send nothing, and the
  // third goes out trimmed.
  expect(main.received('chatUpdateThreadGroup')).toEqual([{ id: 'Работа', patch: { name: 'Отпуск' } }]);
  await expect.element(header('Отпуск')).toBeVisible();

  await choose('Отпуск', 'Переименовать');
  await expect.element(field).toHaveFocus();
  // Leaving the field by a click must not pull the focus back to the header, or the text typed
  // next would miss the message.
  await userEvent.click(page.getByRole('textbox', { name: 'Сообщение' }));
  await userEvent.keyboard('Привет');
  await expect.element(page.getByRole('textbox', { name: 'Сообщение' })).toHaveValue('Привет');
});

test('a group that moves while it gets its name keeps the field', async () => {
  groups = [group('a', 0), group('b', 1), group('c', 2)];
  await show();
  await choose('a', 'Переименовать');
  const field = page.getByRole('textbox', { name: 'Название группы' });
  await expect.element(field).toHaveFocus();
  // Typed but not confirmed, so the text exists in the field alone and would be lost if the field
  // were mounted anew.
  await userEvent.keyboard('Новое');
  // The group being named goes from the first place to the last.
  groups = [group('b', 0), group('c', 1), group('a', 2)];
  refresh();
  await expect.poll(shown).toEqual(['b: ', 'c: ', 'a: ', 'Чаты: ']);
  await expect.element(field).toHaveFocus();
  await expect.element(field).toHaveValue('Новое');
});

test('a group that the server doesn’t delete is back with its chats', async () => {
  groups = [group('Работа', 0)];
  threads = [thread('a', { group_id: 'Работа', updated_ms: 1 }), thread('b')];
  let refuse: () => void = () => {};
  // The answer is held back, so that the column can be seen between the request and the refusal.
  main.answers.chatDeleteThreadGroup = () =>
    new Promise((resolve) => {
      refuse = () => resolve(refusal('server_error'));
    });
  await show();
  await expect.poll(shown).toEqual(['Работа: a', 'Чаты: b']);
  await choose('Работа', 'Удалить группу…');
  // The focus starts on the button that cancels, so a hasty Enter deletes nothing.
  await expect.element(page.getByRole('button', { name: 'Отмена' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(header('Работа')).toHaveFocus();

  await choose('Работа', 'Удалить группу…');
  await userEvent.click(page.getByRole('button', { name: 'Удалить', exact: true }));
  // The group goes at once, before the server has answered, and its chat moves to the ungrouped
  // ones.
  await expect.poll(shown).toEqual(['Чаты: a b']);
  // The group's header went with it, so the keyboard goes on at the section that took the chat.
  await expect.element(page.getByRole('heading', { name: 'Чаты' })).toHaveFocus();
  // From here on the groups can't be fetched again, so the group can only come back from what the
  // column itself remembered.
  main.answers.chatThreadGroups = () => refusal('unreachable');
  refuse();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось удалить группу');
  await expect.poll(shown).toEqual(['Работа: a', 'Чаты: b']);
});

test('a chat is dropped on a section, which shows that it takes it', async () => {
  threads = [thread('a'), thread('b')];
  main.answers.chatPatchThread = (id) => success({ id, state: 'queued' });
  await show();
  await expect.poll(shown).toEqual(['Чаты: a b']);
  const row = page.getByRole('navigation').getByText('a', { exact: true }).element();
  // One object for all events, as in a real drag, so the drop can read what the start has put in.
  const data = new DataTransfer();
  const drag = (on: Element, type: string) =>
    on.dispatchEvent(new DragEvent(type, { dataTransfer: data, bubbles: true, cancelable: true }));
  drag(row, 'dragstart');
  // Without pinned chats this section exists only while something is dragged.
  await expect.element(header('Закреплённые')).toBeVisible();
  // An event that nobody handles is refused.
  expect(drag(page.getByRole('heading', { name: 'Чаты' }).element(), 'dragover')).toBe(true);
  // dispatchEvent gives false once a handler has prevented the default, which is how a drop target
  // says that it accepts.
  expect(drag(header('Закреплённые').element(), 'dragover')).toBe(false);
  drag(header('Закреплённые').element(), 'drop');
  await expect.poll(shown).toEqual(['Закреплённые: a', 'Чаты: b']);
  expect(main.received('chatPatchThread')).toEqual([{ id: 'a', patch: { pinned: true } }]);
});

test('a chat that the server doesn’t know yet stands where it was put, and stays there once the server has it', async () => {
  main.answers.chatPatchThread = () => success({ state: 'queued' });
  threads = [thread('other')];
  // The server has never heard of this session, so the pin made below can't come back from it yet.
  await show([session('new', { updatedAt: 9 })]);
  await expect.poll(shown).toEqual(['Чаты: new other']);
  await userEvent.click(page.getByRole('navigation').getByText('new', { exact: true }), { button: 'right' });
  await userEvent.click(page.getByRole('menuitem', { name: 'Закрепить' }));
  await expect.poll(shown).toEqual(['Закреплённые: new', 'Чаты: other']);

  // The server now has the chat, but not pinned yet. The third chat shows that this answer has
  // arrived, so the pin has survived it.
  threads = [thread('new'), thread('other'), thread('third')];
  main.push('chatThreadSynced', { threadId: 'new', cause: 'checkpoint' });
  await expect.poll(shown).toEqual(['Закреплённые: new', 'Чаты: other third']);
  // Now the server has the pin itself. The third chat is gone again, which tells this answer from
  // the one before.
  threads = [thread('new', { pinned_at: 1 }), thread('other')];
  main.push('chatThreadSynced', { threadId: 'new', cause: 'patch' });
  await expect.poll(shown).toEqual(['Закреплённые: new', 'Чаты: other']);
});

test('a chat whose edits wait until the server knows it says so, also after a restart', async () => {
  // An edit made before the page was loaded: the server has no such chat, but the list answer
  // still carries its pending pin.
  const edits = { parked: ['new'], waiting: [{ id: 'new', patch: { pinned: true } }] };
  main.answers.chatListThreads = () => success({ items: [], next_cursor: null, onServer: [], deleting: [], ...edits });
  await show([session('new')]);
  const badge = page.getByRole('img', { name: 'Ждёт синхронизации с сервером' });
  await expect.element(badge).toBeVisible();
  expect(shown()).toEqual(['Закреплённые: new', 'Чаты: ']);
  // Changes the object that the answer spreads on each call, so the next request finds nothing
  // waiting.
  Object.assign(edits, { parked: [], waiting: [] });
  main.push('chatThreadSynced', { threadId: 'new', cause: 'patch' });
  await expect.element(badge).not.toBeInTheDocument();
});

test('a new chat begins in a folder of this computer, and in its group', async () => {
  groups = [group('Работа', 0)];
  // The folder is also the chat's id. Both chats are in the same group and differ only in whether
  // their folder exists.
  threads = ['/here', '/gone'].map((folder) => thread(folder, { group_id: 'Работа', working_directory: folder }));
  main.answers.chatExistingFolders = () => ['/here'];
  await show();
  await choose('Работа', 'По папке');
  // The label carries the folder's last part, not its path.
  await userEvent.click(page.getByRole('button', { name: 'Новый чат в папке here' }));
  // The full path and the group's id: the chat is to begin in both.
  expect(newChatIn).toHaveBeenCalledExactlyOnceWith('/here', 'Работа');
  // Two folders have a bucket, but the one that isn't on this computer offers no new chat.
  expect(page.getByRole('button', { name: /^Новый чат в папке/ }).elements()).toHaveLength(1);
});
