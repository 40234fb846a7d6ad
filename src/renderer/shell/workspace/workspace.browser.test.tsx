/*
 * Runs the whole app in a browser against the fake bridge and follows what a person sees when
 * moving between chats, sending, stopping and recovering from failures. Most tests share two
 * sessions, of which 'Отчёт' is the first and opens at the start; going to 'Письмо' and back shows
 * what a chat keeps. The state of the main process is set through main: its answers and history
 * are what the next read gets, while its events reach the page at once. Where the order matters, a
 * test holds an answer back in a promise and settles it at the chosen moment.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { refusal, success } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';
import { session, thread } from '../../testing/sample-chats.ts';

const answer = page.getByRole('article', { name: 'Ассистент' });
const sidebar = page.getByRole('navigation', { name: 'Чаты' });
/**
 * Locators are looked up anew at each use, so these constants can be shared by tests and stay
 * valid when the page renders again.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name });
/** A list without chats has another one. */
const newChat = button('Новый чат').first();

const SESSIONS = [session('session-1', { title: 'Отчёт' }), session('session-2', { title: 'Письмо' })];
const chatListSessions = () => success(SESSIONS);

const question = {
  info: { id: 'q', role: 'user', time: { created: 1 } },
  parts: [{ type: 'text', text: 'Как дела?' }],
};
/**
 * The ids are fixed, so a second call stands for the same message with other text. Without a
 * completed time the answer counts as still being written; tests that need a finished one pass it.
 */
const written = (text: string, time: object = { created: 1 }) => ({
  info: { id: 'answer-1', role: 'assistant', time },
  parts: [{ id: 'answer-1-text', messageID: 'answer-1', type: 'text', text }],
});

test('an answer goes on in its chat while the person is in another one, and is taken up there', async () => {
  await openApp({
    signedIn: true,
    history: [question, written('Добрый')],
    answers: {
      chatListSessions,
      // Only the first chat is busy, so the stop button belongs to it and the second one opens at
      // rest.
      chatSessionStatus: ({ sessionID }) => success(sessionID === 'session-1' ? 'busy' : 'idle'),
      chatLoadMessages: ({ sessionID }) => success(sessionID === 'session-1' ? main.history : []),
    },
  });
  await expect.element(answer).toHaveTextContent('Добрый');
  await expect.element(button('Остановить')).toBeVisible();
  await userEvent.click(sidebar.getByRole('button', { name: 'Письмо' }));
  await expect.element(page.getByRole('heading', { name: 'Письмо' })).toBeVisible();
  await expect.element(messageField).toHaveFocus();
  // Leaving a chat must not stop its turn.
  expect(main.aborts).toBe(0);

  // Text that came while the chat was out of sight is found in the history on return. The delta
  // that follows names the same message and part, so it has to be added to the text just read and
  // not to the older 'Добрый'.
  main.history = [question, written('Добрый день')];
  await userEvent.click(sidebar.getByRole('button', { name: 'Отчёт' }));
  await expect.element(answer).toHaveTextContent('Добрый день');
  main.event('message.part.delta', { messageID: 'answer-1', partID: 'answer-1-text', delta: ', Анна' });
  await expect.element(answer).toHaveTextContent('Добрый день, Анна');
});

// The two positions differ in how they are reached: the newest page holds questions 15 to 29, so
// 22 is there from the first read, while 14 has to come with an earlier page.
test.each([14, 22])('a chat is found again where the person left it, at question %i', async (left) => {
  const turn = (index: number) => [
    { info: { id: `q${index}`, role: 'user' }, parts: [{ type: 'text', text: `Вопрос ${index}` }] },
    {
      info: { id: `a${index}`, role: 'assistant', time: { created: 1, completed: 2 } },
      parts: [{ id: `p${index}`, messageID: `a${index}`, type: 'text', text: 'Строка\n\n'.repeat(index + 3) }],
    },
  ];
  const history = Array.from({ length: 30 }, (_, index) => turn(index)).flat();
  const chatLoadMessages: typeof main.answers.chatLoadMessages = (wanted) => {
    // Without a message to read before, the page ends at the end of the history.
    const before = 'before' in wanted ? wanted.before : null;
    const end = before === null ? history.length : history.findIndex(({ info }) => info.id === before);
    const start = Math.max(0, end - 30);
    // For the newest page, start is 60 - 30 = 30 messages, which makes 15 earlier questions, as
    // each turn has two messages. The page before it starts at 0 and names no earlier ones.
    return { ...success(history.slice(start, end)), ...(start > 0 && { earlier: { questions: start / 2 } }) };
  };
  await openApp({ signedIn: true, sessionStatus: success('idle'), answers: { chatListSessions, chatLoadMessages } });
  const feed = page.getByRole('log');
  const asked = page.getByText(`Вопрос ${left}`);
  await expect.element(asked).toBeInTheDocument();
  // Rounded, so that fractions of a pixel don't fail the comparison.
  const topOf = () => Math.round(asked.element().getBoundingClientRect().top);
  // The chat may still hold the place of the row before; a person's wheel ends that.
  dispatchEvent(new WheelEvent('wheel'));
  asked.element().scrollIntoView();
  // Moves 100 pixels past the question, so the place to be found again isn't simply the top of a
  // row.
  feed.element().scrollTop += 100;
  // Measured only when no article in the feed is empty any more; one that fills later could move
  // the question.
  await expect.poll(() => feed.element().querySelectorAll('article:empty').length).toBe(0);
  const top = topOf();

  await userEvent.click(sidebar.getByRole('button', { name: 'Письмо' }));
  await expect.element(page.getByRole('heading', { name: 'Письмо' })).toBeVisible();
  await userEvent.click(sidebar.getByRole('button', { name: 'Отчёт' }));
  await expect.element(page.getByRole('heading', { name: 'Отчёт' })).toBeVisible();
  // Polled, because the heading may be there before the feed has taken its old place.
  await expect.poll(topOf).toBe(top);
});

test('steps that the person has opened are open again when they come back to the chat', async () => {
  // Used twice, first as a live event and then in the stored history. The ids stay the same, so
  // the step can be recognised after the chat is read again.
  const read = {
    id: 'call-1',
    messageID: 'answer-1',
    type: 'tool',
    tool: 'read',
    callID: 'call-1',
    state: { status: 'completed', input: { filePath: 'план.md' }, output: 'Март', time: { start: 1, end: 2 } },
  };
  await openApp({ signedIn: true, sessionStatus: success('idle'), answers: { chatListSessions } });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Прочитай{Enter}');
  // The answer may begin only once the prompt has reached the main process.
  await expect.poll(() => main.prompts.length).toBe(1);
  const { write, finish } = main.beginAnswer();
  main.event('message.part.updated', { part: read });
  write('Готово');
  finish();
  // This opens the group; the button of the single file shows only inside it.
  await userEvent.click(button('Прочитал 1 файл'));
  await expect.element(button('Прочитал «план.md»')).toBeVisible();

  const { info, parts } = written('Готово', { created: 1, completed: 2 });
  // On return the chat is read from the history, so it has to hold what was streamed before.
  main.history = [question, { info, parts: [...parts, read] }];
  await userEvent.click(sidebar.getByRole('button', { name: 'Письмо' }));
  await expect.element(page.getByRole('heading', { name: 'Письмо' })).toBeVisible();
  await userEvent.click(sidebar.getByRole('button', { name: 'Отчёт' }));
  // Nothing was pressed since the return, so the group must have opened by itself.
  await expect.element(button('Прочитал «план.md»')).toBeVisible();
});

test('the browser knows in each chat whether the agent may work unseen', async () => {
  await openApp({ signedIn: true, sessionStatus: success('idle'), answers: { chatListSessions } });
  // Reads the whole list of calls, so the first two checks also catch a mode that is told twice.
  const told = () => main.received('browserAgentMode').map(({ sessionID, mode }) => `${sessionID} ${mode}`);
  await expect.poll(told).toEqual(['session-1 manual']);
  await userEvent.click(button('Режим разрешений: Ручной'));
  await userEvent.click(page.getByRole('menuitemradio', { name: /^Авто/ }));
  await expect.poll(told).toEqual(['session-1 manual', 'session-1 auto']);
  await userEvent.click(sidebar.getByRole('button', { name: 'Письмо' }));
  // The automatic mode was chosen for the first chat alone; the second must be announced with its
  // own, still manual.
  await expect.poll(() => told().at(-1)).toBe('session-2 manual');
});

test('a chat that is opened before the engine runs, and so before anybody knows whose it is, is this device’s', async () => {
  let run = () => {};
  // Holds the engine back until run is called, so the click on the chat surely comes first.
  const running = new Promise<void>((resolve) => {
    run = resolve;
  });
  const lists = { next_cursor: null, onServer: [], deleting: [], parked: [], waiting: [] };
  const items = [thread('session-2', { info: { title: 'Письмо' } })];
  await openApp({
    signedIn: true,
    sessionStatus: success('idle'),
    answers: {
      chatListSessions,
      chatEnsureEngine: () => running.then(() => ({ status: 'ready', reason: null })),
      chatListThreads: () => success({ ...lists, items }),
      chatRemoteMessages: () => success([]),
    },
  });
  await userEvent.click(sidebar.getByRole('button', { name: 'Письмо' }).last());
  // With the engine ready, the start opens a read-only chat again, now that its owner can be told.
  run();
  await expect.element(page.getByRole('heading', { name: 'Письмо' })).toBeVisible();
  // The field is the proof: it must be there for a chat of this device.
  await expect.element(messageField).toBeVisible();
});

test('a chat that takes long to open is marked at once, and told of after a second', async () => {
  await openApp({ signedIn: true, sessionStatus: success('idle'), answers: { chatListSessions } });
  await expect.element(page.getByRole('heading', { name: 'Отчёт' })).toBeVisible();
  let read = () => {};
  // Replaced only after the first chat is there, so that only the reading of the second one hangs.
  main.answers.chatLoadMessages = () =>
    new Promise((resolve) => {
      read = () => resolve(success([]));
    });
  // Only timeouts are faked, so the notice waits for the moved clock while everything else in the
  // browser runs on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const row = sidebar.getByRole('button', { name: 'Письмо' });
  await userEvent.click(row);
  // The row is marked while the messages are still being read.
  await expect.element(row).toHaveAttribute('aria-current', 'true');
  const notice = page.getByText('Открываю чат…');
  // 900 and then 100 milliseconds make the full second: nothing may show before it, and the notice
  // must show at its end.
  vi.advanceTimersByTime(900);
  expect(notice.query()).toBeNull();
  vi.advanceTimersByTime(100);
  await expect.element(notice).toBeVisible();
  read();
  await expect.element(page.getByRole('heading', { name: 'Письмо' })).toBeVisible();
  // Once the chat is open, the notice has to be gone as well.
  expect(notice.query()).toBeNull();
});

test('what is being written stays in its chat, while somebody else writes there and while it is left', async () => {
  let readOn = () => {};
  await openApp({
    signedIn: true,
    history: [question, written('Хорошо', { created: 1, completed: 2 })],
    sessionStatus: success('idle'),
    answers: { chatListSessions },
  });
  // Two texts are left half done: the change of the question, which becomes 'Как дела? Точнее',
  // and the start of a new message.
  await userEvent.click(button('Изменить'));
  await userEvent.keyboard(' Точнее');
  await userEvent.click(messageField);
  await userEvent.keyboard('Поло');
  const reading = new Promise<void>((resolve) => {
    readOn = resolve;
  });
  // The second read of the chat waits for readOn, which leaves time to type while it is under way.
  main.answers.chatLoadMessages = async () => {
    await reading;
    return success([question, written('От задачи', { created: 1, completed: 2 })]);
  };
  // The status is set before the event, so that asking for it agrees with what the event says.
  main.sessionStatus = success('busy');
  main.event('session.status', { status: { type: 'busy' } });
  // The first read was the opening of the chat, the second follows from the busy status.
  await expect.poll(() => main.received('chatLoadMessages').length).toBe(2);
  // Typed between the request and its answer: 'Поло' and 'вина' must end up as one word, with the
  // focus kept.
  await userEvent.keyboard('вина');
  readOn();
  await expect.element(answer).toHaveTextContent('От задачи');
  const edited = page.getByRole('textbox', { name: 'Изменить сообщение' });
  await expect.element(edited).toHaveValue('Как дела? Точнее');
  await expect.element(messageField).toHaveValue('Половина');
  await expect.element(messageField).toHaveFocus();

  await userEvent.click(sidebar.getByRole('button', { name: 'Письмо' }));
  await expect.element(page.getByRole('heading', { name: 'Письмо' })).toBeVisible();
  // Neither text may follow the person into the other chat.
  await expect.element(messageField).toHaveValue('');
  expect(edited.query()).toBeNull();
  await userEvent.click(sidebar.getByRole('button', { name: 'Отчёт' }));
  await expect.element(messageField).toHaveValue('Половина');
  await expect.element(edited).toHaveValue('Как дела? Точнее');
});

test('a message that can’t be sent after its chat was left is told of, and its words wait there', async () => {
  let refuse = () => {};
  const refused = () =>
    new Promise<ReturnType<typeof refusal>>((resolve) => {
      // Each call puts its own promise behind refuse, so the name always settles the latest
      // request. The test uses this twice, for making a chat and then for reading one.
      refuse = () => resolve(refusal('Нет места.'));
    });
  await openApp({
    signedIn: true,
    history: [question, written('Хорошо', { created: 1, completed: 2 })],
    sessionStatus: success('idle'),
    answers: { chatListSessions, chatCreateSession: refused },
  });
  await userEvent.click(newChat);
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Длинное письмо{Enter}');
  // The choice of a temporary chat goes away once the message is on its way, so the chat is left
  // only after sending has begun.
  await expect.element(button('Временный')).not.toBeInTheDocument();
  await userEvent.click(sidebar.getByRole('button', { name: 'Отчёт' }));
  await expect.element(answer).toHaveTextContent('Хорошо');
  refuse();
  const told = page.getByRole('alert');
  // The two parts of the alert stand in separate elements, so their texts meet without a space.
  await expect.element(told).toHaveTextContent('ждёт в новом чатеНе удалось создать чат: Нет места.');
  // Pressed so that the next alert isn't mistaken for this one.
  await userEvent.click(told.getByRole('button'));

  await userEvent.click(button('Изменить'));
  // Counted before sending, because sending a changed message reads the chat once more, and that
  // read is the one to be refused.
  const opened = main.received('chatLoadMessages').length;
  main.answers.chatLoadMessages = refused;
  await userEvent.keyboard(' Точнее{Enter}');
  await expect.poll(() => main.received('chatLoadMessages').length).toBe(opened + 1);
  // The held read is already under way; without this, chats opened from here on would hang too.
  delete main.answers.chatLoadMessages;
  await userEvent.click(newChat);
  // The words of the refused first message wait in the new chat, as the alert said.
  await expect.element(messageField).toHaveValue('Длинное письмо');
  refuse();
  await expect.element(told).toHaveTextContent('ждёт в своём чатеНе удалось перемотать историю: Нет места.');
  await userEvent.click(told.getByRole('button'));
  await userEvent.click(sidebar.getByRole('button', { name: 'Отчёт' }));
  // The changed text comes back in the message field, not in the field for changing an earlier
  // message.
  await expect.element(messageField).toHaveValue('Как дела? Точнее');
});

test('a change begun in an earlier message goes on after a restart, however long it takes to be read', async () => {
  // The key of a change contains the original words of its message, here those of the question in
  // the history.
  const left = { text: '', edits: { '0 Как дела?': 'Как твои дела?' }, outgoing: [] };
  await openApp({
    signedIn: true,
    sessionStatus: success('idle'),
    history: [question, written('Добрый день', { created: 1, completed: 2 })],
    answers: {
      chatListSessions,
      async chatUnsentTexts() {
        // The delay gives the history time to be shown first; the change must then still be put
        // into its message.
        await new Promise((resolve) => setTimeout(resolve, 300));
        return success({ 'session-1': left });
      },
    },
  });
  await expect.element(page.getByRole('textbox', { name: 'Изменить сообщение' })).toHaveValue('Как твои дела?');
});

test('nothing can be written into a chat whose history is missing, until it is there', async () => {
  await openApp({
    signedIn: true,
    answers: { chatListSessions, chatLoadMessages: () => refusal('Нет связи.') },
    sessionStatus: success('idle'),
  });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось загрузить переписку');
  // Without the history there is no field at all, rather than one that refuses to send.
  await expect.element(messageField).not.toBeInTheDocument();
  // The answer is replaced before the button is pressed, as the retry reads at once.
  main.answers.chatLoadMessages = () => success([question, written('Хорошо', { created: 1, completed: 2 })]);
  await userEvent.click(button('Повторить'));
  await expect.element(answer).toHaveTextContent('Хорошо');
  // The field is new on the page, and the focus must go there without a click.
  await expect.element(messageField).toHaveFocus();
});

test('a temporary chat asks before it goes; Escape keeps it, with the focus where one writes', async () => {
  await openApp({ signedIn: true, answers: { chatDiscardTemporary: () => success(null) } });
  await userEvent.click(button('Временный'));
  await userEvent.click(messageField);
  await userEvent.keyboard('Секрет{Enter}');
  // The chat must have been made as a temporary one before the test tries to leave it.
  await expect.poll(() => main.received('chatCreateSession')).toMatchObject([{ temporary: true }]);
  await userEvent.click(button(/^Новый чат/).first());
  const dialog = page.getByRole('dialog', { name: 'Покинуть временный чат?' });
  await expect.element(dialog).toHaveTextContent('Ответ прервётся, а чат исчезнет.');
  // Escape means staying: the message is still shown, and the focus returns from the dialog to the
  // field.
  await userEvent.keyboard('{Escape}');
  await expect.element(messageField).toHaveFocus();
  await expect.element(page.getByText('Секрет')).toBeVisible();

  await userEvent.click(button(/^Новый чат/).first());
  // Only this button removes the chat. The single discard counted at the end also shows that
  // Escape sent none.
  await userEvent.click(button('Уйти и удалить'));
  await expect.element(page.getByText('Секрет')).not.toBeInTheDocument();
  await expect.element(messageField).toHaveFocus();
  await expect.poll(() => main.received('chatDiscardTemporary').length).toBe(1);
});

test('a turn that waits for the person says so, and can be stopped', async () => {
  await openApp({ signedIn: true });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Удали всё{Enter}');
  await expect.poll(() => main.prompts.length).toBe(1);
  main.beginAnswer();
  // The call id 'call_1' is what ties the permission request below to this running step.
  const tool = { id: 'call', messageID: 'answer-1', type: 'tool', tool: 'write', callID: 'call_1' };
  main.event('message.part.updated', { part: { ...tool, state: { status: 'running', input: {} } } });
  main.event('permission.asked', {
    id: 'per_1',
    sessionID: 'session-1',
    permission: 'write',
    tool: { callID: 'call_1' },
  });
  await expect.element(answer).toHaveTextContent('Жду вашего решения');
  await userEvent.click(button('Остановить ход'));
  await expect.poll(() => main.aborts).toBe(1);
  // After the abort was asked for, the fake engine reports the broken turn and then rest, which is
  // what ends the turn on the page.
  main.event('session.error', { error: { name: 'MessageAbortedError' } });
  main.event('session.idle');
  await expect.element(answer).toHaveTextContent('Остановлено');
  // The question for permission must not outlive the turn that asked it.
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument();

  const consent = { directory: '/chats/session-1', weakenings: ['свои навыки'], state: 'skills=1' };
  // A refusal that carries a consent is a question to the person, so the second turn waits as well
  // instead of failing.
  main.prompt = { ...refusal('Нужно согласие.'), consent };
  await messageField.fill('Удали половину');
  await userEvent.keyboard('{Enter}');
  // The first answer is still in the chat, hence the last one.
  await expect.element(answer.last()).toHaveTextContent('Жду вашего решения');
  await userEvent.click(button('Отмена'));
});

test('what is being written outlives an engine that gives up', async () => {
  await openApp({ signedIn: true });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Черновик');
  main.pushEngine('fatal');
  await expect.element(page.getByRole('heading', { name: 'Ассистент не запустился' })).toBeVisible();
  // The field leaves the page altogether, so the draft has to be kept somewhere other than in the
  // field.
  await expect.element(messageField).not.toBeInTheDocument();
  // Set before the button is pressed, so that the new attempt finds a running engine.
  main.engine = 'ready';
  await userEvent.click(button('Попробовать снова'));
  await expect.element(messageField).toHaveValue('Черновик');
  await expect.element(messageField).toHaveFocus();

  // An engine that goes idle with a reason brings a notice with its own button, other than the
  // full heading above.
  main.push('chatEngineStateChanged', { status: 'idle', reason: 'No server' });
  await expect.element(page.getByText('Ассистент не перезапустился: сервер не ответил')).toBeVisible();
  await userEvent.click(button('Повторить'));
  await expect.element(messageField).toHaveFocus();
});

test('after a folder was chosen, and where the open chat is pressed once more, one can go on writing', async () => {
  // Given its real function only when the folder is asked for, hence the wait for chatPickFolder
  // before it is called.
  let choose = () => {};
  const folder = { workingDirectory: '/work', resolvedWorkingDirectory: '/work' };
  await openApp({
    signedIn: true,
    answers: {
      chatListSessions,
      chatSetWorkingDirectory: () => success(folder),
      chatPickFolder: () =>
        new Promise((resolve) => {
          choose = () => resolve({ kind: 'picked', path: '/work' });
        }),
    },
    sessionStatus: success('idle'),
  });
  await expect.element(messageField).toHaveFocus();
  // Pressing the sidebar's buttons takes the focus out of the field. The check after it makes sure
  // of that, or the focus found later would prove nothing.
  await userEvent.click(button(/^Скрыть боковую панель/));
  await userEvent.click(button(/^Показать боковую панель/));
  await expect.element(messageField).not.toHaveFocus();
  main.push('menuCommand', 'open-folder');
  await expect.poll(() => main.received('chatPickFolder').length).toBe(1);
  choose();
  await expect.element(messageField).toHaveFocus();

  // This chat is already open, so no change of chat can bring the focus; the press itself must.
  await userEvent.click(sidebar.getByRole('button', { name: 'Отчёт' }));
  await expect.element(messageField).toHaveFocus();
});

test('selecting all outside of fields takes the conversation, and nothing around it', async () => {
  await openApp({
    signedIn: true,
    history: [question, written('Хорошо', { created: 1, completed: 2 })],
    answers: { chatListSessions },
    sessionStatus: success('idle'),
  });
  // The click puts the focus outside of the message field, where the shortcut would select only
  // the field's own text.
  await userEvent.click(answer);
  await userEvent.keyboard('{Control>}a{/Control}');
  const selected = String(getSelection());
  expect(selected).toContain('Как дела?');
  expect(selected).toContain('Хорошо');
  // These names stand in the sidebar, so finding one would mean that the selection reached beyond
  // the conversation.
  expect(selected).not.toMatch(/Отчёт|Письмо|Новый чат/);
});
