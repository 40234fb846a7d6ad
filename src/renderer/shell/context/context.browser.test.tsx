/*
 * Renders the context card, the ring, the mode buttons and the dashboards card in a real browser,
 * and runs the hooks behind the column and its reports. A fake bridge stands in for the main
 * process: tests set its answers, push change events through it and read back what it received.
 * Because components read again after a push, the answers have to change before the event goes
 * out. The hook tests pass new inputs by rerendering and look at the result after each step.
 */
import '../../theme.css';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import type { ContextBreakdown } from '../../../shared/context-breakdown.ts';
import type { CompactionState } from '../../../shared/engine-session.ts';
import { main } from '../../testing/fake-bridge.ts';
import { answered, asked, openThread } from '../../testing/open-thread.tsx';
import { text } from '../../testing/test-parts.ts';
import { draftSession } from '../workspace/active-chat.ts';
import { ChatModeButtons } from './chat-mode-buttons.tsx';
import { ContextCard } from './context-card.tsx';
import { ContextRing } from './context-ring.tsx';
import { DashboardsCard } from './dashboards-card.tsx';
import { useContextColumn } from './use-context-column.ts';
import { useContextReport } from './use-context-report.ts';

/**
 * A window of 1000 makes percentages easy to read: 500 used tokens are 50 %.
 */
const MODEL = {
  id: 'model-1',
  name: 'Model',
  description: null,
  acceptsImage: false,
  acceptsPdf: false,
  capabilitiesVerifiedAt: null,
  contextWindow: 1000,
};
/**
 * Adds up to 500, the default count in openChat, so the rows show these figures unscaled.
 */
const ESTIMATE: ContextBreakdown['estimate'] = {
  messages: 300,
  systemTools: 100,
  rules: 50,
  connectorInstructions: 0,
  foundBySearch: 0,
  skills: [],
  files: [],
  connectorTools: [
    { name: 'jira', tokens: 30 },
    { name: 'orvanta:search', tokens: 20 },
  ],
};

/**
 * The used tokens travel in the metadata of the answer, which is where the ring and the card get
 * their count. Both are mounted for the same session, so one event updates them together.
 */
const openChat = (directory: string | null = '/chats/session-1', usedTokens = 500) =>
  openThread([asked('Сравни'), answered([text('Готово')], { metadata: { custom: { usedTokens } } })], {
    contextRing: <ContextRing model={MODEL} threadId="session-1" onOpen={() => {}} />,
    contextColumn: {
      open: true,
      node: (
        <ContextCard
          model={MODEL}
          threadId="session-1"
          directory={directory}
          open
          onOpenChange={() => {}}
          connectorName={(slug) => (slug === 'jira' ? 'Джира' : slug)}
          searchable={{ tools: 2, skills: null }}
        />
      ),
    },
  });

const card = page.getByRole('region', { name: 'Контекст разговора' });
/**
 * Matches by the idle label, so it finds nothing while a compaction runs and the button is named
 * differently.
 */
const compact = page.getByRole('button', { name: 'Сжать контекст' });

test('the conversation is summed up at a press, and the figures follow', async () => {
  // Changed in the course of the test. The answers below are functions, so each reading gets the
  // values of that moment.
  const chat = {
    compaction: 'idle' as CompactionState,
    breakdown: { estimate: ESTIMATE, compaction: null } as ContextBreakdown,
  };
  main.reset({
    answers: {
      chatCompaction: () => chat.compaction,
      chatContextBreakdown: () => chat.breakdown,
      chatCompact: () => ({ ok: true, value: null }),
      chatAbort: () => ({ ok: true, value: null }),
    },
  });
  const report = (change: Partial<typeof chat>) => {
    // Before the push, since the event carries only the session and makes the page read again.
    Object.assign(chat, change);
    main.push('chatContextBreakdownChanged', 'session-1');
  };
  await openChat();
  // Name, tokens and share run together in the text: 300 tokens, then 30 % of 1000.
  await expect.element(card).toHaveTextContent('Сообщения30030 %');
  await expect.element(card).toHaveTextContent('ещё 2 инструмента доступны через поиск');
  await userEvent.click(page.getByRole('button', { name: 'Коннекторы' }));
  // The slug 'jira' gets its connector's name, and the search part its own label.
  await expect.element(card).toHaveTextContent('Джира30Поиск инструментов20');

  await userEvent.click(compact);
  // The press alone leaves the state at 'idle'; the running look comes only with the report that
  // follows.
  expect(main.received('chatCompact')).toEqual([
    { sessionID: 'session-1', directory: '/chats/session-1', modelID: 'model-1' },
  ]);
  report({ compaction: 'running' });
  const running = page.getByRole('button', { name: 'Сжимаю контекст…' });
  await expect.element(running).toHaveAttribute('aria-disabled', 'true');
  report({ compaction: 'failed' });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось сжать контекст. Попробуйте ещё раз.');
  await userEvent.click(compact);
  report({ compaction: 'running' });
  // From here on the same 'failed' report has to be taken as the result of a stop.
  await userEvent.click(page.getByRole('button', { name: 'Остановить сжатие' }));
  expect(main.received('chatAbort')).toEqual([{ sessionID: 'session-1', directory: '/chats/session-1' }]);
  report({ compaction: 'failed' });
  // The focus was moved while the button still had its running label. Finding it under the idle
  // one shows that the element was kept.
  await expect.element(compact).toHaveFocus();
  // The earlier failure did raise an alert; this one must not, as the user asked for it.
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();

  // The messages shrink from 300 to 10, while 100 for system tools, 50 for connectors and 50 for
  // rules remain: 210 of 1000, or 21 %.
  report({ compaction: 'idle', breakdown: { estimate: ESTIMATE, compaction: { summaryTokens: 10 } } });
  await expect.element(card).toHaveTextContent('Примерно 21 % занято');
  await expect.element(page.getByRole('button', { name: 'Контекст: примерно 21\u00a0% занято' })).toBeVisible();
  await expect.element(compact).toHaveAttribute('aria-disabled', 'true');
  // With a compaction but no estimate there is nothing to work out a size from, so words replace
  // the percentage.
  report({ breakdown: { estimate: null, compaction: { summaryTokens: 10 } } });
  await expect.element(card).toHaveTextContent('Контекст сжат');
  await expect.element(compact).toHaveAttribute('aria-disabled', 'true');
});

test('nothing can be summed up before the first answer, or in a chat of another device', async () => {
  main.reset();
  // Without a directory the button is left out altogether, but the fill is still shown, even with
  // no breakdown to go with it.
  const { unmount } = await openChat(null);
  await expect.element(card).toHaveTextContent('50 % занято');
  await expect.element(compact).not.toBeInTheDocument();
  await unmount();
  // No used tokens: here the button is present but off.
  await openChat('/chats/session-1', 0);
  await expect.element(compact).toHaveAttribute('aria-disabled', 'true');
});

test('of two readings of a chat the later one holds, whichever comes first', async () => {
  main.reset();
  const answers: ((report: string) => void)[] = [];
  // Each reading stays pending until the test resolves it, which lets the answers arrive in any
  // order.
  const read = () => new Promise<string>((resolve) => answers.push(resolve));
  const { result, act } = await renderHook(() => useContextReport('session-1', read));
  // Starts a second reading while the first, begun on mount, is still open.
  main.push('chatContextBreakdownChanged', 'session-1');
  await act(() => answers[1]?.('new'));
  // The first reading answers last, and its result must not replace the newer one.
  await act(() => answers[0]?.('old'));
  expect(result.current).toBe('new');
});

const CHAT = { ...draftSession(), id: 'session-1', draft: false };
const OTHER = { ...draftSession(), id: 'session-2', draft: false };

/**
 * Inputs of a rerender are laid over these defaults and don't add up: leaving one out takes it
 * back.
 */
const openColumn = () =>
  renderHook((inputs: Partial<Parameters<typeof useContextColumn>[0]> = {}) =>
    useContextColumn({ chat: CHAT, fileCount: null, ...inputs }),
  );

test('what is added to the hidden column marks its button, until the column is shown or another chat is', async () => {
  const { result, rerender, act } = await openColumn();
  const marks: boolean[] = [];
  const look = async (inputs: Parameters<typeof rerender>[0]) => {
    await rerender(inputs);
    marks.push(result.current.button.fresh);
  };
  // The first known count is only a starting point and marks nothing, as the files may have been
  // there all along.
  await look({ fileCount: 2 });
  await look({ fileCount: 3 });
  // A count that falls back doesn't take away a mark that was already set.
  await look({ fileCount: 2 });
  // Another chat starts afresh: its 5 files aren't compared with the 2 of the chat before.
  await look({ fileCount: 5, chat: OTHER });
  await look({ fileCount: 5, chat: OTHER, dashboardsAdded: 1 });
  expect(marks).toEqual([false, true, true, false, true]);
  // Showing the column clears the mark, and hiding it again must not bring it back.
  await act(() => result.current.button.toggle());
  await act(() => result.current.button.toggle());
  expect(result.current.button).toMatchObject({ pressed: false, fresh: false });
});

test('the column takes the side panel’s place, and as a sheet it goes with the chat that it covers', async () => {
  const close = vi.fn();
  const { result, rerender, act } = await openColumn();
  await rerender({ sidePanel: { open: true, close } });
  await act(() => result.current.openCard());
  // The panel was asked to close but is still passed in as open, so the column has to wait.
  expect([close.mock.calls.length, result.current.shown]).toEqual([1, false]);
  // With the panel gone the column appears by itself, so the request to open it was kept.
  await rerender({});
  expect(result.current.shown).toBe(true);
  await rerender({ chat: OTHER });
  expect(result.current.shown).toBe(true);

  // Becoming a sheet doesn't carry the open column over; the sheet has to be opened on its own.
  await act(() => result.current.setMode('sheet'));
  expect(result.current.shown).toBe(false);
  await act(() => result.current.button.toggle());
  expect(result.current.shown).toBe(true);
  await rerender({ chat: CHAT });
  expect(result.current.shown).toBe(false);
  // Closing the sheet along with its chat left the column's own state alone, so it is back as soon
  // as there is room beside the chat.
  await act(() => result.current.setMode('squeeze'));
  expect(result.current.shown).toBe(true);
});

test('the buttons of a chat say what they show, and why one of them can’t', async () => {
  const toggle = vi.fn();
  // The dashboard stays unavailable in both states, to show that being pressed is enough to keep
  // its button working.
  const buttons = (pressed: boolean) => (
    <ChatModeButtons
      context={{ pressed, fresh: !pressed, toggle }}
      browser={{ pressed, toggle }}
      dashboard={{ pressed, available: false, toggle }}
    />
  );
  const { rerender } = await render(buttons(false));
  const told = async (name: string) => {
    const button = page.getByRole('button', { name });
    await userEvent.hover(button);
    await expect.element(page.getByRole('tooltip')).toBeInTheDocument();
    const hint = page.getByRole('tooltip').element().textContent;
    // Forced, because the browser driver would otherwise wait for an aria-disabled button to
    // become enabled.
    await userEvent.click(button, { force: true });
    await userEvent.unhover(button);
    // Waits for the tooltip to go, or the next button's hint could be read from the old one.
    await expect.element(page.getByRole('tooltip')).not.toBeInTheDocument();
    return hint;
  };
  await expect.element(page.getByText('В контексте есть новое')).toBeInTheDocument();
  expect(await told('Открыть контекст')).toBe('Открыть контекст: файлы, дашборды и задачи чата');
  expect(await told('Открыть браузер')).toBe('Открыть браузер (Ctrl+Shift+B)');
  expect(toggle).toHaveBeenCalledTimes(2);
  expect(await told('Открыть дашборд')).toBe('В этом чате пока нет дашбордов');
  // Still two, from the context and browser buttons: the click on the dashboard button had no
  // effect.
  expect(toggle).toHaveBeenCalledTimes(2);
  await rerender(buttons(true));
  expect(await told('Скрыть дашборд')).toBe('Скрыть дашборд');
  expect(toggle).toHaveBeenCalledTimes(3);
});

test('a dashboard of the chat is opened from beside it', async () => {
  const onOpen = vi.fn();
  const sales = { artifactId: 'sales', title: 'Продажи', version: 3 };
  await render(<DashboardsCard dashboards={[sales]} onOpen={onOpen} />);
  await userEvent.click(page.getByRole('button', { name: 'Продажи версия 3' }));
  // The card passes on the dashboard as it was given; picking out its id is left to the caller.
  expect(onOpen).toHaveBeenCalledWith(sales);
});
