/*
 * Drives the app in a real browser page over a fake bridge and checks the dashboard panel as a
 * person meets it: opening from cards and lists, stepping through versions, closing, trading
 * places with the browser panel, and leading back to the chat. Each test begins with openChat,
 * which opens a signed-in app with three saved dashboard calls in the chat «Отчёт». Tests then
 * steer the server by replacing entries of main.answers or main.history, and read main.received
 * and main.prompts to see what the app asked for. Elements are found by role and Russian label, so
 * rewording the interface breaks these tests.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { SHOW_ARTIFACT } from '../../../contract/tool-names.ts';
import { refusal, success } from '../../../shared/result.ts';
import { openDashboards } from '../../cover/cover-store.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';
import { session } from '../../testing/sample-chats.ts';

/**
 * The keys serve as artifact ids and appear in the user messages («Покажи sales»); the values go
 * into titles and so into the labels of the buttons.
 */
const titles = { sales: 'Продажи', stock: 'Склад' };
type Id = keyof typeof titles;

/**
 * Makes the body far taller than the 800 px viewport. With less text the browser would clamp
 * scrollTop below the 300 that the first test sets and expects back.
 */
const long = Array.from({ length: 60 }, (_, index) => `Строка ${index}`).join('\n\n');
/**
 * The title carries the version, so the heading «Продажи, 1» proves which version is drawn. The
 * source «said» names q-sales-1 in the spec of stock too, which lets a test go from «Склад» to the
 * first question of the chat.
 */
const specOf = (id: Id, version: number) => ({
  title: `${titles[id]}, ${version}`,
  sources: [
    { id: 'said', kind: 'user_words', title: 'Ваши слова', grade: 'user_words', message: 'q-sales-1' },
    { id: 'web', kind: 'web', title: 'Биржа', grade: 'external', links: [{ url: 'https://market.example.org/' }] },
  ],
  datasets: [{ id: 'd', title: 'Данные', sources: ['said', 'web'], grade: 'external', columns: [] }],
  blocks: [
    { id: 'first', kind: 'note', text: 'Начало' },
    {
      ...{ id: 'table', kind: 'table', title: 'Числа', rows: [['Юг']], provenance: { dataset: 'd' } },
      columns: [{ id: 'region', title: 'Регион', semantic: { t: 'text' } }],
    },
    { id: 'long', kind: 'note', text: long },
  ],
});

/**
 * One question and the finished tool call that answered it. The ids are built from the arguments:
 * shown('sales', 1) gives the user message q-sales-1, the one that specOf refers to.
 */
function shown(id: Id, version: number) {
  const metadata = { artifact: { artifactId: id, version, title: titles[id], saved: true } };
  const state = {
    status: 'completed',
    input: { spec: specOf(id, version) },
    output: 'ok',
    metadata,
    title: '',
    time: {},
  };
  const messageID = `a-${id}-${version}`;
  return [
    {
      info: { id: `q-${id}-${version}`, role: 'user', time: { created: 1 } },
      parts: [{ type: 'text', text: `Покажи ${id}` }],
    },
    {
      info: { id: messageID, role: 'assistant', time: { created: 1, completed: 2 } },
      parts: [{ id: `p-${id}`, messageID, type: 'tool', tool: SHOW_ARTIFACT, callID: `c-${id}-${version}`, state }],
    },
  ];
}

/**
 * Without exact a name matches as a substring in any case.
 */
const panel = page.getByRole('complementary', { name: 'Дашборд', exact: true });
const browser = page.getByRole('complementary', { name: 'Браузер', exact: true });
/**
 * A string matches part of a name, so button('Открыть дашборд') also finds «Открыть дашборд
 * «Склад»». Where several match, the tests take first().
 */
const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * Skips a body inside a hidden ancestor, so that the scroll position read is that of the dashboard
 * in front. Call it only while the panel is there, as element() throws when nothing matches.
 */
const body = () => panel.element().querySelector<HTMLElement>('[data-picture-body]:not([hidden] *)')!;

/**
 * Returns once the card of «Склад», the last call in the history, is visible; a test can click
 * right away.
 */
async function openChat() {
  await page.viewport(1400, 800);
  // Has to come before openApp, or the app would start with what an earlier test left in storage.
  localStorage.clear();
  await openApp({
    signedIn: true,
    sessionStatus: success('idle'),
    history: [...shown('sales', 1), ...shown('sales', 2), ...shown('stock', 1)],
    answers: {
      chatListSessions: () => success([session('Отчёт'), session('Письмо')]),
      // Only «Отчёт» has messages; «Письмо» gets an empty list. main.history is read at each call,
      // so a test can replace it and have the next load bring the new one.
      chatLoadMessages: (wanted) => success('sessionID' in wanted && wanted.sessionID === 'Отчёт' ? main.history : []),
      // Builds the spec from the requested version, so a request for the wrong one shows up in the
      // heading.
      chatArtifactVersion: ({ artifactId, version }) =>
        success({
          ...{ id: 'v', n: version, parent: null, label: null, threadId: null, createdAtMs: 0 },
          spec: specOf(artifactId as Id, version),
        }),
      // Two versions for sales and one for anything else: this is where «версия 2 из 2» comes
      // from.
      chatArtifactVersions: (id) =>
        success(
          (id === 'sales' ? [1, 2] : [1]).map((n) => ({
            id: `${n}`,
            n,
            parent: null,
            label: null,
            threadId: null,
            createdAtMs: 0,
          })),
        ),
    },
  });
  await expect.element(button('Открыть дашборд «Склад»')).toBeVisible();
}

test('a dashboard opens from its card, and is found again where the person left it', async () => {
  await openChat();
  await expect.element(panel).not.toBeInTheDocument();
  // The history holds two calls for «Продажи», hence first(). The panel is expected at version 2,
  // the newest.
  await userEvent.click(button('Открыть дашборд «Продажи»').first());
  await expect.element(panel.getByRole('heading', { name: 'Продажи, 2' })).toBeVisible();
  await expect.element(panel.getByText('версия 2 из 2')).toBeVisible();
  await userEvent.click(button('Предыдущая версия'));
  await expect.element(panel.getByRole('heading', { name: 'Продажи, 1' })).toBeVisible();
  // Version 1 and this position must both survive the visit to «Склад» that follows.
  body().scrollTop = 300;

  await userEvent.click(button('Открыть дашборд «Склад»'));
  await expect.element(panel.getByRole('heading', { name: 'Склад, 1' })).toBeVisible();
  // exact is needed here: «Закрыть дашборд «Продажи»» contains the same words.
  await userEvent.click(panel.getByRole('button', { name: 'Дашборд «Продажи»', exact: true }));
  await expect.element(panel.getByText('версия 1 из 2')).toBeVisible();
  expect(body().scrollTop).toBe(300);

  // Closing the dashboard in front brings the other one forward; the panel itself goes only with
  // the last.
  await userEvent.click(button('Закрыть дашборд «Продажи»'));
  await expect.element(panel.getByRole('heading', { name: 'Склад, 1' })).toBeVisible();
  // Expanded, the panel takes the message field out of the page. Closing it must bring the field
  // back with focus, and the next opening must leave the field visible.
  await userEvent.click(button('Развернуть дашборд'));
  await userEvent.click(button('Закрыть дашборд «Склад»'));
  await expect.element(panel).not.toBeInTheDocument();
  await expect.element(messageField).toHaveFocus();
  await userEvent.click(button('Открыть дашборд «Склад»'));
  await expect.element(panel).toBeVisible();
  await expect.element(messageField).toBeVisible();
});

test('a dashboard that was saved although its turn was stopped gets its card, and its step is done', async () => {
  await openChat();
  // Every time below hangs on this one: the question is at start, the stopped turn ends at start +
  // 3, and the two artifacts are made at start - 1 and start + 4.
  const start = Date.UTC(2026, 0);
  // A tool call cut off by a stop has no metadata and so no artifact id, only the title in its
  // input.
  const stopped = (title: string) => ({
    info: {
      id: `a-${title}`,
      role: 'assistant',
      time: { created: start + 1, completed: start + 3 },
      error: { name: 'MessageAbortedError' },
    },
    parts: [
      {
        ...{ id: `p-${title}`, messageID: `a-${title}`, type: 'tool', tool: SHOW_ARTIFACT, callID: `c-${title}` },
        state: { status: 'error', input: { spec: { version: 2, title } }, error: 'Tool execution aborted', time: {} },
      },
    ],
  });
  const asked = {
    info: { id: 'q', role: 'user', time: { created: start } },
    parts: [{ type: 'text', text: 'Остатки' }],
  };
  main.history = [...shown('sales', 1), asked, stopped('Остатки')];
  const listed = {
    kind: 'dashboard',
    title: 'Остатки',
    headVersion: 1,
    sourceThreadId: 'Отчёт',
    updatedAtMs: 0,
  } as const;
  // Same title and chat, but made before the question, so it must not be taken for the result of
  // the stopped turn.
  const older = { ...listed, id: 'older', createdAtMs: start - 1 };
  main.answers.chatArtifacts = () => success([older]);
  const chats = page.getByRole('navigation', { name: 'Чаты' });
  // Leaving the chat and coming back makes the app load the replaced history.
  await userEvent.click(chats.getByRole('button', { name: 'Письмо' }));
  await userEvent.click(chats.getByRole('button', { name: 'Отчёт' }));
  await expect.element(page.getByText(/не выполнено/)).toBeVisible();
  // Waits until the list was asked for; the absence of the card would prove nothing before that.
  await expect.poll(() => main.received('chatArtifacts')).not.toEqual([]);
  await expect.element(button('Открыть дашборд «Остатки»')).not.toBeInTheDocument();

  main.answers.chatArtifacts = () => success([{ ...listed, id: 'late', createdAtMs: start + 4 }, older]);
  // The event carries no data, so the app has to ask for the list again to learn of «late».
  main.push('chatArtifactSaved', undefined);
  await expect.element(button('Открыть дашборд «Остатки»')).toBeVisible();
  await expect.element(page.getByText(/не выполнено/)).not.toBeInTheDocument();
  // A late card must not open the panel by itself.
  await expect.element(panel).not.toBeInTheDocument();
});

test('the browser comes before the dashboards by its key, their button brings them back, and another chat has its own', async () => {
  await openChat();
  // The first match in the document opens «Склад», the last dashboard of the chat.
  await userEvent.click(button('Открыть дашборд').first());
  await expect.element(panel.getByRole('heading', { name: 'Склад, 1' })).toBeVisible();
  await userEvent.keyboard('{Control>}{Shift>}b{/Shift}{/Control}');
  await expect.element(browser).toBeVisible();
  await expect.element(panel).not.toBeInTheDocument();
  // The same keys close the browser again; the dashboard is then called back with its button.
  await userEvent.keyboard('{Control>}{Shift>}b{/Shift}{/Control}');
  await expect.element(browser).not.toBeInTheDocument();
  await userEvent.click(button('Открыть дашборд').first());
  await expect.element(panel.getByRole('heading', { name: 'Склад, 1' })).toBeVisible();

  await userEvent.click(page.getByRole('navigation', { name: 'Чаты' }).getByRole('button', { name: 'Письмо' }));
  await expect.element(page.getByRole('heading', { name: 'Письмо' })).toBeVisible();
  await expect.element(panel).not.toBeInTheDocument();
  // A chat without dashboards keeps the button, but marks it as disabled.
  await expect.element(button('Открыть дашборд')).toHaveAttribute('aria-disabled', 'true');
});

test('what the person points at lands in the message once, beside the panel that covered the chat', async () => {
  await openChat();
  await userEvent.click(button('Открыть дашборд «Склад»'));
  await userEvent.click(button('Развернуть дашборд'));
  await expect.element(messageField).not.toBeInTheDocument();
  await userEvent.click(button('В чат: Начало'));
  await expect.element(messageField).toHaveFocus();
  // The same block a second time must not add a second chip.
  await userEvent.click(button('В чат: Начало'));
  const chips = page.getByRole('list', { name: 'Файлы сообщения' }).getByRole('listitem');
  // The locator has to resolve to a single list item, so another chip would fail here.
  await expect.element(chips).toHaveTextContent('Блок «Начало»');

  await userEvent.click(button('Отправить'));
  await expect.poll(() => main.prompts).toHaveLength(1);
  // The chip travels as a file part, named after the block.
  const [file] = main.prompts[0]!.parts.flatMap((part) => (part.type === 'file' ? [part] : []));
  expect(file).toMatchObject({ mime: 'text/markdown', filename: 'Блок «Начало»' });
});

test('a source leads to the message that it names, also from under the panel', async () => {
  await openChat();
  await userEvent.click(button('Открыть дашборд «Склад»'));
  await userEvent.click(button('Развернуть дашборд'));
  await userEvent.click(panel.getByTitle('Источники — нажмите, чтобы открыть'));
  await userEvent.click(page.getByTitle('Показать сообщение в чате'));
  // Both questions about sales have this text; q-sales-1 is the first.
  await expect.element(page.getByText('Покажи sales').first()).toBeInViewport();
  await expect.poll(() => document.querySelector('.message-flash')?.textContent).toContain('Покажи sales');
});

test('a source on the web opens in the chat’s browser, in the place of the dashboard', async () => {
  await openChat();
  await userEvent.click(button('Открыть дашборд «Склад»'));
  main.answers.browserOpen = () => success({ tabs: [], activeTabId: null });
  await userEvent.click(panel.getByTitle('Источники — нажмите, чтобы открыть'));
  await userEvent.click(page.getByRole('link', { name: 'Биржа' }));
  await expect.element(browser).toBeVisible();
  // Comparing the whole list also proves that the link was opened just once, and for this chat.
  expect(main.received('browserOpen')).toEqual([{ sessionID: 'Отчёт', url: 'https://market.example.org/' }]);
});

test('a dashboard that no chat has made opens beside a new one, which has none of its messages', async () => {
  await openChat();
  // Without a source thread there is no chat to look for q-sales-1 in.
  const listed = { id: 'stock', kind: 'dashboard', title: 'Склад', headVersion: 1, sourceThreadId: null } as const;
  main.answers.chatArtifacts = () => success([{ ...listed, createdAtMs: 0, updatedAtMs: 0 }]);
  await userEvent.click(page.getByRole('button', { name: 'Новый чат' }).first());
  await expect.element(button('Открыть дашборд «Склад»')).not.toBeInTheDocument();
  openDashboards();
  await userEvent.click(page.getByRole('main', { name: 'Дашборды' }).getByRole('button', { name: 'Склад' }));
  // With loading refused from here on, the search for the message must end in a notice.
  main.answers.chatLoadMessages = () => refusal('No such chat');
  await userEvent.click(panel.getByTitle('Источники — нажмите, чтобы открыть'));
  await userEvent.click(page.getByTitle('Показать сообщение в чате'));
  await expect.element(page.getByText('Сообщение не нашлось в этом чате')).toBeVisible();
});
