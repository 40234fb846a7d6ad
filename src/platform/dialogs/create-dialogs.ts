import { homedir } from 'node:os';
import { basename, dirname, isAbsolute } from 'node:path';
import type { FileBrowserTexts, OpenFileBrowser } from '../drawing/file-browser.ts';
import type { FileDialogRequest, ShowFileDialog } from '../system/file-dialogs.ts';
import type { Window } from '../window.ts';
import { browseFiles } from './browse-files.ts';
import { type DialogPlaceDeps, findDialogPlace } from './dialog-place.ts';
import type { Dialogs } from './dialogs.ts';
import { drawDialog } from './drawn-dialog.ts';
import { showMessage } from './show-message.ts';

interface DialogsDeps extends DialogPlaceDeps {
  /** The system's own; null where nobody could see it. */
  readonly showFileDialog: ShowFileDialog | null;
  readonly texts: FileBrowserTexts;
}

const FILE_BROWSER_SIZE = { width: 760, height: 520 };

export function createDialogs(deps: DialogsDeps): Dialogs {
  const { look, texts, showFileDialog } = deps;
  let lastFolder = homedir();

  const showOwnDialog = async (request: FileDialogRequest, owner: Window | undefined) => {
    const { title, pick, filters, name, folder } = request;
    const place = await findDialogPlace(deps, owner, { title, ...FILE_BROWSER_SIZE });
    try {
      const shown = { title, pick, filters, proposedName: name, texts };
      const browser = await drawDialog<OpenFileBrowser>(place.page, 'openFileBrowser', shown, look, place.alone);
      // The page goes away when the person closes its window.
      const chosen = await browseFiles(browser, shown, folder).catch(() => null);
      await browser.call('close').catch(() => {});
      return chosen;
    } finally {
      place.leave();
    }
  };
  const showSystemDialog = async (show: ShowFileDialog, request: FileDialogRequest, owner: Window | undefined) => {
    const cover = owner && drawDialog<{ close(): void }>(owner.page, 'openCover', look);
    // A page that is gone needs none.
    cover?.catch(() => {});
    try {
      return await show(request);
    } finally {
      cover?.then((drawn) => drawn.call('close')).catch(() => {});
    }
  };
  const choose = async (request: FileDialogRequest, owner: Window | undefined) => {
    const showOwn = () => showOwnDialog(request, owner);
    const chosen = showFileDialog
      ? await showSystemDialog(showFileDialog, request, owner).catch(showOwn)
      : await showOwn();
    const [first] = chosen ?? [];
    if (first) lastFolder = dirname(first);
    return chosen;
  };

  return {
    message: (box) => showMessage(deps, box),
    open: ({ title, pick, filters = [], startIn = lastFolder, window }) =>
      choose({ title, pick, filters, folder: startIn, name: '' }, window),
    async save({ title, proposed, filters = [], window }) {
      const folder = isAbsolute(proposed) ? dirname(proposed) : lastFolder;
      const chosen = await choose({ title, pick: 'save', filters, folder, name: basename(proposed) }, window);
      return chosen?.[0] ?? null;
    },
  };
}
