/*
 * Plays whole conversations through the opened app, with `main` standing in for the other end of
 * the bridge. A test types into the message field, then has `main` write an answer, push engine
 * states or raise events, and reads the outcome from the page and from the calls that `main` has
 * recorded. What `main` holds as history, prompt reply or session status must be set before the
 * step that makes the app read it. Most checks wait and try again, since the page follows the
 * events with some delay.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ChatResult } from '../../shared/chat-result.ts';
import { main } from '../testing/fake-bridge.ts';
import { messageField } from '../testing/message-field.ts';
import { openApp } from '../testing/open-app.tsx';

/**
 * Matches the articles of all answers, so a test with a second answer takes `answer.last()`: a
 * locator that finds several elements can't be resolved to one.
 */
const answer = page.getByRole('article', { name: 'Ассистент' });
const stop = page.getByRole('button', { name: 'Остановить' });
/**
 * A fixed start for recorded answers: an end 5,000 ms later must be shown as «Работал 5 с»,
 * whatever the clock says during the test.
 */
const BEGUN = Date.UTC(2026, 0, 12);

/**
 * The status is read from an attribute and not from the visible text, and looked up anew with each
 * poll because the element may be replaced meanwhile. A part of the line is enough, so «Работал »
 * fits any duration.
 */
async function expectAnswer(text: string, statusLine: string): Promise<void> {
  await expect.element(answer.last()).toHaveTextContent(text);
  const line = () => answer.last().element().querySelector('[data-status-target]')?.getAttribute('data-status-target');
  await expect.poll(line).toContain(statusLine);
}

/**
 * Keys go to whatever has the focus, hence the wait before typing. The prompts are counted before
 * Enter, so that the wait ends with this prompt and not with an earlier one. It can't be used
 * where no prompt is to arrive, as when the chat is still being made.
 */
async function ask(text: string): Promise<void> {
  await expect.element(messageField).toHaveFocus();
  const asked = main.prompts.length;
  await userEvent.keyboard(`${text}{Enter}`);
  await expect.poll(() => main.prompts.length).toBe(asked + 1);
}

test('a message goes out with Enter, and its answer grows word by word', async () => {
  await openApp({ signedIn: true });
  await ask('Привет,{Shift>}{Enter}{/Shift}Орванта');
  expect(main.prompts[0]).toMatchObject({
    sessionID: 'session-1',
    modelID: 'model-1',
    parts: [{ type: 'text', text: 'Привет,\nОрванта' }],
  });
  // The line break was sent as such, but `toHaveTextContent` folds white space, so it's compared
  // as a space here.
  await expect.element(page.getByRole('article', { name: 'Вы' })).toHaveTextContent('Привет, Орванта');
  await expect.element(messageField).toHaveValue('');

  const { write, finish } = main.beginAnswer();
  write('Добрый');
  await expectAnswer('Добрый', 'Пишу ответ…');
  write(' день!');
  await expectAnswer('Добрый день!', 'Пишу ответ…');
  finish();
  await expectAnswer('Добрый день!', 'Работал ');
});

test('a new word redraws its own paragraph only', async () => {
  await openApp({ signedIn: true });
  await ask('Привет');
  const { write } = main.beginAnswer();
  write('Первый абзац\n\nВторой');
  // Both paragraphs must be on the page before the observer starts, or their own first drawing
  // would count as a change.
  await expect.element(page.getByText('Второй')).toBeVisible();

  // Holds the text of each changed node as it is when the observer reports, which is after the
  // change. Had the list around the paragraphs been touched, its text would hold «Первый абзац»
  // too and the comparison would fail. The set folds repeated changes of the same text into one.
  const changed = new Set<string | null>();
  const observer = new MutationObserver((records) => {
    for (const { target } of records) changed.add(target.textContent);
  });
  observer.observe(document.body, { subtree: true, childList: true, characterData: true });
  write(' абзац');
  await expect.element(page.getByText('Второй абзац')).toBeVisible();
  observer.disconnect();
  expect([...changed]).toEqual(['Второй абзац']);
});

test('stopping keeps what was written, stops the engine, and leaves the next message to be answered', async () => {
  await openApp({ signedIn: true });
  await ask('Расскажи');
  main.beginAnswer('answer-1').write('Жил-был');
  await expect.element(answer).toHaveTextContent('Жил-был');
  await userEvent.click(stop);
  await expectAnswer('Жил-был', 'Остановлено');
  expect(main.aborts).toBe(1);

  await ask('Дальше');
  // The stopped turn's own ending comes late.
  const info = { id: 'answer-1', role: 'assistant', time: { created: 1_000, completed: 2_000 } };
  // All three come after the second question was sent. The first two tell of a stopped answer,
  // while `session.idle` is raised without naming any, so the new turn mustn't take it for its own
  // end.
  main.event('message.updated', { info });
  main.event('session.error', { error: { name: 'MessageAbortedError' } });
  main.event('session.idle');
  main.beginAnswer('answer-2').write('кот');
  await expectAnswer('кот', 'Пишу ответ…');
});

test('an answer that the engine doesn’t stop is shown to go on', async () => {
  await openApp({ signedIn: true, answers: { chatAbort: () => ({ ok: false, reason: 'Нет ответа.' }) } });
  await ask('Расскажи');
  const { write } = main.beginAnswer();
  write('Жил-был');
  await expect.element(answer).toHaveTextContent('Жил-был');
  const part = { id: 'answer-1-text', messageID: 'answer-1', type: 'text', text: 'Жил-был' };
  // The answer is recorded without a `completed` time, so it's still being written. This stands
  // ready before the click because the app loads the messages once the stop has been refused.
  main.history = [
    { info: { id: 'question-1', role: 'user' }, parts: [{ type: 'text', text: 'Расскажи' }] },
    { info: { id: 'answer-1', role: 'assistant', time: { created: 1_000 } }, parts: [part] },
  ];
  await userEvent.click(stop);
  await expect.poll(() => main.received('chatLoadMessages').length).toBeGreaterThan(0);
  // The button stays for as long as the answer runs, and the words written afterwards must still
  // reach the same answer.
  await expect.element(stop).toBeInTheDocument();
  write(' кот');
  await expectAnswer('Жил-был кот', 'Пишу ответ…');
});

test('a message that is stopped while its chat is being made is back in the field, and no empty chat stays', async () => {
  const value = {
    id: 'session-1',
    directory: '/',
    workingDirectory: null,
    resolvedWorkingDirectory: null,
    title: null,
  };
  // The executor of a promise runs at once, so `create` already resolves it when the test goes on.
  // Until it's called, the chat is still being made.
  let create = () => {};
  const created = new Promise<ChatResult<typeof value>>((resolve) => {
    create = () => resolve({ ok: true, value });
  });
  await openApp({ signedIn: true, answers: { chatCreateSession: () => created } });
  await expect.element(messageField).toHaveFocus();
  // `ask` would wait in vain here: no prompt goes out before the chat exists.
  await userEvent.keyboard('Рано{Enter}');
  await userEvent.click(stop);
  await expect.element(messageField).toHaveValue('Рано');
  await expect.element(messageField).toHaveFocus();
  // The chat comes into being after the stop. Nobody wants it any more, so it has to be deleted
  // again.
  create();
  await expect.poll(() => main.received('chatDeleteSession').length).toBe(1);
  await expect.element(answer).not.toBeInTheDocument();
  // «Рано» is back in the field with the cursor behind it, so these keys add to it and one prompt
  // carries both. It needs a second chat, as the first one was thrown away.
  await ask(' или вовремя');
  expect(main.prompts).toMatchObject([{ parts: [{ text: 'Рано или вовремя' }] }]);
  expect(main.received('chatCreateSession')).toHaveLength(2);
});

test('a refused message comes back into the composer until it is sent again, unless something new stands there', async () => {
  await openApp({ signedIn: true, prompt: { ok: false, reason: 'Сервер не отвечает.' } });
  await ask('Важное письмо');
  await expect.element(answer).toHaveTextContent('Не удалось отправить: Сервер не отвечает.');
  await expect.element(messageField).toHaveValue('Важное письмо');

  let refuse = () => {};
  // The next prompt stays unanswered until `refuse` is called, which leaves time to type something
  // else in between.
  main.prompt = new Promise((resolve) => {
    refuse = () => resolve({ ok: false, reason: 'Нет связи.' });
  });
  await userEvent.click(page.getByRole('button', { name: 'Повторить' }));
  // Sending again takes the returned words out of the field; otherwise they'd stand there twice,
  // as a message and as a draft.
  await expect.element(messageField).toHaveValue('');
  await userEvent.keyboard('Уже другое');
  refuse();
  await expect.element(answer.last()).toHaveTextContent('Нет связи.');
  await expect.element(messageField).toHaveValue('Уже другое');
});

test('an engine that dies in the middle of an answer is told in the chat, and the next message is sent', async () => {
  await openApp({ signedIn: true });
  await ask('Привет');
  main.beginAnswer().write('Добрый');
  main.pushEngine('restarting');
  await expectAnswer('Добрый', 'Ассистент остановился посреди ответа');
  main.pushEngine('ready');
  await ask('Ещё раз');
  main.beginAnswer('answer-2').write('Добрый день');
  await expectAnswer('Добрый день', 'Пишу ответ…');
});

test('words lost with the event stream are caught up from the history', async () => {
  await openApp({ signedIn: true });
  await ask('Привет');
  const { write } = main.beginAnswer();
  write('Добрый');
  await expect.element(answer).toHaveTextContent('Добрый');

  // `time` decides how the answer is read: with `created` alone it goes on, with `completed` it
  // has ended.
  const recorded = (text: string, time: object) => [
    { info: { id: 'question-1', role: 'user' }, parts: [] },
    {
      info: { id: 'answer-1', role: 'assistant', time },
      parts: [{ id: 'answer-1-text', messageID: 'answer-1', type: 'text', text }],
    },
  ];
  // «день» never came as an event. The app can learn of it from the history alone, which it reads
  // when the stream resumes.
  main.history = recorded('Добрый день', { created: BEGUN });
  main.resumeEngineStream();
  await expectAnswer('Добрый день', 'Пишу ответ…');
  // New words must join the text that was caught up, not the shorter one from before the gap.
  write(', Анна');
  await expectAnswer('Добрый день, Анна', 'Пишу ответ…');

  // This time the end itself was missed: no event tells of it, so idle status and finished record
  // have to be enough.
  main.sessionStatus = { ok: true, value: 'idle' };
  main.history = recorded('Добрый день, Анна Ивановна!', { created: BEGUN, completed: BEGUN + 5_000 });
  main.resumeEngineStream();
  await expectAnswer('Добрый день, Анна Ивановна!', 'Работал 5 с');
});
