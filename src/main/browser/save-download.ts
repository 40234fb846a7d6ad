import { createReadStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Desktop } from '../../platform/desktop.ts';
import type { WebDownload } from '../../platform/web/web-pages.ts';
import type { Window } from '../../platform/window.ts';
import { safeFileName } from '../../shared/safe-file-name.ts';
import { fileTrouble } from '../data-folder/file-trouble.ts';
import { faultKind, type Logger } from '../log/logger.ts';

const ENDING = /\.[\p{L}\d]{1,16}$/u;
const ANOTHER_PLACE = 'Выбрать другое место…';
const DISCARD = 'Не сохранять';

export interface SaveDownloadDeps {
  readonly desktop: Pick<Desktop, 'application' | 'dialogs'>;
  /** Writes a file so that it is whole under its name, or the old one stands there. */
  saveFile(path: string, contents: AsyncIterable<Uint8Array>): Promise<void>;
  window(): Window | null;
  readonly logger: Logger;
}

/** Asks where a file is to go while it is still loading, and brings it there when it has arrived. */
export function createSaveDownload({ desktop, saveFile, window, logger }: SaveDownloadDeps) {
  const { application, dialogs } = desktop;
  const inWindow = () => {
    const owner = window();
    return owner ? { window: owner } : {};
  };

  const tell = (name: string, error: unknown) => {
    logger.warn('A download did not arrive', faultKind(error));
    return dialogs.message({
      kind: 'error',
      title: 'Orvanta',
      message: `Файл «${name}» не загрузился`,
      detail: fileTrouble(error) ?? 'Прервалась связь с сайтом, или на диске не хватило места. Скачайте файл ещё раз.',
      buttons: ['Закрыть'],
      ...inWindow(),
    });
  };

  const wantsAnotherPlace = async (name: string, error: unknown) => {
    logger.warn('A download could not be saved', faultKind(error));
    const chosen = await dialogs.message({
      kind: 'error',
      title: 'Orvanta',
      message: `Файл «${name}» не сохранился`,
      detail: fileTrouble(error) ?? 'Попробуйте сохранить его в другое место.',
      buttons: [ANOTHER_PLACE, DISCARD],
      ...inWindow(),
    });
    return chosen === 0;
  };

  const save = async (download: WebDownload, name: string) => {
    const arrived = download.file.then(
      (file) => ({ file }),
      (error: unknown) => ({ error }),
    );
    let folder = application.paths.downloads;
    for (;;) {
      const path = await dialogs.save({ title: 'Сохранить файл', proposed: join(folder, name), ...inWindow() });
      if (path === null) return download.cancel();
      const outcome = await arrived;
      if ('error' in outcome) return void (await tell(name, outcome.error));
      // Whoever reads it hears of its faults; nobody may ever read it.
      const contents = createReadStream(outcome.file).on('error', () => {});
      try {
        await saveFile(path, contents);
        return await rm(outcome.file, { force: true }).catch(() => {}); // It goes with the folder.
      } catch (error) {
        if (!(await wantsAnotherPlace(name, error))) return download.cancel();
        folder = dirname(path);
      } finally {
        contents.destroy();
      }
    }
  };

  return async (download: WebDownload): Promise<void> => {
    const ending = ENDING.exec(download.name)?.[0] ?? '';
    const name = safeFileName(download.name.slice(0, download.name.length - ending.length), ending, 'Файл');
    try {
      await save(download, name);
    } catch (error) {
      logger.error('A download was given up', faultKind(error));
      download.cancel();
    }
  };
}
