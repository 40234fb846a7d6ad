/*
 * Words the engine's built-in tools: files, folders, searches, web pages, shell commands,
 * questions and plans. The functions read the arguments defensively, build the phrase from a
 * shortened form, and keep the raw value in `object`. Reads, changes, web searches and subtasks
 * also carry a tally, while the other steps have none.
 */
import { isJsonObject } from '../../../../contract/json-object.ts';
import { shownName } from '../../../../shared/hidden-characters.ts';
import { anArgument, baseName, facts, firstArgument, fixed, pageName, phrased, quoted, text } from './phrases.ts';
import type { Describe, Verbs } from './tool-wording.ts';

/**
 * In order of preference; a blank `filePath` gives way to `path`.
 */
const PATH = ['filePath', 'path'];

/**
 * The phrase and the fact show only the last part of the path, while `object` and the tally carry
 * all of it, so two files of the same name in different folders stay distinct.
 */
const aFile =
  (verbs: Verbs, kind: 'read' | 'changed' | 'made'): Describe =>
  ({ args }) => {
    const path = firstArgument(args, PATH);
    const name = path && baseName(path);
    return {
      ...phrased(verbs, name, 'файл'),
      object: path,
      tally: { kind, noun: 'file', object: path },
      facts: facts(['Файл', name]),
    };
  };

/**
 * The verbs already include the word for a folder, so `phrased` needs no fallback as it does for a
 * file.
 */
const folder: Describe = ({ args }) => {
  const path = firstArgument(args, PATH);
  const name = path && baseName(path);
  return {
    ...phrased(['Смотрю папку', 'Посмотрел папку'], name),
    object: path,
    tally: null,
    facts: facts(['Папка', name]),
  };
};

/**
 * `as const` keeps the pair a tuple, which `facts` requires; otherwise it would widen to an array
 * of any length. Without a path the value is null and the fact is dropped.
 */
const searchedPlace = (path: string | null) => ['Где искал', path && baseName(path)] as const;

const filesByName: Describe = ({ args }) => {
  const pattern = text(args, 'pattern');
  // Hidden characters are spelled out for show; `object` keeps the pattern as it was given.
  const names = pattern && shownName(pattern);
  return {
    ...phrased(['Ищу файлы', 'Поискал файлы'], names),
    object: pattern,
    tally: null,
    facts: facts(['Что искал', names], searchedPlace(text(args, 'path'))),
  };
};

const filesByContent: Describe = ({ args }) => {
  const pattern = text(args, 'pattern');
  // Built by hand because words follow the pattern, as in `Ищу «итого» в файлах`, whereas
  // `phrased` puts the object last.
  const what = pattern ? `${quoted(pattern)} в файлах` : 'в файлах';
  return {
    present: `Ищу ${what}`,
    past: `Поискал ${what}`,
    object: pattern,
    tally: null,
    facts: facts(['Что искал', pattern], searchedPlace(text(args, 'path')), ['В каких файлах', text(args, 'include')]),
  };
};

const page: Describe = ({ args }) => {
  const address = text(args, 'url');
  return {
    ...phrased(['Открываю', 'Открыл'], address && pageName(address), 'страницу'),
    object: address,
    tally: { kind: 'read', noun: 'page', object: address },
    facts: facts(['Страница', address]),
  };
};

const command: Describe = ({ args }) => {
  const purpose = text(args, 'description');
  const code = text(args, 'command');
  // The stated purpose is told in preference to the command itself; the facts list whichever of
  // the two are there.
  const object = purpose ?? code;
  return {
    ...phrased(['Выполняю команду', 'Выполнил команду'], object),
    object,
    tally: null,
    facts: facts(['Зачем', purpose], ['Команда', code]),
  };
};

const question: Describe = (call) => {
  const { questions } = call.args;
  const asked = (Array.isArray(questions) ? questions : []).flatMap((entry: unknown) => {
    // A question comes as an object or as a bare value. The bare value is wrapped so that `text`
    // checks both alike: `['Когда?', { question: ' Где? ' }, 3, {}]` gives two lines, and the
    // number and the empty object give none.
    const line = text(isJsonObject(entry) ? entry : { question: entry }, 'question');
    return line ? [`— ${line}`] : [];
  });
  return { ...fixed('Задаю вопрос', 'Задал вопрос')(call), facts: facts(['Вопрос', asked.join('\n')]) };
};

/**
 * Keys are the engine's own names for its tools, so they must match those letter for letter.
 * Writing a file counts as made, either kind of edit as changed.
 */
export const ENGINE_TOOLS: Readonly<Record<string, Describe>> = {
  read: aFile(['Читаю', 'Прочитал'], 'read'),
  write: aFile(['Создаю', 'Создал'], 'made'),
  edit: aFile(['Правлю', 'Изменил'], 'changed'),
  multiedit: aFile(['Правлю', 'Изменил'], 'changed'),
  list: folder,
  glob: filesByName,
  grep: filesByContent,
  webfetch: page,
  websearch: anArgument(['Ищу в интернете', 'Поискал в интернете'], 'query', 'Что искал', (object) => ({
    kind: 'search',
    object,
  })),
  bash: command,
  skill: anArgument(['Применяю навык', 'Применил навык'], 'name', 'Навык'),
  task: anArgument(['Выполняю подзадачу', 'Выполнил подзадачу'], 'description', 'Задача', () => ({ kind: 'subtask' })),
  todowrite: fixed('Составляю план', 'Составил план'),
  todoread: fixed('Сверяюсь с планом', 'Сверился с планом'),
  question,
};
