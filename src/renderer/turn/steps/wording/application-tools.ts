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
  SHOW_ARTIFACT,
} from '../../../../contract/tool-names.ts';
import { writtenSpec } from '../../../../shared/dashboard-of-call.ts';
import { jsonObjectIn } from '../../../../shared/json-object-in.ts';
import { FILE_PREPARATION_TOOL } from '../../following/preparation-steps.ts';
import { anArgument, type Describe, fixed, text } from './described-call.ts';
import { filePreparation } from './file-preparation.ts';
import { clipped, facts, quoted } from './phrases.ts';
import { spelled } from './spoken-names.ts';

const sandboxCell: Describe = ({ args }) => {
  const title = text(args, 'title');
  const shown = title && clipped(title);
  return {
    present: shown ?? 'Считаю в песочнице',
    past: shown ?? 'Посчитал в песочнице',
    object: null,
    tally: null,
    facts: facts(['Что делаю', title], ['Код', text(args, 'code')]),
  };
};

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

function foundTools(result: string | undefined): string | null {
  const tools = jsonObjectIn(result ?? '')?.tools;
  if (!Array.isArray(tools)) return null;
  const lines = tools.flatMap((entry: unknown) => {
    const name = isJsonObject(entry) && text(entry, 'name');
    if (!name) return [];
    if (entry.kind === 'skill') return [`— Навык: ${name}`];
    const connector = text(entry, 'connector');
    const tool = spelled(name.replace(/^[^-]+-/, ''));
    return [`— ${connector ? `${connector}: ` : ''}${tool}`];
  });
  return lines.join('\n') || 'ничего';
}

export const APPLICATION_TOOLS: Readonly<Record<string, Describe>> = {
  [FILE_PREPARATION_TOOL]: filePreparation,
  run_python: sandboxCell,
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
};
