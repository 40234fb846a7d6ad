/*
 * Checks how parts of an answer turn into steps: the status and label of calls, the data a step
 * carries, the wording of remarks, which parts the answer continued after, and when a cached step
 * is reused. The tests vary a few shared fixtures, changing only the fields a case is about. The
 * cache is keyed by the part object, so the last test keeps one part in a variable and passes it
 * again with different places.
 */
import { expect, test } from 'vitest';
import { CELL_TROUBLES } from '../../../shared/cell-troubles.ts';
import type { MessagePart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { buildStep, cachedStep, continuedAfter, type StepPlace } from './turn-step.ts';

/**
 * The base place that other places are spread from. Its documents map is empty, so no document id
 * has a title here.
 */
const running: StepPlace = {
  index: 0,
  key: 'tool:call#0',
  state: 'running',
  context: { connectors: [], documents: new Map() },
  continued: false,
  awaiting: false,
  browserHandover: null,
};
const finished: StepPlace = { ...running, state: 'done' };

/**
 * By default a call has no result, error or artifact, so `call({})` is one without an outcome.
 * Overrides replace whole fields: passing `args` drops the default `filePath`.
 */
const call = (part: Partial<ToolCallPart>): ToolCallPart => ({
  type: 'tool-call',
  toolCallId: 'call',
  toolName: 'read',
  args: { filePath: 'a.txt' },
  ...part,
});
/**
 * No `isError` is set, so a cell can be told as failed only by the text of its result.
 */
const cell = (result: string) => call({ toolName: 'run_python', args: {}, result });
const page = (result: string): ToolCallPart => call({ toolName: 'go', args: {}, result });

// A row with `result: ''` has its outcome, while one without a result depends on its place:
// running, waiting or cancelled. The two cell rows show that the error line alone does not decide:
// followed by "ZeroDivisionError" it means a failure, but as the last line of the output it leaves
// the cell done.
test.each<[what: string, part: ToolCallPart, place: StepPlace, status: string, label: string]>([
  ['runs', call({}), running, 'running', 'Читаю «a.txt»'],
  ['is done', call({ result: '' }), running, 'done', 'Прочитал «a.txt»'],
  ['needs a permission', call({}), { ...running, awaiting: true }, 'waiting', 'Читаю «a.txt»'],
  ['was stopped', call({ artifact: { interrupted: true } }), running, 'cancelled', 'Читаю «a.txt» — не выполнено'],
  [
    'was cut off by a stop',
    call({}),
    { ...running, state: 'stopped' },
    'cancelled',
    'Читаю «a.txt» — не выполнено — ход остановлен',
  ],
  [
    'was cut off in another program',
    call({ toolName: 'hub_document_edit', args: {} }),
    { ...running, state: 'stopped' },
    'cancelled',
    'Правлю документ — прервано, но могло успеть',
  ],
  [
    'is a cell that goes on without its turn',
    call({ toolName: 'run_python', args: { title: 'Сверяю суммы' } }),
    { ...running, state: 'stopped' },
    'cancelled',
    'Сверяю суммы — прервано, но могло успеть',
  ],
  [
    'was cut off when its file was on its way',
    call({ toolName: 'files_upload_local', args: {}, artifact: { interrupted: true, metadata: { sending: true } } }),
    { ...running, state: 'stopped' },
    'cancelled',
    'Загружаю файл на сервер — прервано, но могло успеть',
  ],
  [
    'is a cell with a fault in its code',
    cell(`The kernel started afresh.\n${CELL_TROUBLES.error}\nZeroDivisionError`),
    finished,
    'failed-final',
    'Считаю в песочнице — не удалось',
  ],
  ['is a cell that tells of troubles', cell(`1\n2\n${CELL_TROUBLES.error}`), finished, 'done', 'Посчитал в песочнице'],
  ['never had an outcome', call({}), finished, 'cancelled', 'Читаю «a.txt» — не выполнено'],
  ['failed last', call({ isError: true, result: '' }), finished, 'failed-final', 'Читаю «a.txt» — не удалось'],
  [
    'failed on the way',
    call({ isError: true, result: '' }),
    { ...finished, continued: true },
    'failed-continued',
    'Читаю «a.txt» — не удалось',
  ],
  [
    'is handed over to the person',
    call({ toolName: 'flow', args: {} }),
    { ...running, browserHandover: 'save' },
    'waiting',
    'Жду, пока вы проверите и сохраните',
  ],
  ['reads while a page is handed over', call({}), { ...running, browserHandover: 'save' }, 'running', 'Читаю «a.txt»'],
  ['brought a page', page('→ главная · новости\n'), finished, 'done', 'Главная'],
  [
    'took a library file',
    call({
      toolName: 'files_read',
      result: '',
      artifact: { metadata: { libraryFile: { fileId: 'fil_1', name: 'План.docx' } } },
    }),
    finished,
    'done',
    'Orvanta взял файл «План.docx»',
  ],
  [
    'was refused by a connector',
    call({ toolName: 'orvanta_mail-send', args: {}, isError: true, result: 'connector_not_connected: connect first' }),
    finished,
    'failed-final',
    'Выполняю запрос — mail — нет доступа',
  ],
])('a call that %s', (_what, part, place, status, label) => {
  // Compares these two fields only; the other fields of a step are checked in the tests below.
  expect(buildStep(part, place)).toMatchObject({ status, label });
});

test('a step carries why it failed, the sign of its page, its file and its subtask', () => {
  expect(buildStep(call({ isError: true, result: 'ENOENT: no such file' }), finished).reason).toBe('Файл не найден');
  const refused = call({ toolName: 'orvanta_mail-send', isError: true, result: 'unauthorized: no' });
  // Null although the call failed, because the label already tells of the refusal.
  expect(buildStep(refused, finished).reason).toBeNull();
  // The part has no `isError`, so the sign comes from the words of the result.
  expect(buildStep(page('✗ нет такой кнопки'), finished).browser).toMatchObject({ sign: 'failed' });
  // Shared by two calls: `files_attach` takes the library file from it, `task` the session.
  const metadata = { libraryFile: { fileId: 'fil_1', name: 'План.docx' }, sessionId: 'ses_2' };
  const attached = call({ toolName: 'files_attach', result: '', artifact: { metadata } });
  expect(buildStep(attached, finished).facts).toEqual([{ label: 'Файл', value: 'План.docx' }]);
  const subtask = call({ toolName: 'task', artifact: { metadata, durationMs: 5 } });
  expect(buildStep(subtask, running)).toMatchObject({ solo: true, subtask: { session: 'ses_2', durationMs: 5 } });
});

// In the last row the cut falls at the space after 139 letters, not inside the second word. A
// remark that is nothing but a table has an empty label.
test.each([
  ['```\n**Итог:** всё готово', 'Итог: всё готово'],
  ['\n\n> ## 1. [План](https://ya.ru/a) и ![схема](s.png)', 'План и схема'],
  ['***\nСмотрю `a_b_c` и *важное* в snake_case, 2*3*4', 'Смотрю a_b_c и важное в snake_case, 2*3*4'],
  ['| a | b |\n|---|---|', ''],
  [`${'а'.repeat(139)} ${'б'.repeat(200)}`, `${'а'.repeat(139)}…`],
])('a remark is told by its first line without marks: %j', (text, label) => {
  expect(buildStep({ type: 'text', text }, running)).toMatchObject({ kind: 'remark', status: 'done', label });
});

test('an answer goes on with later text, or with calls made later', () => {
  // Without an argument the call has no artifact, hence no known step.
  const made = (step?: string) => call(step ? { artifact: { step } } : {});
  const text = (words: string): MessagePart => ({ type: 'text', text: words });
  // Calls with the same step were made together, so neither continues the other, and blank text
  // says nothing.
  expect(continuedAfter([made('1'), made('1'), text(' ')])).toEqual([false, false, false]);
  // Walking from the end: "2" has nothing after it; the second "1" sees one later step; the first
  // "1" sees two, of which one is its own, and that still leaves "2".
  expect(continuedAfter([made('1'), made('1'), made('2')])).toEqual([true, true, false]);
  expect(continuedAfter([made('1'), text('Готово')])).toEqual([true, false]);
  // A call without a step is never taken as made together with another, so it continues the "1"
  // before it.
  expect(continuedAfter([text('Смотрю'), made('1'), made()])).toEqual([true, true, false]);
});

test('a step stays the same object until something that it depends on changes', () => {
  const ended = call({ toolName: 'hub_document_read', args: { documentId: 'd1' }, result: 'text' });
  const step = cachedStep(ended, running);
  const elsewhere: StepPlace = {
    ...finished,
    continued: true,
    awaiting: true,
    context: { ...running.context, documents: new Map([['d2', 'Другой']]) },
  };
  // The call has a result and did not fail, so the turn's state, `continued` and `awaiting` do not
  // count. The documents map is new, but it holds no title for "d1", the only one this call looks
  // up.
  expect(cachedStep(ended, elsewhere)).toBe(step);
  const titled = { ...running.context, documents: new Map([['d1', 'Отчёт']]) };
  expect(cachedStep(ended, { ...running, context: titled }).label).toBe('Прочитал «Отчёт»');

  const waits = call({});
  expect(cachedStep(waits, running).status).toBe('running');
  // Without a result, the permission and the turn's state do count, so the same part gets a new
  // step each time.
  expect(cachedStep(waits, { ...running, awaiting: true }).status).toBe('waiting');
  expect(cachedStep(waits, { ...running, state: 'stopped' }).status).toBe('cancelled');
  const failed = call({ isError: true, result: '' });
  expect(cachedStep(failed, running).status).toBe('failed-final');
  // For a failed call `continued` counts as well, since it chooses between the two failed
  // statuses.
  expect(cachedStep(failed, { ...running, continued: true }).status).toBe('failed-continued');
});
