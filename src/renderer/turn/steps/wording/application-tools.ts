/*
 * Puts calls of the application's own tools into Russian step wording: a phrase for the step while
 * it runs, one for when it is over, an object, a tally and labelled facts. The exported table maps
 * a tool's name to a function from the call to that wording. Words that never vary come from
 * `fixed` and words about a single argument from `anArgument`, while the functions above the table
 * draw on code, a spec, a JSON result or a preparation stage. Arguments and results are checked by
 * type before use, so a malformed value falls back to general words or leaves a fact out.
 */
import { isJsonObject } from '../../../../contract/json-object.ts';
import {
  FILES_ATTACH,
  FILES_FIND,
  FILES_OUTLINE,
  FILES_READ,
  FILES_SEARCH,
  FILES_SUMMARY,
  FILES_TABLES,
  FILES_UPLOAD_LOCAL,
  GATEWAY_CALL_TOOL,
  GATEWAY_SEARCH_TOOL,
  PRESENTATION_ADD_PICTURE,
  REPORT_SIGNAL_TOOL,
  RUN_PYTHON,
  SHOW_ARTIFACT,
  TASK_CREATE,
  TASK_DELETE,
  TASK_LIST,
} from '../../../../contract/tool-names.ts';
import { writtenSpec } from '../../../../dashboard-spec/input/read-spec-input.ts';
import { shownName } from '../../../../shared/hidden-characters.ts';
import { jsonObjectIn } from '../../../../shared/json-object-in.ts';
import { pluralRu, type RussianForms } from '../../../../shared/plural-ru.ts';
import { FILE_PREPARATION_TOOL } from '../../../composer/attachments/message-preparation.ts';
import { anArgument, clipped, codeFact, facts, fixed, quoted, spelled, text } from './phrases.ts';
import type { Describe } from './tool-wording.ts';

/**
 * The title is the whole phrase in both tenses, with no verb of ours before it: `Сверяю\nсуммы`
 * reads `Сверяю суммы` both during the run and after. The facts keep the title at full length,
 * since only the phrase is clipped.
 */
const sandboxCell: Describe = ({ args }) => {
  const title = text(args, 'title');
  // `text` gives null rather than an empty string, so `shown` is null exactly when there is no
  // title, and `??` then picks the general phrase.
  const shown = title && clipped(title);
  return {
    present: shown ?? 'Считаю в песочнице',
    past: shown ?? 'Посчитал в песочнице',
    object: null,
    tally: null,
    facts: [...facts(['Что делаю', title]), ...codeFact('Код', text(args, 'code'))],
  };
};

/**
 * The spread has to come first, because `fixed` brings an empty `facts` that the next line
 * replaces. A spec may be an object or JSON text; text that breaks off, such as `{"title":`,
 * leaves the fact out.
 */
const dashboard: Describe = (call) => ({
  ...fixed('Создаю дашборд', 'Создал дашборд')(call),
  facts: facts(['Дашборд', text(writtenSpec(call.args.spec), 'title')]),
});

const toolSearch: Describe = ({ args, result }) => {
  const query = text(args, 'query');
  const what = query ? `: ${quoted(query)}` : '';
  return {
    present: `Подбираю инструменты${what}`,
    past: `Подобрал инструменты${what}`,
    object: query,
    tally: null,
    facts: facts(['Нашёл', foundTools(result)]),
  };
};

/**
 * Null and `ничего` are different answers. Null means there is no readable list (no result yet,
 * not JSON, no `tools` array) and drops the fact; `ничего` means a list came but no entry in it
 * had a name.
 */
function foundTools(result: string | undefined): string | null {
  const tools = jsonObjectIn(result ?? '')?.tools;
  if (!Array.isArray(tools)) return null;
  const lines = tools.flatMap((entry: unknown) => {
    const name = isJsonObject(entry) && text(entry, 'name');
    if (!name) return [];
    if (entry.kind === 'skill') return [`— Навык: ${name}`];
    const connector = text(entry, 'connector');
    // Cuts up to the first hyphen only: `figures-exchange_rate` becomes `exchange_rate`, then
    // `exchange rate`. In `-odd` nothing stands before the hyphen, so the pattern doesn't match
    // and `spelled` removes it instead.
    const tool = spelled(name.replace(/^[^-]+-/, ''));
    return [`— ${connector ? `${connector}: ` : ''}${tool}`];
  });
  return lines.join('\n') || 'ничего';
}

/**
 * Genitive after «из», hence two equal forms: из 21 части, but из 3 частей and из 11 частей.
 */
const OF_PARTS: RussianForms = ['части', 'частей', 'частей'];

/** The wait for what a message brings along, which is shown as a step. */
const filePreparation: Describe = (call) => {
  const { names, seconds, stage, tables, parts } = call.args;
  // Whole seconds, rounded down: 4.7 shows as 4, and 0.4 shows nothing.
  const waited = typeof seconds === 'number' && seconds >= 1 ? ` · ${Math.floor(seconds)} с` : '';
  // Each case returns, so what follows the switch serves calls with no stage or with one not
  // listed here.
  switch (stage) {
    case 'assemble':
      return tables === 1 && typeof parts === 'number'
        ? fixed(`Собираю таблицу из ${parts} ${pluralRu(parts, OF_PARTS)}…${waited}`, 'Собрал таблицу')(call)
        : fixed(`Собираю таблицы…${waited}`, 'Собрал таблицы')(call);
    case 'document':
      return fixed(`Читаю документ…${waited}`, 'Прочитал документ')(call);
    case 'document-failed':
      return fixed('Документ не прочитан: нужно ваше решение', 'Документ не удалось прочитать')(call);
    case 'refused':
      return fixed('Таблицу не собрать: нужно ваше решение', 'Таблицу не удалось собрать')(call);
    case 'relate':
      return fixed(`Ищу связи между таблицами…${waited}`, 'Проверил связи между таблицами')(call);
  }
  const files = (Array.isArray(names) ? names : []).filter((name: unknown) => typeof name === 'string').map(shownName);
  const [only] = files;
  // The name is told only for a single file with a nonempty name; several files or none get the
  // plural word, and the facts list the names.
  const what = files.length === 1 && only ? `файл ${quoted(only)}` : 'файлы';
  return {
    ...fixed(`Готовлю ${what}${waited}`, `Подготовил ${what}`)(call),
    facts: facts(['Файлы', files.join(', ')]),
  };
};

/**
 * The keys are the contract's constants, so a tool renamed there keeps its words. The factories
 * run once, at load, and the functions they return run for each call.
 */
export const APPLICATION_TOOLS: Readonly<Record<string, Describe>> = {
  [FILE_PREPARATION_TOOL]: filePreparation,
  [RUN_PYTHON]: sandboxCell,
  [SHOW_ARTIFACT]: dashboard,
  [GATEWAY_SEARCH_TOOL]: toolSearch,
  [GATEWAY_CALL_TOOL]: fixed('Выполняю запрос', 'Выполнил запрос'),
  [PRESENTATION_ADD_PICTURE]: fixed('Вставляю картинку в презентацию', 'Вставил картинку в презентацию'),
  [FILES_SEARCH]: anArgument(['Ищу в «Файлах»', 'Поискал в «Файлах»'], 'query', 'Что искал'),
  [FILES_ATTACH]: fixed('Читаю документ', 'Взял файл из «Файлов»'),
  [FILES_UPLOAD_LOCAL]: fixed('Загружаю файл на сервер', 'Загрузил файл на сервер'),
  [FILES_OUTLINE]: fixed('Смотрю оглавление документа', 'Посмотрел оглавление документа'),
  [FILES_READ]: fixed('Читаю документ', 'Прочитал часть документа'),
  [FILES_FIND]: fixed('Ищу в документе', 'Поискал в документе'),
  [FILES_SUMMARY]: fixed('Смотрю краткое содержание документа', 'Посмотрел краткое содержание документа'),
  [FILES_TABLES]: fixed('Смотрю таблицы документа', 'Посмотрел таблицы документа'),
  [TASK_CREATE]: anArgument(['Планирую задачу', 'Запланировал задачу'], 'title', 'Задача'),
  [TASK_LIST]: fixed('Смотрю задачи чата', 'Посмотрел задачи чата'),
  [TASK_DELETE]: fixed('Удаляю задачу', 'Удалил задачу'),
  [REPORT_SIGNAL_TOOL]: fixed('Проверяю ответ', 'Проверил ответ'),
};
