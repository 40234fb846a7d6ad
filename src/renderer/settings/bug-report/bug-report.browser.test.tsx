/*
 * Drives the report dialog inside the whole app, with the main process faked: `openApp` takes the
 * answers, and `main` tells what was received and pushes changes of the sign-in. Two of the tests
 * keep the submission pending and settle it by hand, to look at the dialog while a report is on
 * its way. Together they follow a draft through closing, failed sending, another failure, another
 * person and dictation.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { BugReportOutcome } from '../../../shared/bug-report-submission.ts';
import { refusal, success } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { openApp } from '../../testing/open-app.tsx';
import { plugMicrophone } from '../../testing/plug-microphone.ts';
import { openBugReport } from './bug-report-opening.ts';

/**
 * Locators search the page anew at each use, so these constants go on working after the dialog has
 * closed and opened again.
 */
const dialog = page.getByRole('dialog', { name: 'Сообщить о проблеме' });
const text = dialog.getByRole('textbox', { name: 'Опишите проблему' });
const button = (name: string) => dialog.getByRole('button', { name, exact: true });
/**
 * Counts at once without waiting, so it is polled wherever pictures may still be being read.
 */
const pictures = () => dialog.getByRole('img').elements().length;
const opener = page.getByRole('button', { name: 'Сообщить о проблеме' });

/**
 * The marks by which a WebP file is recognised. `file` calls it a PNG by default, so the
 * `image/webp` expected in the submission can only come from the content.
 */
const WEBP = 'RIFF\0\0\0\0WEBPVP8 ';
const file = (name: string, content: BlobPart, type = 'image/png') => new File([content], name, { type });

/**
 * Gives false when a handler prevented the default, which means that the dialog took the paste
 * over, and true when the browser may go on with it. An event made by a script inserts no text
 * itself, so the words never reach the field.
 */
function paste(files: readonly File[], words = ''): boolean {
  const clipboardData = new DataTransfer();
  for (const one of files) clipboardData.items.add(one);
  if (words) clipboardData.setData('text/plain', words);
  return text.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

test('a report keeps its text and pictures until it is sent, and nothing changes in it meanwhile', async () => {
  // Replaced at each submission by one that settles that very promise, so it must be called only
  // after the sending has begun.
  let answer = (_: BugReportOutcome | Error) => {};
  await openApp({
    signedIn: true,
    answers: {
      bugReportSubmit: () =>
        new Promise((resolve, reject) => {
          answer = (outcome) => (outcome instanceof Error ? reject(outcome) : resolve(outcome));
        }),
    },
  });
  await userEvent.click(opener);
  await expect.element(text).toHaveFocus();
  await userEvent.click(button('Отправить'));
  await expect.element(dialog.getByText('Опишите, что случилось')).toBeVisible();
  await userEvent.fill(text, 'Не печатает');
  await expect.element(dialog.getByText('Опишите, что случилось')).not.toBeInTheDocument();
  // Its name says PNG.
  expect(paste([file('снимок.png', WEBP), file('заметки.png', 'текст')])).toBe(false);
  await expect.poll(pictures).toBe(1);
  await expect.element(dialog.getByText('Приложить можно только картинку')).toBeVisible();
  // With words beside the picture the picture is still taken, but the default isn't prevented, so
  // that the words of a real paste would get in too.
  expect(paste([file('второй.png', WEBP)], 'и слова')).toBe(true);
  await expect.poll(pictures).toBe(2);

  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).not.toBeInTheDocument();
  await userEvent.click(opener);
  await expect.element(text).toHaveValue('Не печатает');
  expect(pictures()).toBe(2);

  await userEvent.click(button('Отправить'));
  await expect.element(button('Отправляем…')).toHaveFocus();
  // Typing during the sending must change nothing: what is on its way and what is in the field
  // stay the same.
  await userEvent.click(text);
  await userEvent.keyboard(' и не сканирует');
  await expect.element(text).toHaveValue('Не печатает');
  // A rejected call gives the draft back for another try, text and pictures included.
  answer(new Error('The disk is full'));
  await expect.element(page.getByText('Не удалось собрать отчёт')).toBeVisible();
  await expect.element(text).toHaveValue('Не печатает');

  await userEvent.click(button('Отправить'));
  await expect.poll(() => main.received('bugReportSubmit')).toHaveLength(2);
  // The second entry is the retry, as the failed attempt was received too. Both pictures are in
  // it, though the text file never was.
  expect(main.received('bugReportSubmit')[1]).toMatchObject({
    message: 'Не печатает',
    kind: 'problem',
    images: [{ mime: 'image/webp' }, { mime: 'image/webp' }],
  });
  answer({ state: 'sent', code: 'К-17' });
  await expect.element(page.getByText('К-17')).toBeVisible();
  await expect.element(dialog).not.toBeInTheDocument();
  await userEvent.click(opener);
  await expect.element(text).toHaveValue('');
  expect(pictures()).toBe(0);
});

test('a failure is reported without a word of the person’s, and the next one begins without its pictures', async () => {
  await openApp({ signedIn: true, answers: { bugReportSubmit: () => ({ state: 'queued' }) } });
  await expect.element(opener).toBeVisible();
  // Opened through the store, with the context that a failing screen would give.
  openBugReport('Ответ не получен');
  await expect.element(text).toHaveFocus();
  paste([file('снимок.png', WEBP)]);
  await expect.poll(pictures).toBe(1);
  await userEvent.click(button('Отмена'));
  // Another context makes the draft drop its pictures, though cancelling had kept them.
  openBugReport('Движок не запустился');
  await expect.poll(pictures).toBe(0);
  await userEvent.click(button('Отправить'));
  await expect.element(page.getByText('Отчёт сохранён')).toBeVisible();
  // With no text written, the context alone makes up the message and is enough for the report not
  // to count as empty.
  expect(main.received('bugReportSubmit')).toEqual([{ message: 'Движок не запустился', kind: 'problem', images: [] }]);
});

test('a text that was being written when the sign-in ended waits for its person, unless it went out', async () => {
  const told = (id: string): BoxReply => ({
    outcome: 'response',
    status: 200,
    body: { user: { id, email: `${id}@example.org`, name: id, role: 'member' }, groups: [], presets: [] },
  });
  let who = 'anna';
  let answer = (_: BugReportOutcome) => {};
  const bugReportSubmit = () =>
    new Promise<BugReportOutcome>((resolve) => {
      answer = resolve;
    });
  await openApp({ signedIn: true, answers: { apiRequest: () => told(who), bugReportSubmit } });
  await expect.element(page.getByRole('button', { name: 'anna' })).toBeVisible();
  // The person is changed before the sign-in is pushed, because `told` reads `who` when a request
  // comes. Waiting for the dialog to go makes sure that the sign-out has taken effect first.
  const openFor = async (person: string) => {
    who = person;
    main.pushSignedIn(false);
    await expect.element(dialog).not.toBeInTheDocument();
    main.pushSignedIn(true);
    await expect.element(page.getByRole('button', { name: person })).toBeVisible();
    await userEvent.click(opener);
  };
  await userEvent.click(opener);
  await userEvent.fill(text, 'Длинный рассказ');
  await openFor('boris');
  await expect.element(text).toHaveValue('');
  await openFor('anna');
  await expect.element(text).toHaveValue('Длинный рассказ');
  await userEvent.click(button('Отправить'));
  await expect.poll(() => main.received('bugReportSubmit')).toHaveLength(1);
  main.pushSignedIn(false);
  await expect.element(dialog).not.toBeInTheDocument();
  // The answer comes when nobody is signed in. The draft is emptied all the same, and its
  // subscription clears the kept text of `anna`, which is why she finds an empty field.
  answer({ state: 'queued' });
  await openFor('anna');
  await expect.element(text).toHaveValue('');
});

test('what is said into a report ends in its text, or waits there, and the microphone goes off with the dialog', async () => {
  const { track } = plugMicrophone();
  // The first transcription is refused and the second succeeds. The spaces around its words show
  // that they are trimmed when joined to the text.
  const heard = [refusal('Сервер недоступен.'), success({ text: ' и не сканирует ' })];
  await openApp({ signedIn: true, answers: { chatTranscribe: () => heard.shift()! } });
  await userEvent.click(opener);
  await userEvent.fill(text, 'Не печатает');
  const speak = async () => {
    await userEvent.click(button('Записать голосом'));
    await expect.element(button('Остановить запись')).toHaveFocus();
    await expect.element(button('Отправить')).toHaveAttribute('aria-disabled', 'true');
  };
  await speak();
  await expect.element(dialog.getByRole('timer')).toHaveTextContent('0:01');
  // Enter presses the stop button, on which `speak` has checked the focus.
  await userEvent.keyboard('{Enter}');
  await expect.element(dialog.getByText('Сервер недоступен.')).toBeVisible();
  await userEvent.click(button('Повторить'));
  await expect.element(text).toHaveValue('Не печатает и не сканирует');
  await speak();
  await userEvent.click(button('Закрыть'));
  // Closing in the middle of a recording has to let go of the microphone and drop the sound:
  // nothing is kept, and the count of two covers only the refused attempt and its repetition.
  await expect.poll(() => track().readyState).toBe('ended');
  expect(main.received('chatKeepRecording')).toEqual([]);
  expect(main.received('chatTranscribe')).toHaveLength(2);
});
