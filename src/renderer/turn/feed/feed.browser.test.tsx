/*
 * Opens prepared threads in a real browser and works the feed as a person would, by pointer and
 * keys. Elements are found by role and visible Russian wording, so a changed label breaks a test
 * even where the behaviour is the same. Where a test checks that something is absent, it first
 * waits for something that must be there; otherwise it could pass before the feed is drawn.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { NOTE_KIND_MARK } from '../../../shared/message-marks.ts';
import { answered, asked, openThread } from '../../testing/open-thread.tsx';
import { call, FAILED, read, text } from '../../testing/test-parts.ts';
import { restingMessages } from '../messages/latest-turn.ts';

const button = (name: string | RegExp) => page.getByRole('button', { name });

/**
 * Three reads succeed and «d.txt» fails, so the title must count 3, not 4. The id is fixed because
 * the first test mounts this answer twice and compares what was left open.
 */
const READS = answered(
  [read('a.txt', { result: 'Раз' }), read('b.txt'), read('c.txt'), read('d.txt', FAILED), text('Готово.')],
  { id: 'three-reads' },
);

test('finished steps stand under one title, a failed one alone with its reason, and an opened card stays open', async () => {
  const { unmount } = await openThread([READS]);
  const card = button('Прочитал 3 файла');
  await expect.element(card).toHaveAttribute('aria-expanded', 'false');
  // Seen while the card is still closed, so the failed step can't be one of those inside it.
  await expect.element(button('Читаю «d.txt» — не удалось')).toBeVisible();
  await expect.element(page.getByText('Инструмент вернул ошибку. Ассистент продолжил без него.')).toBeVisible();

  await userEvent.click(card);
  await expect.element(button('Прочитал «a.txt»')).toBeVisible();
  await unmount();
  await openThread([READS]);
  // Nothing was clicked since the second opening: the step shows only if the open state outlived
  // the unmount.
  await expect.element(button('Прочитал «c.txt»')).toBeVisible();
});

test('a step opens with the beginning of what it brought; copying takes the whole, and the technical part waits', async () => {
  // Stubbed, so that copying succeeds without the real clipboard and its argument can be compared.
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // Nine lines, one more than the preview shows: it has to end in «Строка 8…», and the ninth comes
  // with the full text.
  const output = Array.from({ length: 9 }, (_, line) => `Строка ${line + 1}`).join('\n');
  await openThread([answered([read('long.txt', { result: output }), text('Готово.')])]);
  await userEvent.click(button('Прочитал 1 файл'));
  await userEvent.click(button('Прочитал «long.txt»'));
  const shown = page.getByRole('group', { name: 'Вывод шага' });
  await expect.element(shown).toHaveTextContent(/Строка 8…$/);

  // Copied while the preview is still cut, so the ninth line can't have been taken from what is on
  // the screen.
  await userEvent.click(button(/^Копировать/));
  await expect.element(button('Скопировано')).toBeVisible();
  expect(writeText).toHaveBeenCalledWith(output);
  await userEvent.click(button('Показать полностью'));
  await expect.element(shown).toHaveTextContent(/Строка 9$/);

  await userEvent.click(button('Технические подробности'));
  await expect.element(page.getByRole('group', { name: 'Аргументы' })).toHaveTextContent('{ "filePath": "long.txt" }');
  await expect.element(page.getByRole('group', { name: 'Сырой вывод' })).toHaveTextContent(/Строка 9$/);
});

test('a press on a browser step brings its tab to the front, or says that it is closed', async () => {
  const artifact = { metadata: { browserTab: { id: 'tab-1', url: 'https://www.example.org/a' } } };
  // The call has no arguments, so the site named in its title can only come from the artifact's
  // address.
  const form = call('fill', {}, { ...FAILED, artifact });
  const messages = [answered([call('navigate', {}, { result: '', artifact }), form])];
  // Answering false means that the tab could not be shown, which the step has to tell.
  const onShowBrowserTab = vi.fn(async () => false);
  const { unmount } = await openThread(messages, { onShowBrowserTab });
  await userEvent.click(button(/example.org — не удалось/));
  await expect.element(page.getByText('вкладка закрыта')).toBeVisible();
  expect(onShowBrowserTab).toHaveBeenCalledWith('tab-1');
  await userEvent.click(button(/example.org — не удалось/));
  await userEvent.click(button('Показать вкладку'));
  // Three clicks since the opening, but two calls: one of the presses on the step itself must not
  // ask for the tab.
  expect(onShowBrowserTab).toHaveBeenCalledTimes(2);

  await unmount();
  // The same messages without the callback: the steps are still told, but no button is offered.
  await openThread(messages);
  await expect.element(button(/Открыл страницу/)).toBeVisible();
  expect(button('Показать вкладку').query()).toBeNull();
});

test('where the context was summed up, the sum can be read', async () => {
  const compaction = call('orvanta-compaction', { summary: 'Речь шла **о сроках**.' });
  // The text to be read is in the call's arguments; no result is given.
  await openThread([answered([text('Раз'), compaction, text('Два')])]);
  await userEvent.click(button('Контекст сжат'));
  await expect.element(page.getByText('о сроках')).toBeVisible();
});

test('a summary that follows a task’s note is no failed answer', async () => {
  // Builds a message as the history holds it, already completed. What is passed as info is spread
  // last, so it can add to the defaults or replace them.
  const entry = (id: string, role: string, part: object, info: object = {}) => ({
    info: { id, role, time: { created: 1, completed: 2 }, ...info },
    parts: [part],
  });
  // The note has no answer of its own before the compaction begins. That gap must show neither as
  // a failure nor as time worked, and must offer no button to repeat.
  const history = [
    entry('note', 'user', { type: 'text', text: 'Задача началась', metadata: { [NOTE_KIND_MARK]: 'task-fired' } }),
    entry('asked', 'user', { type: 'compaction', auto: false }),
    entry('summary', 'assistant', { type: 'text', text: 'Речь шла о сроках.' }, { summary: true }),
  ];
  await openThread(restingMessages(history));
  await expect.element(button('Контекст сжат')).toBeVisible();
  await expect.element(page.getByText(/Не удалось|Работал/)).not.toBeInTheDocument();
  await expect.element(button(/Повторить|Сгенерировать/)).not.toBeInTheDocument();
});

test('a dashboard that couldn’t be built can be tried once more, as long as nothing has followed', async () => {
  const refusal = 'The spec was not accepted. The attempts on this dashboard are spent.';
  const unbuilt = answered([call('show_artifact', { spec: { title: 'Сроки' } }, { isError: true, result: refusal })]);
  await openThread([asked('Раз'), unbuilt, asked('Два'), unbuilt]);
  // Both answers failed alike, but the first is followed by «Два», so just the last one may offer
  // the buttons.
  expect(button('Выбрать другую модель').elements()).toHaveLength(1);
  await userEvent.click(button('Попробовать ещё раз'));
  await expect.element(page.getByText('Новый ответ')).toBeVisible();
});

test('whoever scrolls by keys after a click sees no frame around the feed; whoever comes by keyboard does', async () => {
  await openThread([asked('Раз'), answered([text('Один')])]);
  const feed = page.getByRole('log');
  const frame = () => getComputedStyle(feed.element()).outlineStyle;
  await userEvent.click(feed);
  // A key pressed after a click makes the browser match :focus-visible on the feed. The frame must
  // stay away nevertheless, because the feed decides on it when the focus arrives, not later.
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(feed).toHaveFocus();
  expect(frame()).toBe('none');
  // Leaves the feed and comes back by keyboard, so this time the focus arrives from another
  // element and the frame is due.
  await userEvent.keyboard('{Tab}{Shift>}{Tab}{/Shift}');
  await expect.element(feed).toHaveFocus();
  expect(frame()).toBe('solid');
});
