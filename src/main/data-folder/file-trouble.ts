/**
 * Turns the error codes of the file system into Russian sentences for the person. Codes that call
 * for the same step share one text, and a code outside the table gives no text by itself.
 */
export const DISK_FULL = 'На диске закончилось место. Освободите его и попробуйте ещё раз.';
const CLOSED =
  'Система не пускает Orvanta к файлу или папке. Проверьте права доступа и не открыт ли файл в другой программе.';
const BUSY = 'Файл занят другой программой. Закройте его там и попробуйте ещё раз.';
const AWAY = 'Файл или папка не нашлись: возможно, их переместили или удалили.';
const A_FOLDER = 'На месте файла Orvanta лежит папка. Уберите её оттуда и попробуйте ещё раз.';
const SILENT = 'Диск не отвечает как надо. Попробуйте ещё раз чуть позже.';

const TROUBLES: Readonly<Record<string, string>> = {
  ENOSPC: DISK_FULL,
  EDQUOT: DISK_FULL,
  EACCES: CLOSED,
  EPERM: CLOSED,
  EROFS: CLOSED,
  EBUSY: BUSY,
  ETXTBSY: BUSY,
  ENOENT: AWAY,
  ENOTDIR: AWAY,
  EISDIR: A_FOLDER,
  EIO: SILENT,
  EMFILE: SILENT,
  ENFILE: SILENT,
};

/** What the person reads of a fault with files; undefined for a fault of another kind. */
export function fileTrouble(error: unknown): string | undefined {
  if (!(error instanceof Error)) return undefined;
  const { code = '' } = error as NodeJS.ErrnoException;
  // An error without a known code is judged by its cause, however deep: one that wraps an `EACCES`
  // fault gives `CLOSED`. The search ends at a cause that isn't an `Error`.
  return TROUBLES[code] ?? fileTrouble(error.cause);
}
