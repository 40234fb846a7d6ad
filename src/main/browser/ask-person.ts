import type { Dialogs } from '../../platform/dialogs/dialogs.ts';
import type { WebDownload, WebFileRequest } from '../../platform/web/web-pages.ts';
import type { Window } from '../../platform/window.ts';
import { type AskOnPage, askInWindow } from './tab-dialogs.ts';

const ENDINGS: Readonly<Record<string, readonly string[]>> = {
  'image/*': ['png', 'jpg', 'jpeg', 'gif', 'webp', 'avif', 'heic', 'svg', 'bmp', 'tif', 'tiff', 'ico'],
  'audio/*': ['mp3', 'm4a', 'aac', 'ogg', 'opus', 'wav', 'flac', 'wma'],
  'video/*': ['mp4', 'm4v', 'mov', 'webm', 'mkv', 'avi', 'wmv'],
  'image/png': ['png'],
  'image/jpeg': ['jpg', 'jpeg'],
  'application/pdf': ['pdf'],
  'text/plain': ['txt'],
  'text/csv': ['csv'],
};

/** How the person is asked for what pages want of them. */
export interface AskPerson {
  readonly onPage: AskOnPage;
  /** Paths; null when they cancel. */
  forFiles(request: WebFileRequest): Promise<readonly string[] | null>;
  /** Never fails: the person reads what went wrong. */
  whereToSave(download: WebDownload): Promise<void>;
}

interface AskPersonDeps extends Pick<AskPerson, 'whereToSave'> {
  readonly dialogs: Dialogs;
  window(): Window | null;
}

export function createAskPerson({ dialogs, window, whereToSave }: AskPersonDeps): AskPerson {
  return {
    onPage: askInWindow(dialogs, window),
    forFiles: (request) => chooseFiles(dialogs, window(), request),
    whereToSave,
  };
}

/** Asks the person for the files that a page wants. */
async function chooseFiles(
  dialogs: Dialogs,
  window: Window | null,
  { pick, accept }: WebFileRequest,
): Promise<readonly string[] | null> {
  const wanted = accept.map((kind) => (kind.includes('/') ? ENDINGS[kind.toLowerCase()] : [kind]));
  // A kind whose endings nobody here knows could be any file.
  const extensions = wanted.every((endings) => endings !== undefined) ? wanted.flat() : [];
  const filters = [
    { name: 'Подходящие файлы', extensions },
    { name: 'Все файлы', extensions: ['*'] },
  ];
  return dialogs.open({
    title: pick === 'folder' ? 'Выберите папку' : 'Выберите файл',
    pick,
    ...(extensions.length > 0 && pick !== 'folder' && { filters }),
    ...(window && { window }),
    unexpected: true,
  });
}
