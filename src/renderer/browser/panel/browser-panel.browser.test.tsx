/*
 * Drives the browser panel inside the whole app, with `main` in the place of the main process. It
 * replies from `main.answers`, which a test may swap midway, keeps the calls it got for
 * `main.received`, and sends events by `main.push`. A test starts with `openChats`, acts by keys
 * and clicks, and then checks both what is seen and what was asked of the main process. Where
 * something must not happen, the test first waits for a later visible change or a short while,
 * since an immediate check would pass too early.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { BrowserTab, BrowserThread } from '../../../shared/browser-thread.ts';
import { refusal, success } from '../../../shared/result.ts';
import { browserTab } from '../../testing/browser-tabs.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';
import { session } from '../../testing/sample-chats.ts';
import { MEETINGS } from '../../testing/sample-presets.ts';

const panel = page.getByRole('complementary', { name: 'Браузер', exact: true });
const address = panel.getByRole('textbox', { name: 'Адрес сайта' });
/**
 * The field in the middle of an empty tab, not the address bar above it; both can be there at
 * once.
 */
const emptyField = panel.getByRole('textbox', { name: 'Адрес или запрос' });
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * The area of a page has the role `application` and is named by the label of its tab.
 */
const shownPage = (name: string) => panel.getByRole('application', { name });

/**
 * The last tab given is the active one; without tabs there is no active one.
 */
const thread = (...tabs: readonly BrowserTab[]): BrowserThread => ({ tabs, activeTabId: tabs.at(-1)?.id ?? null });
/**
 * Sends the whole thread of a chat unasked, as when a page moves on by itself.
 */
const show = (sessionID: string, ...tabs: readonly BrowserTab[]) =>
  main.push('browserThreadChanged', { sessionID, thread: thread(...tabs) });

/**
 * Opens the app signed in, with two chats and the first of them shown. The ids of these chats are
 * their titles, which is why «Отчёт» serves as a `sessionID` below. A test's own answers are
 * spread last and win over the list of chats given here.
 */
async function openChats(answers: Parameters<typeof openApp>[0] = {}) {
  await page.viewport(1400, 800);
  // What an earlier test has stored must not reach this one.
  localStorage.clear();
  await openApp({
    signedIn: true,
    sessionStatus: success('idle'),
    ...answers,
    answers: { chatListSessions: () => success([session('Отчёт'), session('Письмо')]), ...answers.answers },
  });
  await expect.element(page.getByRole('heading', { name: 'Отчёт' })).toBeVisible();
}
const press = (keys: string) => userEvent.keyboard(`{Control>}${keys}{/Control}`);

test('a site opened beside a new chat makes it a chat, once, also when a message is sent meanwhile', async () => {
  let made = () => {};
  // Holds the creation of the chat back until `made` is called, so that everything typed below
  // happens while there is no chat yet.
  const born = new Promise<void>((resolve) => {
    made = resolve;
  });
  await openChats({
    answers: {
      async chatCreateSession() {
        await born;
        const folders = { workingDirectory: null, resolvedWorkingDirectory: null };
        return success({ id: 'session-1', directory: '/chats/session-1', title: null, ...folders });
      },
      browserOpen: () => success(thread(browserTab('wiki'))),
    },
  });
  await userEvent.click(page.getByRole('button', { name: 'Новый чат' }).first());
  await userEvent.click(button('Открыть браузер'));
  await userEvent.fill(emptyField, 'wiki.example.org');
  // The second Enter comes while the first still waits for the chat, and must start neither
  // another chat nor another opening.
  await userEvent.keyboard('{Enter}{Enter}');
  await userEvent.fill(messageField, 'Что там?');
  await userEvent.keyboard('{Enter}');
  // By now the address and the message both wait for the same chat.
  made();
  await expect.element(shownPage('wiki')).toBeVisible();
  await expect.poll(() => main.prompts).toHaveLength(1);
  expect(main.received('chatCreateSession')).toHaveLength(1);
  // One opening for two Enters, under the id that the creation answered with.
  expect(main.received('browserOpen')).toEqual([{ sessionID: 'session-1', url: 'wiki.example.org' }]);
});

test('a refused address stays in the bar with the reason; one that opens gives the keyboard to its page', async () => {
  await openChats({ answers: { browserOpen: () => refusal('Такой адрес не открыть.') } });
  await press('l');
  await expect.element(address).toHaveFocus();
  // Typed without a click: the shortcut alone has to put the keyboard into the bar.
  await userEvent.keyboard('a b c{Enter}');
  await expect.element(panel.getByRole('alert')).toHaveTextContent('Такой адрес не открыть.');
  await expect.element(address).toHaveValue('a b c');

  main.answers.browserOpen = () => success(thread(browserTab('wiki')));
  // No click here either, so the refusal must have left the keyboard in the bar.
  await userEvent.keyboard('{Enter}');
  await expect.element(address).toHaveValue('https://wiki.example.org/');
  await expect.element(panel.getByRole('alert')).not.toBeInTheDocument();
  // The focused element must lie within the area of the page.
  await expect.poll(() => document.activeElement?.closest('[role="application"]')).not.toBeNull();

  // What was asked for stands there until the next page answers.
  const asked = 'https://slow.example.org/';
  // `url` is still the wiki while `asked` is the slow site; the bar has to show the latter.
  main.answers.browserOpen = () => success(thread(browserTab('wiki', { loading: true, asked })));
  await userEvent.fill(address, 'slow.example.org');
  await userEvent.keyboard('{Enter}');
  // The refused one, the one that opened and the slow one.
  await expect.poll(() => main.received('browserOpen')).toHaveLength(3);
  await expect.element(address).not.toHaveFocus();
  await expect.element(address).toHaveValue(asked);
  // The page has come: `asked` is gone and `url` has taken its value, so the bar must not change.
  show('Отчёт', browserTab('wiki', { url: asked }));
  await expect.element(address).toHaveValue(asked);

  await userEvent.click(address);
  // The click selects the whole address, so the word replaces it instead of being added to it.
  await userEvent.keyboard('другой');
  // The page moves on under a half-written address, which must stay.
  show('Отчёт', browserTab('wiki', { url: 'https://wiki.example.org/2' }));
  await expect.element(address).toHaveValue('другой');
  // Away to the other chat and back: the unsent text is kept with its chat.
  for (const chat of ['Письмо', 'Отчёт']) {
    await userEvent.click(page.getByRole('navigation', { name: 'Чаты' }).getByText(chat));
    await expect.element(page.getByRole('heading', { name: chat })).toBeVisible();
  }
  show('Отчёт', browserTab('wiki', { url: 'https://wiki.example.org/2' }));
  await expect.element(address).toHaveValue('другой');
  await userEvent.click(address);
  // Escape gives the text up, and the bar shows where the page has got to meanwhile.
  await userEvent.keyboard('{Escape}');
  await expect.element(address).toHaveValue('https://wiki.example.org/2');
});

test('whoever writes the next address while one opens keeps the keyboard', async () => {
  let answer = () => {};
  // Keeps the first opening unanswered while the next address is being written.
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const opened = success(thread(browserTab('wiki')));
  await openChats({ answers: { browserOpen: () => answered.then(() => opened) } });
  await press('l');
  await userEvent.keyboard('wiki{Enter}');
  await userEvent.fill(address, 'intra');
  answer();
  await expect.element(shownPage('wiki')).toBeVisible();
  // Typed without a click after the page has appeared. The letters complete «intranet» only if the
  // page didn't take the keyboard.
  await userEvent.keyboard('net');
  await expect.element(address).toHaveValue('intranet');
});

test('the browser is told where a page is seen when that changes, and that nobody sees it once its chat is left', async () => {
  await openChats({ answers: { browserThread: () => thread(browserTab('wiki')) } });
  await userEvent.click(button('Открыть браузер'));
  await expect.element(shownPage('wiki')).toBeVisible();
  const placed = () => main.received('browserPlace');
  await expect.poll(placed).toHaveLength(1);
  // Time enough for a needless second report to show up; the count must still be 1.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(placed()).toHaveLength(1);
  // The reported bounds must have the size of the page's area as it is laid out.
  const { width, height } = panel.element().querySelector('[role="application"]')!.getBoundingClientRect();
  expect(placed()[0]).toMatchObject({ sessionID: 'Отчёт', bounds: { width, height } });

  await userEvent.click(page.getByRole('navigation', { name: 'Чаты' }).getByRole('button', { name: 'Письмо' }));
  // The null between the two chats says that the first page is out of sight before the second is
  // placed.
  await expect.poll(() => placed().map(({ sessionID }) => sessionID)).toEqual(['Отчёт', null, 'Письмо']);
  await userEvent.click(button('Закрыть браузер'));
  await expect.poll(() => placed().at(-1)).toEqual({ sessionID: null, bounds: null });
});

test('keys open and close tabs; a closed one can be brought back', async () => {
  const wiki = browserTab('wiki');
  await openChats({
    answers: {
      browserThread: () => thread(wiki),
      browserNewTab: () => success(thread(wiki, browserTab('new', { url: '' }))),
      // Closing the blank tab leaves the wiki; closing the wiki leaves none.
      browserClose: ({ tabId }) => (tabId === 'new' ? thread(wiki) : thread()),
      browserReopenClosed: () => success(thread(wiki)),
    },
  });
  // It opens the panel, which does the rest once it is there.
  await press('t');
  await expect.element(emptyField).toBeVisible();
  // A new tab puts the keyboard into the address bar, not into the field in its middle.
  await expect.element(address).toHaveFocus();
  await press('w');
  await expect.element(shownPage('wiki')).toBeVisible();
  // A blank tab has nothing worth bringing back, so its closing isn't announced.
  await expect.element(page.getByText('Вкладка закрыта')).not.toBeInTheDocument();

  await press('/');
  await expect.element(page.getByRole('dialog')).toBeVisible();
  // The shortcut sent from the main process, as opposed to a key pressed in the app's own page.
  // With a dialog on top it must close nothing.
  main.push('browserShortcut', 'close-tab');
  await press('/');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // Still the one call that closed the blank tab. The dialog opened and went in between, so a
  // wrong second call would have been counted.
  expect(main.received('browserClose')).toHaveLength(1);

  const models = page.getByRole('button', { name: /^Модель/ });
  await userEvent.click(models);
  await expect.element(page.getByRole('dialog', { name: 'Модели' })).toBeVisible();
  // The same holds for the list of models, which opens from a button.
  main.push('browserShortcut', 'close-tab');
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog', { name: 'Модели' })).not.toBeInTheDocument();
  expect(main.received('browserClose')).toHaveLength(1);

  // Nobody closes what they don't see.
  await userEvent.click(page.getByRole('button', { name: 'Файлы' }).first());
  await expect.element(page.getByRole('main', { name: 'Файлы' })).toBeVisible();
  main.push('browserShortcut', 'close-tab');
  await userEvent.click(page.getByRole('button', { name: 'Назад' }).last());
  await expect.element(shownPage('wiki')).toBeVisible();
  expect(main.received('browserClose')).toHaveLength(1);

  // With nothing on top the key works again: it closes the wiki, and this time a way back is
  // offered.
  await press('w');
  await expect.element(emptyField).toBeVisible();
  await userEvent.click(button('Вернуть'));
  await expect.element(shownPage('wiki')).toBeVisible();
  await expect.element(page.getByText('Вкладка закрыта')).not.toBeInTheDocument();
});

test('while the account isn’t known the panel says so, and the tabs come by themselves', async () => {
  // Null means that the tabs aren't known, unlike a thread without tabs, which would show the
  // empty field.
  await openChats({ answers: { browserThread: () => null } });
  await userEvent.click(button('Открыть браузер'));
  await expect.element(panel.getByRole('status')).toHaveTextContent('Вкладки появятся');
  await expect.element(emptyField).not.toBeInTheDocument();
  // Tabs of another chat come first and must not be taken for those of the open one.
  show('Письмо', browserTab('other'));
  show('Отчёт', browserTab('wiki'));
  await expect.element(shownPage('wiki')).toBeVisible();
});

test('what went wrong with a page is said in its place, with the way on', async () => {
  const browserOpen = () => success(thread());
  await openChats({ answers: { browserNavigate: () => null, browserTrustCertificate: () => null, browserOpen } });
  await userEvent.click(button('Открыть браузер'));
  const problem = panel.getByRole('alert');
  // Pushes a tab that failed with the given code. It can go back unless the test says otherwise.
  const failed = (failure: string, more: Partial<BrowserTab> = {}) =>
    show('Отчёт', browserTab('wiki', { failure, canGoBack: true, ...more }));

  failed('ERR_NAME_NOT_RESOLVED');
  // The heading and the sentence are separate elements, so their text runs together without a
  // space.
  await expect.element(problem).toHaveTextContent('Сайт не найденНе удалось найти wiki.example.org. Проверьте адрес.');
  await userEvent.click(problem.getByRole('button', { name: 'Повторить' }));
  // A locator is looked up anew at each use, so it can be made before the button exists.
  const plain = problem.getByRole('button', { name: 'Открыть по http://' });
  failed('ERR_CONNECTION_REFUSED');
  await expect.element(problem).toHaveTextContent('wiki.example.org не отвечает');
  await expect.element(plain).not.toBeInTheDocument();
  // The same failure as before, but now the scheme wasn't typed by the user; only then is http
  // offered.
  failed('ERR_CONNECTION_REFUSED', { schemeAdded: true });
  await userEvent.click(plain);
  expect(main.received('browserOpen')).toMatchObject([{ url: 'http://wiki.example.org/' }]);
  failed('address-closed', { canGoBack: false });
  await expect.element(problem).toHaveTextContent('Адрес закрыт');
  // A closed address offers neither a retry nor http, and with no page to go back to no button is
  // left.
  expect(problem.getByRole('button').elements()).toEqual([]);
  failed('ERR_CERT_COMMON_NAME_INVALID', { certificateUntrusted: true });
  await expect.element(problem).toHaveTextContent('Сертификат wiki.example.org не прошёл проверку');
  await userEvent.click(problem.getByRole('button', { name: 'Назад' }));
  await userEvent.click(problem.getByRole('button', { name: 'Всё равно открыть' }));
  const tab = { sessionID: 'Отчёт', tabId: 'wiki' };
  // The retry reloads the tab instead of opening its address again, which is why `browserOpen`
  // above was received once only.
  expect(main.received('browserNavigate')).toEqual([
    { ...tab, action: 'reload' },
    { ...tab, action: 'back' },
  ]);
  expect(main.received('browserTrustCertificate')).toEqual([tab]);
});

test('what is typed after an address that failed takes its place', async () => {
  await openChats({
    answers: {
      browserThread: () => thread(browserTab('wiki', { failure: 'ERR_CONNECTION_REFUSED' })),
      // The opening itself succeeds and the page fails, so the address is taken over and the
      // keyboard has no page to go to.
      browserOpen: () => success(thread(browserTab('wiki', { url: 'https://a.example/', failure: 'ERR_FAILED' }))),
    },
  });
  await press('l');
  await userEvent.keyboard('a.example{Enter}');
  await expect.element(address).toHaveValue('https://a.example/');
  // No click before it: the failed address must still be selected, or the new one would be added
  // to it.
  await userEvent.keyboard('b.example');
  await expect.element(address).toHaveValue('b.example');
});

test('an address that is written over itself is opened, though the page goes elsewhere meanwhile', async () => {
  const { url } = browserTab('wiki');
  const opened = thread(browserTab('wiki'));
  await openChats({ answers: { browserThread: () => opened, browserOpen: () => success(opened) } });
  await press('l');
  // Escape after one letter brings the address of the page back.
  await userEvent.keyboard('x{Escape}');
  await expect.element(address).toHaveValue(url);
  // The same text as the page's address, yet written by hand, so it counts as a draft while the
  // bar is in use.
  await userEvent.fill(address, url);
  show('Отчёт', browserTab('wiki', { url: `${url}next`, title: 'next' }));
  await expect.element(shownPage('next')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  // What was written is opened, not the address the page has reached since.
  await expect.poll(() => main.received('browserOpen')).toMatchObject([{ url }]);

  // Whoever leaves it so has written nothing.
  await expect.element(shownPage('wiki')).toBeVisible();
  await userEvent.fill(address, url);
  // Leaving the bar with text equal to the page's address drops the draft, so the bar follows the
  // page again below.
  await userEvent.click(messageField);
  show('Отчёт', browserTab('wiki', { url: `${url}next` }));
  await expect.element(address).toHaveValue(`${url}next`);
});

test('the wheel scrolls the tabs that have no room', async () => {
  // Eighteen tabs, more than the strip has room for.
  await openChats({
    answers: { browserThread: () => thread(...Array.from('абвгдежзиклмнопрст', (id) => browserTab(id))) },
  });
  await userEvent.click(button('Открыть браузер'));
  const tabs = panel.getByRole('navigation', { name: 'Вкладки чата' });
  // The last tab is active, so the strip has scrolled to it by itself.
  await expect.poll(() => tabs.element().scrollLeft).toBeGreaterThan(100);
  const end = tabs.element().scrollLeft;
  await userEvent.wheel(tabs, { delta: { y: -100 } });
  // A wheel turned upwards by 100 moves the strip 100 to the left.
  await expect.poll(() => tabs.element().scrollLeft).toBe(end - 100);
});

test('what a site was refused is told for eight seconds, and once', async () => {
  await openChats();
  await userEvent.click(button('Открыть браузер'));
  const notice = panel.getByRole('status');
  const refused = (permission: string, at: number) =>
    show('Отчёт', browserTab('wiki', { blocked: { permission, at } }));
  // Exactly eight seconds old, so no time is left to tell it.
  refused('camera', Date.now() - 8000);
  // Waits until the pushed tab is drawn; before that the missing notice would prove nothing.
  await expect.element(shownPage('wiki')).toBeVisible();
  expect(notice.query()).toBeNull();
  const at = Date.now();
  refused('camera', at);
  await expect.element(notice).toHaveTextContent('Сайт запросил камеру — заблокировано');
  await userEvent.click(notice.getByRole('button', { name: 'Скрыть' }));
  // The same time again means the same refusal, which was hidden and must stay so.
  refused('camera', at);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(notice.query()).toBeNull();
  // About half a second is left, so the test sees the notice go by itself without waiting for
  // eight.
  refused('location', Date.now() - 7500);
  await expect.element(notice).toHaveTextContent('местоположение');
  await expect.element(notice).not.toBeInTheDocument();
});

test('a link of an answer opens beside it; where the browser refuses, it opens outside', async () => {
  const question = { info: { id: 'q', role: 'user', time: { created: 1 } }, parts: [{ type: 'text', text: 'Где?' }] };
  const info = { id: 'a', role: 'assistant', time: { created: 1, completed: 2 } };
  const text = { id: 'p', messageID: 'a', type: 'text', text: '[Здесь](https://wiki.example.org/)' };
  const openOutside = vi.fn(() => null);
  await openChats({
    history: [question, { info, parts: [text] }],
    answers: {
      browserOpen: () => refusal('Нет связи.'),
      browserThread: () => thread(browserTab('wiki')),
      browserOpenLinkOutside: openOutside,
    },
  });
  const link = page.getByRole('link', { name: 'Здесь' });
  await userEvent.click(link);
  await expect.element(page.getByText('Нет связи.')).toBeVisible();
  // After a refusal the link goes to the outside browser, and no empty panel is left beside the
  // chat.
  await expect.poll(() => openOutside).toHaveBeenCalledWith('https://wiki.example.org/');
  await expect.element(panel).not.toBeInTheDocument();
  main.answers.browserOpen = () => success(thread(browserTab('wiki')));
  await userEvent.click(link);
  await expect.element(shownPage('wiki')).toBeVisible();
  // Still the one call from the refused attempt.
  expect(openOutside).toHaveBeenCalledTimes(1);
});

test('the sites of a preset open beside its new chat, which goes with them unless somebody has worked there', async () => {
  const site = 'https://wiki.example.org';
  const listed = {
    id: 'meetings',
    document: { ...MEETINGS, sites: [site, 'https://mail.example.org'] },
    updatedAt: '',
  };
  // One tab for a preset of two sites, so one site is missing and the tabs can be restored.
  const opened = () => thread(browserTab('wiki', { presetSite: site }));
  let made = 0;
  await openChats({
    answers: {
      apiRequest: (operation) =>
        operation === 'presets'
          ? { outcome: 'response', status: 200, body: { presets: [listed] } }
          : { outcome: 'unreachable' },
      chatCreateSession() {
        made += 1;
        const folders = { workingDirectory: null, resolvedWorkingDirectory: null };
        return success({ id: `preset-${made}`, directory: '/chats', title: null, ...folders });
      },
      // A chat made from the preset has its tab from the start; the two sample chats have none.
      browserThread: (id) => (id.startsWith('preset') ? opened() : thread()),
      browserOpenPresetSites: () => success(opened()),
    },
  });
  const chats = page.getByRole('navigation', { name: 'Чаты' });
  const openPreset = async () => {
    await userEvent.click(page.getByRole('button', { name: 'Встречи' }).first());
    await expect.element(shownPage('wiki')).toBeVisible();
  };
  const discarded = () => main.received('chatDeleteSession').map(({ sessionID }) => sessionID);

  await openPreset();
  await expect.element(messageField).toHaveFocus();
  await userEvent.click(button('Восстановить вкладки пресета'));
  // Once when the chat was made and once for the button.
  expect(main.received('browserOpenPresetSites')).toHaveLength(2);
  await userEvent.click(chats.getByRole('button', { name: 'Письмо' }));
  // Nobody has worked in the chat, so leaving it deletes it.
  await expect.poll(discarded).toEqual(['preset-1']);

  await openPreset();
  // A click into the page is work, and the only difference from the first round.
  await userEvent.click(shownPage('wiki'));
  await userEvent.click(chats.getByRole('button', { name: 'Письмо' }));
  await expect.element(page.getByRole('heading', { name: 'Письмо' })).toBeVisible();
  // Gives a wrong deletion time to arrive before the list is checked.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(discarded()).toEqual(['preset-1']);
});
