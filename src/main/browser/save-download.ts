import { type FileHandle, open, rm } from 'node:fs/promises';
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
const PIECE_BYTES = 1024 * 1024;

export interface DownloadSaverDeps {
  readonly desktop: Pick<Desktop, 'application' | 'dialogs'>;
  /** Writes a file so that it is whole under its name, or the old one stands there. */
  saveFile(path: string, contents: AsyncIterable<Uint8Array>): Promise<void>;
  window(): Window | null;
  readonly logger: Logger;
}

export interface DownloadSaver {
  /** Never fails: the person reads what went wrong. */
  save(download: WebDownload): Promise<void>;
  /** For the end of the program: settles when all files are where they go, or the person won't wait for them. */
  finish(): Promise<void>;
}

interface Saving {
  readonly name: string;
  /** The person has said where it goes. */
  readonly placed: Promise<void>;
  readonly over: Promise<void>;
}

/** Asks where a file is to go while it is still loading, and brings it there when it has arrived. */
export function createDownloadSaver({ desktop, saveFile, window, logger }: DownloadSaverDeps): DownloadSaver {
  const { application, dialogs } = desktop;
  const savings = new Set<Saving>();
  /** The system gives no time for files. */
  const sessionEnd = new Promise<void>((resolve) => void application.onSessionEnd(resolve));
  /** The program ends without what is still on its way, and the person knows it. */
  let isGivenUp = false;
  const inWindow = () => {
    const owner = window();
    return owner ? { window: owner } : {};
  };
  /** Sites begin to send files, and break off, whenever they like. */
  const unexpected = () => ({ ...inWindow(), unexpected: true });

  const tell = (name: string, error: unknown) => {
    logger.warn('A download did not arrive', faultKind(error));
    return dialogs.message({
      kind: 'error',
      title: 'Orvanta',
      message: `Файл «${name}» не загрузился`,
      detail: fileTrouble(error) ?? 'Прервалась связь с сайтом, или на диске не хватило места. Скачайте файл ещё раз.',
      buttons: ['Закрыть'],
      ...unexpected(),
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
      ...unexpected(),
    });
    return chosen === 0;
  };

  const bring = async (download: WebDownload, name: string, onPlaced: () => void) => {
    const arrived = download.file
      // Held open, it outlives the browser that has loaded it.
      .then(async (path) => ({ path, file: await open(path) }))
      .catch((error: unknown) => ({ error }));
    let folder = application.paths.downloads;
    try {
      for (;;) {
        const path = await dialogs.save({ title: 'Сохранить файл', proposed: join(folder, name), ...unexpected() });
        if (path === null) return download.cancel();
        onPlaced();
        const loaded = await arrived;
        if ('error' in loaded) {
          if (!isGivenUp) await tell(name, loaded.error);
          return;
        }
        try {
          await saveFile(path, piecesOf(loaded.file));
          return await rm(loaded.path, { force: true }).catch(() => {}); // It goes with the folder.
        } catch (error) {
          if (!(await wantsAnotherPlace(name, error))) return download.cancel();
          folder = dirname(path);
        }
      }
    } finally {
      void arrived.then(async (loaded) => {
        if ('file' in loaded) await loaded.file.close();
      });
    }
  };

  const waitFor = async ({ name, placed, over }: Saving) => {
    const isOver = new AbortController();
    void over.then(() => isOver.abort());
    // A question over the one where it goes would keep the person from answering that.
    await Promise.race([placed, over]);
    if (isOver.signal.aborted) return;
    const chosen = await dialogs.message({
      kind: 'info',
      title: 'Orvanta',
      message: `Файл «${name}» ещё загружается`,
      detail: 'Orvanta закроется, когда он сохранится. Если закрыть сейчас, файла не будет.',
      buttons: ['Дождаться', 'Закрыть сейчас'],
      cancelButton: 0,
      signal: isOver.signal,
      ...inWindow(),
    });
    if (chosen === 0) await over;
  };

  return {
    async save(download) {
      const ending = ENDING.exec(download.name)?.[0] ?? '';
      const name = safeFileName(download.name.slice(0, download.name.length - ending.length), ending, 'Файл');
      let onPlaced = () => {};
      const placed = new Promise<void>((resolve) => {
        onPlaced = resolve;
      });
      const over = bring(download, name, onPlaced).catch((error: unknown) => {
        logger.error('A download was given up', faultKind(error));
        download.cancel();
      });
      const saving = { name, placed, over };
      savings.add(saving);
      await over;
      savings.delete(saving);
    },
    async finish() {
      const owner = window();
      // Without one nobody could call the waiting off.
      if (!owner) return;
      const windowClosed = new Promise<void>((resolve) => void owner.onClosed(resolve));
      // Whoever waits may put the window away, as at any time.
      const stopHiding = owner.onClose((close) => {
        close.prevent();
        owner.hide();
      });
      let stopAsking = () => {};
      // They won't wait any longer; everything else still ends in its order.
      const askedAgain = new Promise<void>((resolve) => {
        stopAsking = application.onQuit((quit) => {
          quit.prevent();
          resolve();
        });
      });
      const waitForAll = async () => {
        for (const saving of savings) await waitFor(saving);
      };
      await Promise.race([waitForAll(), windowClosed, sessionEnd, askedAgain]);
      stopHiding();
      stopAsking();
      isGivenUp = true;
    },
  };
}

async function* piecesOf(file: FileHandle): AsyncGenerator<Uint8Array> {
  for (let position = 0; ; ) {
    const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(PIECE_BYTES), position });
    if (bytesRead === 0) return;
    position += bytesRead;
    yield buffer.subarray(0, bytesRead);
  }
}
