/*
 * Drives the search palette in a real browser, with the whole app open and a fake main process
 * answering for the server. The tests type and press keys as a person would, then look at the
 * groups of results, the highlight and the message field. Between them they cover a full search,
 * answers that come late, a server out of reach, and leaving the palette with or without a new
 * chat.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeAnswers } from '../../../bridge/fake-main-process.ts';
import type { TranscriptSearchHit } from '../../../contract/transcript-search.ts';
import { refusal, success } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';
import { session, thread } from '../../testing/sample-chats.ts';

const palette = page.getByRole('dialog', { name: 'Поиск по чатам' });
const field = palette.getByRole('combobox');
const group = (name: string) => palette.getByRole('group', { name });
/**
 * Gives the whole text of an option, so a title runs straight into its badge or excerpt without a
 * space.
 */
const items = (name: string) =>
  group(name)
    .getByRole('option')
    .elements()
    .map((item) => item.textContent);
const highlighted = palette.getByRole('option', { selected: true });

/**
 * A single last page: there is no cursor, and `onServer` names just the chats that are on it.
 */
const listed = (...items: ReturnType<typeof thread>[]) =>
  success({ items, next_cursor: null, onServer: items.map(({ id }) => id), deleting: [], parked: [], waiting: [] });

/**
 * Lists and title searches go through the same call; only a search carries `q`.
 */
const isSearch = (request: object = {}) => 'q' in request;

const hit: TranscriptSearchHit = {
  thread_id: 'letter',
  thread_title: 'Письмо',
  thread_archived_at: null,
  origin_device: null,
  message_id: 'message-1',
  role: 'user',
  message_created_ms: null,
  snippet: 'считай \u0002январь\u0003 закрытым',
  rank: 1,
};

/**
 * Waits for the message field to have focus before the shortcut, so that the keys reach an app
 * that is ready and the palette has a place to return the focus to.
 */
async function openPalette(answers: FakeAnswers) {
  await openApp({ signedIn: true, answers, sessionStatus: success('idle') });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('{Control>}k{/Control}');
  await expect.element(field).toHaveFocus();
}

test('a chat is found by words of its title and by what was said in it, and opens by keyboard', async () => {
  const january = session('report', { title: 'Отчёт за январь' });
  await openPalette({
    chatListSessions: () => success([january, session('letter', { title: 'Письмо' })]),
    chatListThreads: (request) =>
      isSearch(request) ? listed(thread('old', { info: { title: 'Январь' }, archived_at: 1 })) : listed(),
    chatSearchTranscripts: () => success({ items: [hit], next_cursor: null }),
  });
  // Both local chats must be listed before the typing starts, as the first of them is found by its
  // title here.
  await expect.poll(() => items('Недавние')).toHaveLength(2);
  // Without a pause, however busy the computer is.
  for (const letter of 'январь отчет') document.execCommand('insertText', false, letter);
  // The first comes from this device, although its words stand in another order and "ё" is typed
  // as "е". The second is the server's find from the archive.
  await expect.poll(() => items('Чаты')).toEqual(['Отчёт за январь', 'ЯнварьВ архиве']);
  // The hit has no creation time, so no time follows the title.
  await expect.poll(() => items('Найдено в переписке')).toEqual(['ПисьмоВы: считай январь закрытым']);
  expect(palette.getByText('январь', { exact: true }).element().tagName).toBe('MARK');
  // Once for the whole text, not for each letter.
  expect(main.received('chatSearchTranscripts')).toEqual([{ q: 'январь отчет', limit: 20 }]);

  // The highlight starts on the first of three results, so two steps down reach the message, and
  // Enter opens its chat.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  await expect.element(palette).not.toBeInTheDocument();
  await expect.element(page.getByRole('heading', { name: 'Письмо' })).toBeVisible();
  await expect.element(messageField).toHaveFocus();

  // While it was closed, the lists have changed.
  main.answers.chatListThreads = () => listed(thread('plan', { info: { title: 'План' } }));
  // Counted before the push, so that a higher number proves that the lists were read again because
  // of it.
  const readings = main.received('chatThreadGroups').length;
  main.push('chatThreadSynced', { threadId: 'plan', cause: 'checkpoint' });
  await expect.poll(() => main.received('chatThreadGroups').length).toBeGreaterThan(readings);
  await userEvent.keyboard('{Control>}k{/Control}');
  await expect.poll(() => items('Недавние')).toContain('План');
});

test('what comes late takes the highlight from the offer of a new chat', async () => {
  // Replaced by the promise's `resolve` once the title search is asked, which lets the test choose
  // when the answer comes.
  let answer = () => {};
  await openPalette({
    async chatListThreads(request) {
      if (!isSearch(request)) return listed();
      await new Promise<void>((resolve) => (answer = resolve));
      return listed(thread('plan', { info: { title: 'План' } }));
    },
    chatSearchTranscripts: () => refusal('unavailable'),
  });
  await userEvent.keyboard('план');
  // While the title search hangs and the message search is refused, the offer is the only thing to
  // highlight.
  await expect.element(highlighted).toHaveTextContent('Начать новый чат с этим запросом');
  await expect.element(palette.getByText('Поиск по переписке недоступен без связи с сервером')).toBeVisible();
  answer();
  await expect.element(highlighted).toHaveTextContent('План');
});

test('without the server, every chat of the column is found, also those of other computers', async () => {
  // Lets the column load its list first and cuts the connection afterwards. The title search, with
  // section `all`, is refused from the start.
  let isAway = false;
  await openPalette({
    chatListThreads: (request) => {
      if (isAway || request?.section === 'all') return refusal('unreachable');
      return request?.section === 'ungrouped' ? listed(thread('plan', { info: { title: 'План' } })) : listed();
    },
    chatSearchTranscripts: () => refusal('unreachable'),
  });
  await expect.element(page.getByText('План', { exact: true })).toBeInTheDocument();
  isAway = true;
  await userEvent.keyboard('план');
  await expect.poll(() => items('Чаты')).toEqual(['План']);
  await expect.element(palette.getByText('Поиск по переписке недоступен без связи с сервером')).toBeVisible();
  // Asked again after the notice is visible, to show that the refusals don't take the found chat
  // away.
  await expect.poll(() => items('Чаты')).toEqual(['План']);
});

test('Escape empties the field first; a new chat with the query keeps what was written', async () => {
  await openPalette({
    chatListThreads: () => refusal('unreachable'),
    chatSearchTranscripts: () => refusal('invalid_request'),
  });
  // The field is empty here, so Escape closes the palette at once. Further down, with "смета" in
  // it, the same key only clears the text.
  await userEvent.keyboard('{Escape}');
  await expect.element(palette).not.toBeInTheDocument();
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Половина{Control>}k{/Control}');
  await userEvent.keyboard('смета{Escape}');
  await expect.element(field).toHaveValue('');
  await userEvent.keyboard('смета');
  await expect.element(palette.getByText('Ничего не найдено по «смета»')).toBeVisible();
  await expect.element(palette.getByText('Не удалось выполнить поиск по переписке')).toBeVisible();
  // Holds Enter down for twenty key presses before letting go. The query must still be added once,
  // and the repeats must not send the message.
  await userEvent.keyboard('{Enter>20/}');
  await expect.element(messageField).toHaveFocus();
  // The draft stays in front, with a blank line between it and the query.
  await expect.element(messageField).toHaveValue('Половина\n\nсмета');
});
