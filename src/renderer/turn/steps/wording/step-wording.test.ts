/*
 * Checks the wording of steps from the outside, through `describeTool`, with tool names and
 * arguments as a call would bring them. The tables of cases cover phrases in both tenses, browser
 * sites, connectors, file preparation, answers of tools and facts. They share one connector and
 * one known document, so a case can also show what happens when either isn't known. The last test
 * asks the application's real registry for its tools and checks that none of them falls back to
 * the general phrase.
 */
import { expect, test } from 'vitest';
import { z } from 'zod';
import { testHost } from '../../../../engine-plugin/test-host.ts';
import { toolRegistry } from '../../../../engine-plugin/tools/tool-registry.ts';
import type { ConnectorView } from '../../../connectors/connector-list.ts';
import { describeTool } from './step-wording.ts';
import type { ToolWording } from './tool-wording.ts';

/**
 * The slug differs from the name, which shows which of them is told. The first description has a
 * space at its end and is short enough to use; the second, at 55 characters, is over the limit of
 * 48 and must be passed over.
 */
const view: ConnectorView = {
  id: 'con_1',
  slug: 'figures',
  name: 'Финансы',
  description: null,
  authMode: 'shared',
  tools: [
    { name: 'rate', description: 'Курсы валют ' },
    { name: 'report', description: 'Строит отчёт по всем подразделениям за выбранный период' },
  ].map((tool) => ({ ...tool, group: 'read' as const, alwaysAsk: false })),
  connection: { status: 'active', connectedAt: null, expiresAt: null },
};

/**
 * Only `d1` has a title here, so `d2` stands for a document that the context doesn't know.
 */
const told = (toolName: string, args: Record<string, unknown> = {}, site: string | null = null, result?: string) =>
  describeTool(toolName, args, { connectors: [view], documents: new Map([['d1', 'Отчёт']]) }, site, result);

/**
 * Flattens each fact to `label: value`, so that the order and the absence of facts are compared as
 * well.
 */
const factsOf = ({ facts }: ToolWording) => facts.map(({ label, value }) => `${label}: ${value}`);

// Besides the plain phrases, the cases hold the edges: a blank `filePath` before a good `path`, a
// slash at the end, a path of nothing but slashes, which is shown whole, and a number where text
// belongs. U+202E, which would turn the text after it around on screen, must be spelled out.
// `toString` is a name that plain objects inherit, so it must not be found in a table of words; it
// gets the general phrase, as any unlisted tool does.
test.each<[toolName: string, args: Record<string, unknown>, present: string, past: string]>([
  ['read', {}, 'Читаю файл', 'Прочитал файл'],
  ['read', { filePath: ' ', path: 'C:\\Отчёты\\итог.xlsx' }, 'Читаю «итог.xlsx»', 'Прочитал «итог.xlsx»'],
  ['write', { filePath: '/home/я/план.md/' }, 'Создаю «план.md»', 'Создал «план.md»'],
  ['list', { path: '//' }, 'Смотрю папку «//»', 'Посмотрел папку «//»'],
  ['list', { path: 7 }, 'Смотрю папку', 'Посмотрел папку'],
  ['grep', { pattern: 'итого' }, 'Ищу «итого» в файлах', 'Поискал «итого» в файлах'],
  ['grep', {}, 'Ищу в файлах', 'Поискал в файлах'],
  ['read', { filePath: '/a/отчёт\u202efdp.sh' }, 'Читаю «отчёт[U+202E]fdp.sh»', 'Прочитал «отчёт[U+202E]fdp.sh»'],
  ['webfetch', { url: 'HTTPS://WWW.Example.ru/a//' }, 'Открываю «Example.ru/a»', 'Открыл «Example.ru/a»'],
  ['webfetch', { url: 'https://' }, 'Открываю страницу', 'Открыл страницу'],
  ['bash', { command: 'ls  -la\n| head' }, 'Выполняю команду «ls -la | head»', 'Выполнил команду «ls -la | head»'],
  ['run_python', { title: 'Сверяю\nсуммы' }, 'Сверяю суммы', 'Сверяю суммы'],
  ['run_python', {}, 'Считаю в песочнице', 'Посчитал в песочнице'],
  ['hub_spreadsheet_read', { documentId: 'd1' }, 'Читаю «Отчёт»', 'Прочитал «Отчёт»'],
  ['hub_spreadsheet_read', { documentId: 'd2' }, 'Читаю книгу', 'Прочитал книгу'],
  ['hub_spreadsheet_find_errors', {}, 'Ищу ошибки', 'Поискал ошибки'],
  ['hub_spreadsheet_undo', { documentId: 'd1' }, 'Откатываю правку в «Отчёт»', 'Откатил правку в «Отчёт»'],
  ['hub_document_edit', { documentId: 'd1' }, 'Правлю «Отчёт»', 'Изменил «Отчёт»'],
  [
    'hub_document_edit',
    { documentId: 'd1', operations: [{ op: 'replace' }, { op: 'export_pdf' }] },
    'Правлю «Отчёт»',
    'Изменил «Отчёт» · 1 место и сохранил в PDF',
  ],
  ['hub_document_edit', { operations: [{ op: 'export_pdf' }] }, 'Сохраняю документ в PDF', 'Сохранил документ в PDF'],
  ['hub_custom_tool', {}, 'Использую инструмент «custom tool»', 'Использовал инструмент «custom tool»'],
  ['orvanta_-x', {}, 'Использую инструмент «x»', 'Использовал инструмент «x»'],
  ['toString', {}, 'Использую инструмент «toString»', 'Использовал инструмент «toString»'],
  ['', {}, 'Использую инструмент', 'Использовал инструмент'],
])('%s with %j is told as «%s» and «%s»', (toolName, args, present, past) => {
  // Only the two phrases are compared; objects, tallies and facts may differ without failing here.
  expect(told(toolName, args)).toMatchObject({ present, past });
});

test('a long detail is cut, but no character in two', () => {
  // The three spaces become one before the cut, so the 60 characters kept are 58 + 1 + 1: one «б»
  // remains.
  expect(told('skill', { name: `${'а'.repeat(58)}   ${'б'.repeat(10)}` }).present).toBe(
    `Применяю навык «${'а'.repeat(58)} б…»`,
  );
  // Each emoji takes two UTF-16 units. After 59 letters the limit of 60 falls inside the first
  // one, so it is left out whole.
  expect(told('skill', { name: `${'а'.repeat(59)}😀😀` }).present).toBe(`Применяю навык «${'а'.repeat(59)}…»`);
});

// `tabs` is about the browser and not a page, so it tells no site even when given one. An address
// is told by its site, once, while `BACK` in capitals still counts as a move.
test.each<[toolName: string, args: Record<string, unknown>, site: string | null, present: string, past: string]>([
  ['look', {}, 'ya.ru', 'Смотрю страницу · ya.ru', 'Посмотрел страницу · ya.ru'],
  ['tabs', {}, 'ya.ru', 'Смотрю вкладки', 'Посмотрел вкладки'],
  ['type', { element: 'Почта' }, 'ya.ru', 'Ввожу текст в поле «Почта» · ya.ru', 'Ввёл текст в поле «Почта» · ya.ru'],
  ['type', {}, null, 'Ввожу текст', 'Ввёл текст'],
  ['find', { query: 'цена' }, null, 'Ищу на странице «цена»', 'Поискал на странице «цена»'],
  ['navigate', { url: 'BACK' }, 'ya.ru', 'Возвращаюсь на страницу назад · ya.ru', 'Вернулся на страницу назад · ya.ru'],
  ['navigate', { url: 'https://ya.ru/a' }, 'ya.ru', 'Открываю ya.ru', 'Открыл ya.ru'],
  ['navigate', {}, null, 'Открываю страницу', 'Открыл страницу'],
])('a browser step says where it acts: %s with %j at %s', (toolName, args, site, present, past) => {
  expect(told(toolName, args, site)).toMatchObject({ present, past });
});

// The first three cases show that a search or a formula comes before the description, whatever
// other arguments there are. The next two send the same `text` to both tools: the short
// description wins over it, the long one gives way. In `orvanta_mail-send-all` the connector is
// what stands before the first hyphen, and `limit` tells nothing, so the general request remains.
test.each<[toolName: string, args: Record<string, unknown>, present: string, facts: string[]]>([
  ['orvanta_figures-rate', { text: 'доллар', q: 'курс' }, 'Ищу «курс» — Финансы', ['Где: Финансы', 'Что искал: курс']],
  ['orvanta_figures-rate', { customQuery: 'курс' }, 'Ищу «курс» — Финансы', ['Где: Финансы', 'Что искал: курс']],
  ['orvanta_figures-rate', { expr: '2+2' }, 'Считаю «2+2» — Финансы', ['Где: Финансы', 'Что посчитал: 2+2']],
  [
    'orvanta_figures-rate',
    { text: 'доллар' },
    'Запрашиваю «Курсы валют» — Финансы',
    ['Где: Финансы', 'Что запросил: Курсы валют'],
  ],
  [
    'orvanta_figures-report',
    { text: 'доллар' },
    'Запрашиваю «доллар» — Финансы',
    ['Где: Финансы', 'Что запросил: доллар'],
  ],
  ['orvanta_mail-send-all', { limit: 3 }, 'Выполняю запрос — mail', ['Где: mail']],
])('a connector is named with what it is asked for: %s with %j', (toolName, args, present, facts) => {
  const wording = told(toolName, args);
  expect(wording).toMatchObject({ present, tally: { kind: 'connector' } });
  // An exact comparison: an extra fact, or one with an empty label, would fail.
  expect(factsOf(wording)).toEqual(facts);
});

// 4.7 seconds are told as 4 and 0.4 not at all. 21 and 11 both end in one but take different forms
// in Russian, and with two tables the number of parts is ignored.
test.each<[args: Record<string, unknown>, present: string]>([
  [{ names: ['план.docx'], seconds: 4.7 }, 'Готовлю файл «план.docx» · 4 с'],
  [{ names: ['a', 'b'], seconds: 0.4 }, 'Готовлю файлы'],
  [{ stage: 'assemble', tables: 1, parts: 21, seconds: 3 }, 'Собираю таблицу из 21 части… · 3 с'],
  [{ stage: 'assemble', tables: 1, parts: 11 }, 'Собираю таблицу из 11 частей…'],
  [{ stage: 'assemble', tables: 2, parts: 3 }, 'Собираю таблицы…'],
])('the wait for files tells how far it has got: %j', (args, present) => {
  expect(told('orvanta-file-preparation', args).present).toBe(present);
});

// An entry without a name is skipped. An empty list is told as nothing found, while an answer
// without a list, one that isn't JSON and a missing one give no fact.
test.each([
  [
    JSON.stringify({
      tools: [
        { name: 'figures-exchange_rate', connector: 'Финансы' },
        { name: 'плакат', kind: 'skill' },
        { name: '-odd' },
        { kind: 'skill' },
      ],
    }),
    ['Нашёл: — Финансы: exchange rate\n— Навык: плакат\n— odd'],
  ],
  ['{"tools":[]}', ['Нашёл: ничего']],
  ['{"other":1}', []],
  ['not JSON', []],
  [undefined, []],
])('the search for tools tells what it found in %j', (result, facts) => {
  expect(factsOf(told('orvanta_search_tools', {}, null, result))).toEqual(facts);
});

// The arguments are empty and the document's id stands only in the answer, so the phrases are
// those without a title. An applied edit keeps its usual past phrase.
test.each([
  ['hub_spreadsheet_edit', 'applied', 'Поправил книгу'],
  ['hub_spreadsheet_edit', 'needs_confirmation', 'Правлю книгу — не изменено: в ячейках уже есть данные'],
  ['hub_spreadsheet_undo', 'nothing', 'Откатываю правку — откатывать нечего'],
])('%s that was answered with %s says what came of it', (toolName, status, past) => {
  expect(told(toolName, {}, null, JSON.stringify({ documentId: 'd2', status })).past).toBe(past);
});

// A spec is read both as an object and as JSON text, and broken text gives no title. Of three
// operations one is the export, which leaves two places.
test.each<[toolName: string, args: Record<string, unknown>, facts: string[]]>([
  ['question', { questions: ['Когда?', { question: ' Где? ' }, 3, {}] }, ['Вопрос: — Когда?\n— Где?']],
  ['question', { questions: 'Когда?' }, []],
  ['show_artifact', { spec: '{"title":"Продажи"}' }, ['Дашборд: Продажи']],
  ['show_artifact', { spec: { title: 'Продажи' } }, ['Дашборд: Продажи']],
  ['show_artifact', { spec: '{"title":' }, []],
  ['glob', { pattern: '*.md', path: '/a/заметки' }, ['Что искал: *.md', 'Где искал: заметки']],
  [
    'hub_document_edit',
    { documentId: 'd1', operations: [{}, {}, { op: 'export_pdf' }] },
    ['Документ: Отчёт', 'Сколько мест: 2', 'Сохранение: в PDF'],
  ],
])('%s with %j tells its details', (toolName, args, facts) => {
  expect(factsOf(told(toolName, args))).toEqual(facts);
});

// Fails when a tool joins the registry without words of its own, so new tools need an entry in one
// of the tables.
test('every tool that the application gives the engine has words', async () => {
  const { host } = await testHost();
  const names = Object.keys(toolRegistry({ schema: z }, host));
  // Guards the next check, which would pass on an empty registry too.
  expect(names).toContain('deferred_task_create');
  expect(names.filter((name) => told(name).present.startsWith('Использую инструмент'))).toEqual([]);
});
