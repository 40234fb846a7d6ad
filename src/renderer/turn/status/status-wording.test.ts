/*
 * Pins down the wording and kind of a turn's status line, both while it runs and after it has
 * ended. Helpers build the parts, `runningView` or `viewOf` makes a view of them, and the tests
 * compare its `status`; the last two hand that view to `silencedStatus` along with a silence and a
 * trouble. Times are passed in as numbers, so 900 seconds of silence take no waiting. The order of
 * parts matters in the running cases, where the latest activity decides the label.
 */
import { expect, test } from 'vitest';
import type { BrowserOutcome } from '../../../shared/browser-outcome.ts';
import { call, FAILED, RUNNING, read, runningView, text, thought, viewOf } from '../../testing/test-parts.ts';
import type { MessageStatus } from '../../thread-runtime/thread-message.ts';
import type { TurnViewInput } from '../view/turn-view.ts';
import { silencedStatus } from './status-wording.ts';

type Parts = TurnViewInput['parts'];
/**
 * Calls whose tool name carries `figures` are labelled with this connector's `name`, which is why
 * the expected texts say «Финансы».
 */
const connectors: TurnViewInput['connectors'] = [
  {
    id: 'figures',
    slug: 'figures',
    name: 'Финансы',
    description: null,
    authMode: 'shared',
    tools: [],
    connection: { status: 'active', connectedAt: null, expiresAt: null },
  },
];
const rate = (outcome?: object) => call('orvanta_figures-rate', { q: 'x' }, outcome);
const answer = text('Готово');

// A running tool comes first, and a running read wins over a running subtask. With no tool at
// work, the latest thought or text decides, and a finished tool leads back to thinking. In the
// last row the closing text is only a space, so it doesn't count as writing and the thought before
// it still holds.
test.each<[parts: Parts, label: string, input?: Partial<TurnViewInput>]>([
  [[read('a.txt', RUNNING)], 'Читаю «a.txt»'],
  [[read('a.txt', RUNNING), read('b.txt', RUNNING), read('c.txt', RUNNING)], 'Читаю «a.txt» и ещё 2'],
  [[rate(RUNNING), read('b.txt', RUNNING)], 'Ищу «x» — Финансы · и ещё 1', { connectors }],
  [[call('task', { description: 'Собрать отчёт' }, RUNNING)], 'Подзадача: Собрать отчёт'],
  [[call('task', { description: 'Собрать отчёт' }, RUNNING), read('a.txt', RUNNING)], 'Читаю «a.txt»'],
  [[read('a.txt'), thought('Хм')], 'Думаю…'],
  [[text('Сейчас посмотрю'), read('a.txt')], 'Думаю…'],
  [[read('a.txt'), thought('Хм'), text('Итак')], 'Пишу ответ…'],
  [[read('a.txt'), text('Итак'), thought('Хм'), text(' ')], 'Думаю…'],
])('while a turn runs, its line says what happens now (%#)', (parts, label, input) => {
  // The whole status is compared, so a changed mark or timer fails here as well as a changed
  // label.
  expect(runningView(parts, input).status).toEqual({ kind: 'working', label, mark: 'animated', timer: true });
});

test('a running turn says that it waits for the person', () => {
  const waits = { kind: 'awaiting', mark: 'frozen', timer: true };
  const ask = read('/etc/hosts', RUNNING);
  expect(runningView([ask], { awaitingDecision: true }).status).toEqual({ ...waits, label: 'Жду вашего решения' });
  expect(runningView([call('flow', {}, RUNNING)], { browserHandover: 'save' }).status).toEqual({
    ...waits,
    label: 'Жду, пока вы проверите и сохраните',
  });
  // A turn that has ended is done even if the input still says that a decision is awaited.
  expect(viewOf([answer], { awaitingDecision: true }).status.kind).toBe('done');
});

const cancelled: MessageStatus = { type: 'incomplete', reason: 'cancelled' };
/**
 * Without an argument the `error` key is absent, which gives the first failed row below its label
 * with no reason after it.
 */
const failed = (error?: string | { text: string; detail: string; limit?: true }): MessageStatus => ({
  type: 'incomplete',
  reason: 'error',
  ...(error !== undefined && { error }),
});

/** A question that stood open for so long. */
const asks = (step: string, durationMs: number) =>
  call('question', { questions: [] }, { result: '', artifact: { step, durationMs } });

/**
 * The outcome serves as the step too, so waits with different outcomes count as different steps.
 */
const watched = (browserOutcome: BrowserOutcome, durationMs: number) =>
  call('watch', {}, { result: '', artifact: { step: browserOutcome, durationMs, metadata: { browserOutcome } } });

// Time spent waiting for the person is taken off a finished turn. Step `a` counts once, so 300 s
// less 250 s and 40 s leaves 10 s, though all three questions are counted. Among the watches only
// the two with a person's outcome are taken off: 110 s less 90 s and 10 s is 10 s again. A stopped
// turn keeps its full 300 s, shown as 5 minutes. Its action count leaves out the call ended by the
// stop and the one still running, so six calls give 4.
test.each<[parts: Parts, input: Partial<TurnViewInput>, kind: string, label: string]>([
  [[], { status: cancelled }, 'stopped', 'Остановлено'],
  [
    [read('a'), read('b'), read('c'), read('d'), call('go', {}, { result: '✗ ход остановлен' }), read('e', RUNNING)],
    { status: cancelled, durationMs: 65_000 },
    'stopped',
    'Остановлено через 1 мин 5 с · выполнено 4 действия',
  ],
  [[answer], { status: failed() }, 'failed', 'Не удалось закончить'],
  [[answer], { status: failed(' нет связи ') }, 'failed', 'Не удалось закончить · нет связи'],
  [[read('a')], {}, 'failed', 'Не удалось закончить · модель ничего не ответила'],
  [[answer], {}, 'done', 'Работал'],
  [[answer], { durationMs: 59_600 }, 'done', 'Работал 1 мин'],
  [[read('a'), answer], {}, 'done', 'Прочитал 1 файл'],
  [[read('a'), answer], { durationMs: 3_725_000 }, 'done', 'Работал 1 ч 2 мин · прочитал 1 файл'],
  [
    [asks('a', 240_000), asks('a', 250_000), asks('b', 40_000), answer],
    { durationMs: 300_000 },
    'done',
    'Работал 10 с · задал 3 вопроса',
  ],
  [
    [watched('nothing-came', 7_000), watched('person-undecided', 90_000), watched('person-decided', 10_000), answer],
    { durationMs: 110_000 },
    'done',
    'Работал 10 с · подождал 3 раза',
  ],
  [
    [asks('a', 240_000)],
    { status: cancelled, durationMs: 300_000 },
    'stopped',
    'Остановлено через 5 мин · выполнено 1 действие',
  ],
])('once a turn has ended, its line says how (%#)', (parts, input, kind, label) => {
  expect(viewOf(parts, input).status).toEqual({ kind, label, mark: 'static', timer: false });
});

// The `limit` flag makes the difference: with it the turn is stopped and its detail dropped,
// without it the detail is kept, trimmed.
test('a used-up budget stops a turn in its own words; a failure keeps its detail for the report', () => {
  const limit = viewOf([answer], { status: failed({ text: 'Лимит исчерпан.', detail: '402', limit: true }) });
  expect(limit).toMatchObject({ state: 'stopped', detail: null });
  expect(limit.status).toMatchObject({ kind: 'stopped', label: 'Лимит исчерпан.', wraps: true });
  expect(viewOf([answer], { status: failed({ text: 'Сбой.', detail: ' E 500 ' }) }).detail).toBe('E 500');
});

const search = (query: string) => call('websearch', { query });
const bash = (command: string) => call('bash', { command });

// Files and searches are counted by what they touch, so reading `a` twice is one file, while calls
// with no path count one by one. A file both written and edited is only created. Unnamed tools are
// left out beside named work, yet they count in the tail: of seven calls three are named, and the
// other 4 include `custom`. Failed calls are counted apart.
test.each<[parts: Parts, summary: string]>([
  [[read('a'), read('b'), read('a'), read('c'), call('edit', { filePath: 'b' })], 'Прочитал 3 файла, изменил 1'],
  [
    [read('a'), call('webfetch', { url: 'https://a.ru' }), call('edit', { filePath: 'b' })],
    'Прочитал 1 файл и 1 страницу, изменил 1 файл',
  ],
  [
    [call('write', { filePath: 'b' }), call('edit', { filePath: 'b' }), call('edit', { filePath: 'a' })],
    'Изменил 1 файл, создал 1 файл',
  ],
  [[call('read'), call('read')], 'Прочитал 2 файла'],
  [[search('a'), search('b'), search('a')], '2 поиска в интернете'],
  [[rate(), rate(), call('task')], 'Финансы — 2 запроса, 1 подзадача'],
  [
    [bash('a'), call('grep'), call('glob'), call('todowrite')],
    'Выполнил команду, поискал в файлах 2 раза, составил план',
  ],
  [[call('custom'), call('custom')], '2 действия'],
  [[read('a'), call('custom')], 'Прочитал 1 файл'],
  [
    [read('a'), search('b'), rate(), bash('c'), bash('d'), call('todowrite'), call('custom')],
    'Прочитал 1 файл, 1 поиск в интернете, Финансы — 1 запрос и ещё 4 действия',
  ],
  [[read('a'), read('b', FAILED)], 'Прочитал 1 файл, 1 действие не удалось'],
  [[read('a', FAILED), read('b', FAILED)], '2 действия не удались'],
])('the work is summed up in one phrase (%#)', (parts, summary) => {
  // The answer is appended because a turn that ends without any text is a failed one and would
  // show no summary.
  expect(viewOf([...parts, answer], { connectors }).status.label).toBe(summary);
});

const timeout = { attempt: 3, reason: 'Error: upstream_timeout' };

// Silence turns into waiting at exactly 12,000 ms, and at 120,000 ms it is already a worry. A
// running tool hides silence of any length here, but not a trouble that tells how long the next
// attempt will wait: 90,000 ms is 1.5 minutes, shown as 2. An unknown reason gets the same text as
// a broken connection.
test.each([
  [[answer], 11_999, null, 'working', 'Пишу ответ…'],
  [[answer], 12_000, null, 'silent', 'Жду ответа модели…'],
  [[answer], 120_000, null, 'worried', expect.stringContaining('Модель задумалась.')],
  [[read('a', RUNNING)], 900_000, null, 'working', 'Читаю «a»'],
  [[answer], 0, timeout, 'worried', 'Модель не ответила вовремя. Пробую снова, попытка 3. Можно остановить ход.'],
  [
    [read('a', RUNNING)],
    0,
    { ...timeout, waitMs: 90_000 },
    'worried',
    'Модель не ответила вовремя. Следующая попытка через 2 мин — лучше остановить ход и попробовать снова.',
  ],
  [[answer], 0, { attempt: 1, reason: 'Cannot connect to API: x' }, 'worried', /^Нет связи с сервером Orvanta\. /],
  [[answer], 0, { attempt: 1, reason: 'Connection reset by server: x' }, 'worried', /^Связь с моделью прервалась\. /],
  [[answer], 0, { attempt: 1, reason: '?' }, 'worried', /^Связь с моделью прервалась\. /],
])('silence and trouble show, unless a tool is at work (%#)', (parts, silentMs, trouble, kind, label) => {
  const status = silencedStatus(runningView(parts), { silentMs, trouble });
  expect(status.kind).toBe(kind);
  // `toEqual` would compare a pattern with the text as two unlike values, so a pattern is wrapped
  // in a matcher first.
  expect(status.label).toEqual(label instanceof RegExp ? expect.stringMatching(label) : label);
});

test('neither a turn that waits for the person nor one that has ended falls silent', () => {
  for (const view of [runningView([answer], { awaitingDecision: true }), viewOf([answer])]) {
    // `toBe` asks for the very same object, so the status must be handed back untouched, not
    // rebuilt with equal fields.
    expect(silencedStatus(view, { silentMs: 900_000, trouble: timeout })).toBe(view.status);
  }
});
