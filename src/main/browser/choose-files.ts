import type { Dialogs } from '../../platform/dialogs/dialogs.ts';
import type { WebFileRequest } from '../../platform/web/web-pages.ts';
import type { Window } from '../../platform/window.ts';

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

/** Asks the person for the files that a page wants. */
export async function chooseFiles(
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
  });
}
