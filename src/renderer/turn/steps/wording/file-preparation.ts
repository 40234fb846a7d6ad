/*
 * Words the step that waits for a message's files, by the stage that the preparation has reached.
 * A known stage has its own phrase; otherwise the file names are told, with the seconds waited so
 * far added to the running phrase.
 */
import { pluralRu, type RussianForms } from '../../../../shared/plural-ru.ts';
import { type Describe, fixed } from './described-call.ts';
import { facts, quoted } from './phrases.ts';

const OF_PARTS: RussianForms = ['части', 'частей', 'частей'];

/** The wait for what a message brings along, which is shown as a step. */
export const filePreparation: Describe = (call) => {
  const { names, seconds, stage, tables, parts } = call.args;
  // Below one second nothing is shown; after that the seconds are rounded down, 4.7 to 4.
  const waited = typeof seconds === 'number' && seconds >= 1 ? ` · ${Math.floor(seconds)} с` : '';
  switch (stage) {
    case 'assemble':
      // Parts are counted only for a single table: 21 gives `из 21 части`, 11 gives `из 11
      // частей`. Several tables get the plural phrase without a count.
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
  const files = (Array.isArray(names) ? names : []).filter((name: unknown) => typeof name === 'string');
  const [only] = files;
  // One nonempty name is quoted; otherwise the plural word stands in and the facts carry the
  // names.
  const what = files.length === 1 && only ? `файл ${quoted(only)}` : 'файлы';
  return {
    ...fixed(`Готовлю ${what}${waited}`, `Подготовил ${what}`)(call),
    facts: facts(['Файлы', files.join(', ')]),
  };
};
