/*
 * Builds answers from test parts and checks everything that is drawn for them: how steps are
 * grouped and worded, where the plan and the cards stand, and which objects stay the same. The
 * tests of a growing answer draw it several times with one feed memory, and the order of those
 * draws matters, as a later one depends on what was drawn before. Titles are compared as whole
 * Russian phrases, so new wording in the steps or the summary shows up here.
 */
import { expect, test } from 'vitest';
import { call, FAILED, RUNNING, read, runningView, text, viewOf } from '../../testing/test-parts.ts';
import type { MessagePart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { compactionPart } from '../messages/answer-part.ts';
import { type FeedMemory, feedMemory, placeFeed } from './place-feed.ts';
import type { FeedItem } from './turn-feed.ts';
import { threadPlanOwner } from './turn-plan.ts';
import type { TurnView } from './turn-view.ts';

/** Each item in a word: what a card holds, a lone step's label, the place of a text. */
function told(item: FeedItem): string {
  if (item.kind === 'group') return item.run.title;
  return item.kind === 'step' ? item.step.label : `${item.kind} ${item.index}`;
}
const feed = ({ feed }: TurnView) => feed.map(told);

const answer = text('Готово');

// Three things part a group here: a text, a step that can't join, such as the failed read or the
// subtask, and a compaction. The compaction makes no step, so it has to reach the grouping as a
// separate break.
test('finished steps stand together, and whatever comes between them parts them', () => {
  const parts = [
    read('a'),
    read('b'),
    text('Теперь поиск'),
    call('websearch', { query: 'x' }),
    read('c', FAILED),
    read('d'),
    compactionPart('message-1', 'Итоги'),
    read('e'),
    call('task', { description: 'Отчёт' }),
    answer,
  ];
  expect(feed(viewOf(parts))).toEqual([
    'Прочитал 2 файла',
    'text 2',
    '1 поиск в интернете',
    'Читаю «c» — не удалось',
    'Прочитал 1 файл',
    'compaction 6',
    'Прочитал 1 файл',
    'Выполнил подзадачу «Отчёт»',
    'text 9',
  ]);
});

test('of running steps only subtasks and those that wait for the person are drawn', () => {
  const asked = call('question', {}, RUNNING);
  // The running read between «a» and «c» belongs to their group but isn't counted in its title.
  // The last one has no finished step beside it, so nothing is drawn for it.
  const parts = [read('a'), read('b', RUNNING), read('c'), call('task', {}, RUNNING), asked, read('d', RUNNING)];
  expect(feed(runningView(parts))).toEqual(['Прочитал 2 файла', 'Выполняю подзадачу']);
  expect(feed(runningView(parts, { awaitingDecision: true }))).toContain('Задаю вопрос');
  // The decision is about another call, yet the question is drawn: while a decision is awaited,
  // each question counts as waiting, whatever its id.
  const waiting = runningView([read('a', RUNNING), asked], { awaitingDecision: true, decisionCall: 'other' });
  expect(feed(waiting)).toEqual(['Задаю вопрос']);
});

test('a card names the site where all of its steps were, and their last tab', () => {
  const at = (url: string, id: string) =>
    call('links', {}, { result: '', artifact: { metadata: { browserTab: { id, url } } } });
  const site = viewOf([at('https://www.a.ru/1', 'tab-1'), at('https://a.ru/2', 'tab-2'), answer]).runs;
  expect(site).toMatchObject([{ title: 'Посмотрел ссылки 2 раза · a.ru', site: 'a.ru', tabId: 'tab-2' }]);
  // With two sites the title names neither, but the last tab is still kept.
  const sites = viewOf([at('https://a.ru', 'tab-1'), at('https://b.ru', 'tab-1'), answer]).runs;
  expect(sites).toMatchObject([{ title: 'Посмотрел ссылки 2 раза', site: null, tabId: 'tab-1' }]);
  // The read has no place in the browser, so one place for two steps leaves the card without site
  // and tab.
  expect(viewOf([at('https://a.ru', 'tab-1'), read('a'), answer]).runs).toMatchObject([{ site: null, tabId: null }]);
});

test('a card says so when the page has not let the agent act', () => {
  // The call itself has ended without an error, so its step may join a group; the failure is read
  // from its result. As nothing else was done, the title holds the failure alone.
  const { runs } = viewOf([call('go', { text: 'Счёт' }, { result: '✗ клик: на странице нет «Счёт»' }), answer]);
  expect(runs).toMatchObject([{ title: '1 действие не удалось' }]);
});

test('a card promises no more than has come of its steps', () => {
  const came = (tool: string, browserOutcome: string) =>
    call(tool, {}, { result: '', artifact: { metadata: { browserOutcome } } });
  const pressed = ['handed-over', 'acted', 'moved-on'].map((outcome) => came('go', outcome));
  // The failed step comes first but is told last, since failures are counted apart from the
  // pieces. The three outcomes of the same tool are different actions, each with words of its own.
  const { runs } = viewOf([came('navigate', 'nowhere-back'), ...pressed, answer]);
  expect(runs).toMatchObject([
    { title: 'Передал вам кнопку, нажал на странице, перешёл по ссылке, 1 действие не удалось' },
  ]);
});

/** What is drawn for one answer as it grows. */
function drawn(memory: FeedMemory, parts: readonly MessagePart[], input = {}) {
  // The pinned keys go from the memory into the view, and the feed of that view goes back to the
  // same memory. A test that needs a fresh start has to make a new one.
  return placeFeed(runningView(parts, { pinned: memory.pinned, ...input }).feed, memory);
}

test('a card keeps its place and its key while it grows, and when a step in its middle fails late', () => {
  const memory = feedMemory();
  // Only «b» still runs, so the first card stands for «a» and «c» and spans all three.
  const [a, b, c, d] = [read('a'), read('b', RUNNING), read('c'), read('d')];
  const [card] = drawn(memory, [a, b, c]);
  expect(card).toMatchObject({ key: `run:tool:${a.toolCallId}#0` });

  const failed: ToolCallPart = { ...b, ...FAILED };
  const late = drawn(memory, [a, failed, c, d]);
  // By its steps alone the failed «b» would split the group into «a» and «c» with «d». With the
  // memory the card stays whole, now with three reads, and the failed step follows it.
  expect(late.map(({ item }) => told(item))).toEqual(['Прочитал 3 файла', 'Читаю «b» — не удалось']);
  expect(late[0]?.key).toBe(card?.key);
});

test('a step that was drawn alone stays alone, in its place', () => {
  const memory = feedMemory();
  const asked = call('question', {}, RUNNING);
  const items = (parts: readonly MessagePart[], input = {}) =>
    drawn(memory, parts, input).map(({ item }) => told(item));
  const before = read('a', RUNNING);
  expect(items([before, asked], { awaitingDecision: true })).toEqual(['Задаю вопрос']);
  // The question keeps the first place, though the read before it has finished by now. It also
  // parts the two reads, which would otherwise be one card of 2 files.
  expect(items([{ ...before, result: '' }, { ...asked, result: '' }, read('b')])).toEqual([
    'Задал вопрос',
    'Прочитал 1 файл',
    'Прочитал 1 файл',
  ]);
});

test('a new word leaves all that it does not touch the same object', () => {
  const memory = feedMemory();
  const parts = [read('a'), read('b', RUNNING), read('c'), text('Итак'), read('d', FAILED), call('todowrite')];
  const before = drawn(memory, [...parts, text('Пи')]);
  // The feed item of a text holds only its index, so even the text that grows can keep its placed
  // object.
  const after = drawn(memory, [...parts, text('Пишу')]);
  // Compared by identity, not by content: an equal copy would fail here.
  expect(after.every((placed, index) => placed === before[index])).toBe(true);

  const views = [text('Пи'), text('Пишу')].map((last) => runningView([...parts, last]));
  expect(views[1]?.steps.every((step, index) => step === views[0]?.steps[index])).toBe(true);
  for (const unchanged of ['results', 'sources', 'artifacts'] as const) {
    // These lists are empty, so they must be the one shared empty value and not a new array for
    // each view.
    expect(views[1]?.[unchanged]).toBe(views[0]?.[unchanged]);
  }
});

const plan = (...todos: unknown[]) => call('todowrite', { todos });

test('the newest plan stands where the first one was written', () => {
  const parts = [
    read('a'),
    plan({ content: 'Старый', status: 'pending' }),
    plan(
      { content: ' Прочитать ', status: 'completed' },
      { content: 'Сравнить', status: 'in_progress' },
      { content: 'Написать', status: 'constructor' },
      { content: ' ' },
      'x',
    ),
    call('todowrite', { todos: [] }, FAILED),
    answer,
  ];
  const view = viewOf(parts);
  // The plan has index 1, inside the group of steps 0 to 2, and is still drawn, after the group.
  // Writing it twice is told once.
  expect(feed(view).slice(0, 2)).toEqual(['Прочитал 1 файл, составил план', 'plan 1']);
  // The later failed call doesn't count as a plan, so the one before it remains the newest.
  expect(view.plan).toEqual({
    steps: [
      { text: 'Прочитать', state: 'done' },
      { text: 'Сравнить', state: 'current' },
      { text: 'Написать', state: 'pending' },
    ],
    done: 1,
    total: 3,
    finished: false,
  });
  expect(viewOf([plan(), answer]).plan).toBeNull();
});

test('only the last answer with a plan shows it', () => {
  const message = (id: string, ...content: MessagePart[]) =>
    ({ id, role: 'assistant', content, createdAt: 0 }) as const;
  // For the owner the call alone counts, so plans without entries will do. The third message has
  // none, and the search goes back to the second.
  const messages = [message('1', plan()), message('2', read('a'), plan()), message('3', answer)];
  expect(threadPlanOwner(messages)).toBe('2');
  expect(threadPlanOwner([message('3', answer)])).toBeNull();
});

test('the documents that an answer changed are told once it has ended', () => {
  const edit = (receipt: object, args = {}) =>
    call('hub_document_edit', args, { result: JSON.stringify({ status: 'applied', ...receipt }) });
  // The receipts of doc-1 are added up, the second found by the id in its arguments: 3 and 2
  // applied with one comment come to 4 changes, and the two edits to 2 undos. The exported doc-2
  // and the failed rollback of doc-3 are left out, while an export of null leaves doc-4 in.
  const parts = [
    edit({ documentId: 'doc-1', applied: 3, comments: [{}] }),
    edit({ applied: 2 }, { documentId: 'doc-1' }),
    edit({ documentId: 'doc-2', applied: 1, exported: { path: 'a.pdf' } }),
    edit({ documentId: 'doc-3', applied: 1, status: 'rollback_failed' }),
    edit({ documentId: 'doc-4', applied: 1, exported: null }),
    call('hub_document_status', {}, { result: '{"documents":[{"documentId":"doc-4","title":"Новое имя"}]}' }),
    answer,
  ];
  // The title that the answer itself has read for doc-4 goes before the one given here.
  const documents = new Map(Object.entries({ 'doc-1': 'Договор', 'doc-4': 'Старое имя' }));
  expect(viewOf(parts, { documents }).results).toEqual([
    { documentId: 'doc-1', title: 'Договор', changes: 4, undos: 2 },
    { documentId: 'doc-4', title: 'Новое имя', changes: 1, undos: 1 },
  ]);
  expect(runningView(parts, { documents }).results).toEqual([]);
});

test('of the drafts of a dashboard only the last is shown, when the answer has ended', () => {
  const show = (artifactId: string, version: number, spec: object, saved = true) =>
    call(
      'show_artifact',
      { spec },
      { result: 'ok', artifact: { metadata: { artifact: { artifactId, version, title: artifactId, saved } } } },
    );
  // A spec with version 2 makes a draft here, an empty one doesn't.
  const parts = [show('a', 1, { version: 2 }), show('b', 1, {}, false), show('a', 2, { version: 2 }), answer];
  const shown = ({ artifacts }: TurnView) => artifacts.map(({ key: _, ...artifact }) => artifact);
  const finished = { artifactId: 'b', version: 1, title: 'b', unsaved: true };
  expect(shown(runningView(parts))).toEqual([finished]);
  // The last draft of «a» stands after «b», where it was shown itself, not where the first draft
  // was.
  expect(shown(viewOf(parts))).toEqual([finished, { artifactId: 'a', version: 2, title: 'a', unsaved: false }]);
});

test('a refused connector and a dashboard without attempts left are pointed out', () => {
  const refused = call('orvanta_figures-rate', {}, { isError: true, result: 'connector_not_connected: figures' });
  const spent = call(
    'show_artifact',
    { spec: {} },
    { isError: true, result: 'The spec was not accepted: attempts on this dashboard are spent\n- spec is required' },
  );
  // The refusal points to a step by its key, where #0 marks the first step with that call id. The
  // reason is put into words for the person instead of the tool's own text.
  expect(viewOf([read('a'), refused, spent, answer])).toMatchObject({
    refusalStep: `tool:${refused.toolCallId}#0`,
    unbuilt: { reason: 'Не получилось собрать дашборд: модель не прислала дашборд' },
  });
  expect(viewOf([answer])).toMatchObject({ refusalStep: null, unbuilt: null });
});
