/*
 * Words everything the person reads about their files: empty lists, failed actions, sizes, dates
 * and places of use. Reason codes go in and sentences come out, with null where nothing should be
 * shown. The question before deletion is built on the same list of uses that can be shown alone,
 * so both name a place in the same way.
 */
import type { FileUsage, LibraryFile } from '../../contract/files.ts';
import { shownName } from '../../shared/hidden-characters.ts';
import type { Result } from '../../shared/result.ts';

export const MY_FILES_TITLE = 'Файлы';
export const MY_FILES_EMPTY = 'Файлов пока нет. Приложите файл в чате — он появится здесь.';
export const TRASH_EMPTY = 'Корзина пуста.';
export const MY_FILES_OFFLINE = 'Нет связи с сервером';
export const THREAD_FILES_EMPTY = 'Пока пусто. Приложите файл или вставьте таблицу.';

export const REPLACING = 'Загружаю новую версию…';

/** Null says nothing: the person has changed their mind. */
const REPLACE_REFUSED: Readonly<Record<string, string | null>> = {
  cancelled: null,
  empty: 'Новая версия пустая — файл не заменён',
  too_large: 'Новая версия слишком большая — файл не заменён',
  unreadable: 'Не удалось прочитать новую версию — файл не заменён',
  not_found: 'Этого файла уже нет на сервере',
  unreachable: 'Нет связи с сервером — файл не заменён',
  quota_exceeded: 'Не хватает места: файлы заняли весь объём, выделенный вам на сервере',
  storage_unavailable: 'Хранилище файлов на сервере сейчас недоступно — попробуйте позже',
  refused: 'Сервер не принял новую версию файла',
};

export function replaceLabel(replaced: Result<{ readonly unchanged: boolean }>): string | null {
  // Null covers the person's own cancelling and also a reason that the table doesn't list.
  if (!replaced.ok) return REPLACE_REFUSED[replaced.reason] ?? null;
  // An identical version counts as success, but the person is told that nothing was replaced.
  return replaced.value.unchanged
    ? 'Это та же версия — заменять нечего'
    : 'Новая версия загружена — дашборды на файле обновятся сами';
}

/**
 * Serves both as the entry for an unreachable server and as the fallback for a reason without an
 * entry.
 */
const NOT_REACHED = 'Нет связи с сервером — файл не открыть';
const OPEN_REFUSED: Readonly<Record<string, string>> = {
  unreachable: NOT_REACHED,
  not_found: 'Этого файла уже нет на сервере',
  no_app: 'На компьютере нет программы для этого файла',
  runnable: 'Программы и скрипты Orvanta не запускает — откройте папку с файлом и решите сами',
  not_written: 'Не удалось сохранить копию файла на компьютер — возможно, она открыта в другой программе',
  disk_full: 'На диске закончилось место — копию файла не сохранить',
};

/** Why a file could neither be opened nor shown in its folder. */
export const openRefusal = (reason: string) => OPEN_REFUSED[reason] ?? NOT_REACHED;

/** The copy that was opened holds work of the person's. */
export function changedCopyNote(changed: 'beside' | 'alone'): string {
  // 'beside' means that the server's version lies next to the changed copy, and only then is that
  // sentence added.
  const note = 'Это ваша изменённая копия, на сервере её ещё нет: отправить её — «Заменить версией».';
  return changed === 'beside' ? `${note} Версия с сервера лежит рядом с ней.` : note;
}

/**
 * One sentence for each change, whose keys are also the values that the function below accepts.
 */
const CHANGE_REFUSED = {
  save: 'Не удалось сохранить файл — нет связи с сервером',
  remove: 'Не удалось удалить файл — нет связи с сервером',
  restore: 'Не удалось восстановить файл — нет связи с сервером',
  unlink: 'Не удалось убрать файл из чата — нет связи с сервером',
};

export function changeRefusal(change: keyof typeof CHANGE_REFUSED, reason: string): string {
  // A missing file explains why saving, deleting or restoring failed. For unlinking, the same
  // reason keeps the general sentence, as that change concerns the file's place in a chat.
  return reason === 'not_found' && change !== 'unlink' ? 'Этого файла уже нет на сервере' : CHANGE_REFUSED[change];
}

/**
 * Built once and reused; the Russian locale gives the decimal comma, and whole numbers get no
 * fraction.
 */
const numbers = new Intl.NumberFormat('ru', { maximumFractionDigits: 1 });

/** «1,5 КБ» */
export function sizeLabel(bytes: number): string {
  // Bytes are shown whole, without the formatter.
  if (bytes < 1024) return `${bytes} Б`;
  const kilobytes = bytes / 1024;
  // The unit is chosen before rounding: 1536 bytes are 1.5 and give «1,5 КБ», 1048576 bytes give
  // «1 МБ». Larger files stay in megabytes.
  return kilobytes < 1024 ? `${numbers.format(kilobytes)} КБ` : `${numbers.format(kilobytes / 1024)} МБ`;
}

/**
 * No time zone is set, so the day is that of the person's computer. The year isn't shown.
 */
const dates = new Intl.DateTimeFormat('ru', { day: '2-digit', month: '2-digit' });

/** «05.11» */
const dayMonth = (at: number) => dates.format(at);

/** When the file goes by itself; null for one that stays. */
export function expiryLabel({
  expiresAtMs,
  trashedAtMs,
}: Pick<LibraryFile, 'expiresAtMs' | 'trashedAtMs'>): string | null {
  // Tested against null and not for truth, so a time of 0 would still count as a date.
  if (expiresAtMs === null) return null;
  // For a file already in the trash the date marks its final removal, hence the stronger wording.
  return `${trashedAtMs === null ? 'удалится' : 'удалится навсегда'} ${dayMonth(expiresAtMs)}`;
}

/** Where a file is used, a place a line. */
export function usageLines({ threads, dashboards, datasets }: FileUsage): readonly string[] {
  // The order is fixed: chats, dashboards, data sets. A chat may lack a title and then gets a
  // substitute; a set that survives says so, because it was also built from other files.
  return [
    ...threads.map(({ title }) => `Чат «${title ?? 'Без названия'}»`),
    ...dashboards.map(({ title }) => `Дашборд «${title}»`),
    ...datasets.map(
      ({ name, survives }) => `Набор «${name}»${survives ? ' (останется: собран и из других файлов)' : ''}`,
    ),
  ];
}

/** What is asked before a file goes to the trash. Null: where it is used can't be told. */
export function deleteQuestion({ name }: Pick<LibraryFile, 'name'>, usage: FileUsage | null): string {
  // The name passes through shownName, as a file's name may hold characters that can't be seen.
  const restorable = `«${shownName(name)}» уйдёт в корзину, его можно будет восстановить.`;
  // Null and an empty usage must not be mixed up: the first says that the uses couldn't be found
  // out, the second that there are none.
  if (usage === null) {
    return `${restorable} Узнать, где он используется, не удалось. Дашборды и посчитанное из него останутся.`;
  }
  const lines = usageLines(usage);
  const places = lines.length === 0 ? 'Файл нигде не используется.' : `Где используется: ${lines.join(', ')}.`;
  // Names the stronger choice too, since it deletes the data sets at once while the plain one
  // leaves them.
  return `${restorable} ${places} Дашборды останутся. «Файл и всё посчитанное» сразу удалит и наборы из него: дашборды сохранят итоги, но без записей.`;
}
