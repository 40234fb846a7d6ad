/*
 * Drives the opened app in a browser, with a plugged-in test microphone and prepared answers from
 * a fake main process. The tests speak, stop or leave, and then look at three things: the text of
 * the field, the state of the microphone track, and the calls that keep, forget and transcribe a
 * recording. Together they pin that a recording is forgotten only once its words have arrived or
 * the person has cancelled it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { refusal, success } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';
import { plugMicrophone } from '../../testing/plug-microphone.ts';
import { session } from '../../testing/sample-chats.ts';

const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * The element itself, because the tests set and read its selection.
 */
const area = () => messageField.element() as HTMLTextAreaElement;

/**
 * Leaves the focus on the stop button, so a following Enter stops and Escape cancels. It returns
 * only after a piece of sound was kept, so the recording isn't empty.
 */
async function speak(): Promise<void> {
  await userEvent.click(button('Записать голосом'));
  await expect.element(button('Остановить запись')).toHaveFocus();
  // The first piece of it comes after a second.
  await expect.poll(() => main.received('chatKeepRecording').length).toBeGreaterThan(0);
}

test('what nobody could write down waits beside the field, and then takes the place of the selected word', async () => {
  const { track } = plugMicrophone();
  // Taken in order: the first attempt fails and the second succeeds. A third would find no answer.
  const heard = [refusal('Сервер недоступен.'), success({ text: 'друг ' })];
  await openApp({ signedIn: true, answers: { chatTranscribe: () => heard.shift()! } });
  await userEvent.fill(messageField, 'Привет мир и все');
  // From 7 up to 10 is the word "мир".
  area().setSelectionRange(7, 10);
  await speak();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Сервер недоступен.')).toBeVisible();
  expect(track().readyState).toBe('ended');
  // A failed attempt must not forget the sound, or there would be nothing to send again.
  expect(main.received('chatForgetRecording')).toEqual([]);

  await userEvent.click(button('Повторить'));
  await expect.element(messageField).toHaveValue('Привет друг и все');
  // The caret stands at 11, right behind the word. The space that came with "друг " was trimmed,
  // and the one already in the text is used.
  expect(area().selectionStart).toBe('Привет друг'.length);
  await expect.element(messageField).toHaveFocus();
  await expect.poll(() => main.received('chatForgetRecording')).toHaveLength(1);
  const [first, second] = main.received('chatTranscribe');
  expect(second).toEqual(first);
  // Undo works only if the words went in as an edit and not by setting the value.
  await userEvent.keyboard('{ControlOrMeta>}z{/ControlOrMeta}');
  await expect.element(messageField).toHaveValue('Привет мир и все');
});

test('a recording goes on while somebody else writes in the chat, and ends when the chat is left', async () => {
  const { track } = plugMicrophone();
  const chats = [session('session-1', { title: 'Отчёт' }), session('session-2', { title: 'Письмо' })];
  await openApp({
    signedIn: true,
    sessionStatus: success('idle'),
    answers: { chatListSessions: () => success(chats), chatTranscribe: () => success({ text: 'Сказанное' }) },
  });
  await expect.element(page.getByRole('heading', { name: 'Отчёт' })).toBeVisible();
  await userEvent.fill(messageField, 'Написанное');
  await speak();
  // History and status are in place before the event goes out, since the question can show up only
  // when the app reads them after it.
  main.history = [
    { info: { id: 'q', role: 'user', time: { created: 1 } }, parts: [{ type: 'text', text: 'Как дела?' }] },
    { info: { id: 'a', role: 'assistant', time: { created: 1 } }, parts: [] },
  ];
  main.sessionStatus = success('busy');
  main.event('session.status', { status: { type: 'busy' } });
  await expect.element(page.getByText('Как дела?')).toBeVisible();
  expect(track().readyState).toBe('live');
  await expect.element(button('Остановить запись')).toBeVisible();

  await userEvent.click(page.getByRole('button', { name: 'Письмо' }));
  await expect.element(page.getByRole('heading', { name: 'Письмо' })).toBeVisible();
  expect(track().readyState).toBe('ended');
  // The words belong to the chat they were spoken in, so the other one stays empty.
  await expect.element(messageField).toHaveValue('');
  await userEvent.click(page.getByRole('button', { name: 'Отчёт' }));
  // The field was gone when the words came, so they were added to its draft after a blank line,
  // not at a caret.
  await expect.element(messageField).toHaveValue('Написанное\n\nСказанное');
});

test('the microphone goes off under a screen that lies over the chat, and the words come into the field', async () => {
  const { track } = plugMicrophone();
  await openApp({ signedIn: true, answers: { chatTranscribe: () => success({ text: 'Сказанное' }) } });
  await speak();
  // This covers the chat without removing it. The level lane notices that and stops the recording.
  await userEvent.click(page.getByRole('button', { name: 'Файлы' }));
  await expect.element(page.getByText('Запись остановлена.')).toBeVisible();
  await expect.poll(() => track().readyState).toBe('ended');
  // The arriving words must not pull the focus back to the covered field.
  await expect.element(page.getByRole('searchbox')).toHaveFocus();
  await userEvent.click(button('Назад'));
  await expect.element(messageField).toHaveValue('Сказанное');
});

test('a long recording that was cancelled can be had back, and nobody has to wait until it is written down', async () => {
  plugMicrophone();
  let later = 0;
  // Taken before the spy is set; otherwise the mocked clock would call itself without end.
  const now = performance.now.bind(performance);
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + later);
  onTestFinished(() => clock.mockRestore());
  // Never answers, so only putting it off can end the wait.
  await openApp({ signedIn: true, answers: { chatTranscribe: () => new Promise(() => {}) } });
  await speak();
  // One minute ahead is far beyond the five seconds from which a cancelled recording is offered
  // back.
  later = 60_000;
  await expect.poll(() => main.received('chatKeepRecording').at(-1)?.durationMs).toBeGreaterThan(later);
  // The count before cancelling is also the index of the first call after it.
  const known = main.received('chatKeepRecording').length;
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => main.received('chatForgetRecording')).toHaveLength(1);
  await userEvent.click(button('Вернуть'));
  // Cancelling had forgotten the sound, so bringing it back has to keep it again from its first
  // byte.
  await expect.poll(() => main.received('chatKeepRecording')[known]?.start).toBe(0);

  await userEvent.click(button('Повторить'));
  await userEvent.fill(messageField, 'Без записи');
  await expect.element(button('Отправить')).toBeDisabled();
  // Putting off settles the wait with a refusal: sending is free again, and the recording stays to
  // be retried.
  await userEvent.click(button('Отложить'));
  await expect.element(button('Отправить')).toBeEnabled();
  await expect.element(button('Повторить')).toBeEnabled();
});
