/*
 * Gives each listed tool the Russian words under which its steps are counted together. Two tables,
 * one for browser tools and one for the rest, are merged into a single map when the module loads,
 * and `actionOf` looks names up there. The tool that follows links is the exception: its outcome,
 * when it has an entry of its own, is consulted before the map. A tool without an entry gives
 * null.
 */
import {
  BROWSER_COMMANDS,
  BROWSER_FILL,
  BROWSER_FIND,
  BROWSER_FLOW,
  BROWSER_FORM,
  BROWSER_GO,
  BROWSER_KEY,
  BROWSER_LINKS,
  BROWSER_LOOK,
  BROWSER_NAVIGATE,
  BROWSER_READ,
  BROWSER_SCREENSHOT,
  BROWSER_TABLE,
  BROWSER_TABS,
  BROWSER_WATCH,
  FILES_ATTACH,
  FILES_FIND,
  FILES_OUTLINE,
  FILES_READ,
  FILES_SEARCH,
  FILES_SUMMARY,
  FILES_TABLES,
  FILES_UPLOAD_LOCAL,
  GATEWAY_SEARCH_TOOL,
  REPORT_SIGNAL_TOOL,
  RUN_PYTHON,
  SHOW_ARTIFACT,
  TASK_CREATE,
  TASK_DELETE,
  TASK_LIST,
} from '../../../../contract/tool-names.ts';
import type { BrowserOutcome } from '../../../../shared/browser-outcome.ts';
import type { RussianForms } from '../../../../shared/plural-ru.ts';
import type { BrowserStepName } from './browser-tools.ts';

/** How steps of one kind are counted together: «посмотрел 3 папки». */
export interface ActionKind {
  /**
   * Entries that share a key also share their words: `glob` and `grep` both have "find-files" and
   * «поискал в файлах». Change one and the other has to follow, or a single group would have two
   * wordings.
   */
  readonly key: string;
  /**
   * Past tense, followed by `one` or a form from `many`: «посмотрел» with «папку».
   */
  readonly verb: string;
  /**
   * In the case that the verb asks for, or a phrase of place such as «в файлах». It may be empty:
   * `BROWSER_WATCH` is told by its verb alone.
   */
  readonly one: string;
  readonly many?: RussianForms;
  /** Counted as repetitions: «перешёл по ссылке 2 раза». */
  readonly repeats?: true;
}

/**
 * Keyed by plain strings, so the compiler does not notice a tool that is left out; such a tool
 * simply gets null from `actionOf`.
 */
const ACTIONS: Readonly<Record<string, ActionKind>> = {
  bash: { key: 'bash', verb: 'выполнил', one: 'команду', many: ['команду', 'команды', 'команд'] },
  list: { key: 'list', verb: 'посмотрел', one: 'папку', many: ['папку', 'папки', 'папок'] },
  glob: { key: 'find-files', verb: 'поискал', one: 'в файлах', repeats: true },
  grep: { key: 'find-files', verb: 'поискал', one: 'в файлах', repeats: true },
  skill: { key: 'skill', verb: 'применил', one: 'навык', many: ['навык', 'навыка', 'навыков'] },
  todowrite: { key: 'plan', verb: 'составил', one: 'план' },
  todoread: { key: 'plan-read', verb: 'сверился', one: 'с планом' },
  [SHOW_ARTIFACT]: { key: 'artifact', verb: 'создал', one: 'дашборд', many: ['дашборд', 'дашборда', 'дашбордов'] },
  [FILES_SEARCH]: { key: 'library-search', verb: 'поискал', one: 'в «Файлах»', repeats: true },
  [FILES_ATTACH]: { key: 'library-attach', verb: 'взял', one: 'файл', many: ['файл', 'файла', 'файлов'] },
  [FILES_UPLOAD_LOCAL]: { key: 'library-upload', verb: 'загрузил', one: 'файл', many: ['файл', 'файла', 'файлов'] },
  [FILES_OUTLINE]: { key: 'document-outline', verb: 'посмотрел', one: 'оглавление документа', repeats: true },
  [FILES_READ]: { key: 'document-read', verb: 'прочитал', one: 'документ', repeats: true },
  [FILES_FIND]: { key: 'document-find', verb: 'поискал', one: 'в документе', repeats: true },
  [FILES_SUMMARY]: { key: 'document-summary', verb: 'посмотрел', one: 'краткое содержание документа', repeats: true },
  [FILES_TABLES]: { key: 'document-tables', verb: 'посмотрел', one: 'таблицы документа', repeats: true },
  [TASK_CREATE]: { key: 'task-create', verb: 'запланировал', one: 'задачу', many: ['задачу', 'задачи', 'задач'] },
  [TASK_LIST]: { key: 'task-list', verb: 'посмотрел', one: 'задачи чата', repeats: true },
  [TASK_DELETE]: { key: 'task-delete', verb: 'удалил', one: 'задачу', many: ['задачу', 'задачи', 'задач'] },
  [REPORT_SIGNAL_TOOL]: { key: 'signal', verb: 'проверил', one: 'ответ', repeats: true },
  [RUN_PYTHON]: { key: 'sandbox', verb: 'посчитал', one: 'в песочнице', repeats: true },
  question: { key: 'question', verb: 'задал', one: 'вопрос', many: ['вопрос', 'вопроса', 'вопросов'] },
  [GATEWAY_SEARCH_TOOL]: { key: 'tool-search', verb: 'подобрал', one: 'инструменты', repeats: true },
};

/**
 * Keyed by `BrowserStepName`, so a name added to that type fails to compile until it has words
 * here. `BROWSER_FILL` and `form_input` need separate keys: the first is counted in repetitions of
 * filling a form, the second in fields. The entry for `BROWSER_GO` is the fallback for an outcome
 * that is null or has no entry in `GO_ACTIONS`.
 */
const BROWSER_ACTIONS: Readonly<Record<BrowserStepName, ActionKind>> = {
  [BROWSER_SCREENSHOT]: {
    key: 'screenshot',
    verb: 'сделал',
    one: 'снимок экрана',
    many: ['снимок экрана', 'снимка экрана', 'снимков экрана'],
  },
  [BROWSER_NAVIGATE]: { key: 'open', verb: 'открыл', one: 'страницу', many: ['страницу', 'страницы', 'страниц'] },
  [BROWSER_FIND]: { key: 'page-find', verb: 'поискал', one: 'на странице', repeats: true },
  // Several fields at a time.
  [BROWSER_FILL]: { key: 'fill-form', verb: 'заполнил', one: 'форму', repeats: true },
  form_input: { key: 'fill', verb: 'заполнил', one: 'поле', many: ['поле', 'поля', 'полей'] },
  type: { key: 'type', verb: 'ввёл', one: 'текст' },
  [BROWSER_LOOK]: { key: 'page', verb: 'посмотрел', one: 'страницу', repeats: true },
  [BROWSER_LINKS]: { key: 'links', verb: 'посмотрел', one: 'ссылки', repeats: true },
  [BROWSER_GO]: { key: 'go', verb: 'перешёл', one: 'по ссылке', repeats: true },
  [BROWSER_TABLE]: { key: 'table', verb: 'прочитал', one: 'таблицу', repeats: true },
  [BROWSER_COMMANDS]: { key: 'commands', verb: 'посмотрел', one: 'команды страницы', repeats: true },
  [BROWSER_WATCH]: { key: 'wait', verb: 'подождал', one: '', repeats: true },
  [BROWSER_KEY]: { key: 'key', verb: 'нажал', one: 'клавишу', many: ['клавишу', 'клавиши', 'клавиш'] },
  [BROWSER_FLOW]: { key: 'flow', verb: 'поработал', one: 'на странице', repeats: true },
  [BROWSER_FORM]: { key: 'form', verb: 'посмотрел', one: 'форму', repeats: true },
  [BROWSER_TABS]: { key: 'tabs', verb: 'посмотрел', one: 'открытые вкладки' },
  [BROWSER_READ]: { key: 'page-text', verb: 'прочитал', one: 'страницу', repeats: true },
};

/**
 * One object for two outcomes, `acted` and `page-asks`, so both fall under the same key. With
 * either of them a `BROWSER_GO` step is «нажал на странице»; with no outcome it is «перешёл по
 * ссылке».
 */
const PRESS: ActionKind = { key: 'press', verb: 'нажал', one: 'на странице', repeats: true };

/** `go` is what the agent presses with: not every press leads somewhere. */
const GO_ACTIONS: Readonly<Partial<Record<BrowserOutcome, ActionKind>>> = {
  acted: PRESS,
  'page-asks': PRESS,
  'went-back': { key: 'back', verb: 'вернулся', one: 'на страницу назад', repeats: true },
  'handed-over': { key: 'hand-over', verb: 'передал вам', one: 'кнопку', many: ['кнопку', 'кнопки', 'кнопок'] },
  'left-to-person': { key: 'leave', verb: 'оставил вам', one: 'отправку', repeats: true },
};

/**
 * Browser entries are spread last and would win if a name stood in both tables. A Map finds only
 * what was put into it, whereas indexing a plain object with a tool name like "constructor" would
 * return an inherited member instead of nothing.
 */
const actions = new Map(Object.entries({ ...ACTIONS, ...BROWSER_ACTIONS }));

/** How steps of a tool are counted together, unless they are counted by what they were about. */
export const actionOf = (toolName: string, outcome: BrowserOutcome | null = null): ActionKind | null =>
  (toolName === BROWSER_GO && outcome && GO_ACTIONS[outcome]) || (actions.get(toolName) ?? null);
