import type { WebDownload, WebFileRequest } from '../../platform/web/web-pages.ts';
import { chooseFiles } from './choose-files.ts';
import { type AskOnPage, askInWindow } from './page-dialogs.ts';
import { createSaveDownload, type SaveDownloadDeps } from './save-download.ts';

/** How the person is asked for what pages want of them. */
export interface AskPerson {
  readonly onPage: AskOnPage;
  /** Paths; null when they cancel. */
  forFiles(request: WebFileRequest): Promise<readonly string[] | null>;
  /** Never fails: the person reads what went wrong. */
  whereToSave(download: WebDownload): Promise<void>;
}

export function createAskPerson(deps: SaveDownloadDeps): AskPerson {
  const { desktop, window } = deps;
  return {
    onPage: askInWindow(desktop.dialogs, window),
    forFiles: (request) => chooseFiles(desktop.dialogs, window(), request),
    whereToSave: createSaveDownload(deps),
  };
}
