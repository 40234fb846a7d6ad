/*
 * Builds the dialogs of the platform. Message boxes are drawn in a page; file dialogs go to the
 * system's own if there is one, and to the drawn browser if there is none or it fails. Both kinds
 * first wait for a pause in typing when they come unexpectedly. A drawn dialog finds a place,
 * draws itself there, waits for the answer and leaves the place again, whatever happened. Open and
 * save share the folder of the last choice as their starting point.
 */
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute } from 'node:path';
import type { DrawnMessageBox, OpenMessageBox } from '../drawing/drawn-message-box.ts';
import type { FileBrowserTexts, OpenFileBrowser } from '../drawing/file-browser.ts';
import type { FileDialogRequest, ShowFileDialog } from '../system/system.ts';
import type { Window } from '../window.ts';
import { browseFiles } from './browse-files.ts';
import type { DialogInWindow, Dialogs, MessageBox } from './dialogs.ts';
import { type DialogPlaceDeps, drawDialog, findDialogPlace, typingPauses } from './drawn-dialog.ts';

interface DialogsDeps extends DialogPlaceDeps {
  /** The system's own; null where nobody could see it. */
  readonly showFileDialog: ShowFileDialog | null;
  readonly texts: FileBrowserTexts;
}

const FILE_BROWSER_SIZE = { width: 760, height: 520 };

export function createDialogs(deps: DialogsDeps): Dialogs {
  const { look, texts, showFileDialog } = deps;
  let lastFolder = homedir();

  const showOwnDialog = async (request: FileDialogRequest, { window: owner, unexpected = false }: DialogInWindow) => {
    const { title, pick, filters, name, folder } = request;
    const place = await findDialogPlace(deps, owner, { title, ...FILE_BROWSER_SIZE });
    try {
      // The starting folder is left out: the page is told what to show, and browseFiles alone
      // deals with paths.
      const shown = { title, pick, filters, proposedName: name, unexpected, texts };
      const browser = await drawDialog<OpenFileBrowser>(place.page, 'openFileBrowser', shown, look, place.alone);
      // The page goes away when the person closes its window.
      const chosen = await browseFiles(browser, shown, folder).catch(() => null);
      // In the owner's page leave() does nothing, so this call is what ends the browser there.
      await browser.call('close').catch(() => {});
      return chosen;
    } catch (error) {
      if (!place.page.destroyed) throw error;
      // The person was quicker than the drawing.
      return null;
    } finally {
      place.leave();
    }
  };
  const showSystemDialog = async (show: ShowFileDialog, request: FileDialogRequest, owner: Window | undefined) => {
    // Not awaited, so a slow page doesn't hold up the system's dialog.
    const cover = owner && drawDialog<{ close(): void }>(owner.page, 'openCover', look);
    // A page that is gone needs none.
    cover?.catch(() => {});
    try {
      // Without the await, the finally block would close the cover while the dialog is still open.
      return await show(request);
    } finally {
      // Waits for the drawing, in case the dialog is over before the cover is there. This is a
      // promise chain of its own and needs its own catch.
      cover?.then((drawn) => drawn.call('close')).catch(() => {});
    }
  };
  const choose = async (request: FileDialogRequest, place: DialogInWindow) => {
    await typingPauses(place);
    const showOwn = () => showOwnDialog(request, place);
    // Only a failure leads to the drawn browser; null is a cancel and stands.
    const chosen = showFileDialog
      ? await showSystemDialog(showFileDialog, request, place.window).catch(showOwn)
      : await showOwn();
    const [first] = chosen ?? [];
    // For a picked folder this is its parent: after /work/notes the next dialog starts in /work.
    if (first) lastFolder = dirname(first);
    return chosen;
  };

  return {
    message: (box) => showMessage(deps, box),
    // The default is read at each call, so it follows earlier choices. What remains in `place` is
    // the window and `unexpected`.
    open: ({ title, pick, filters = [], startIn = lastFolder, ...place }) =>
      choose({ title, pick, filters, folder: startIn, name: '' }, place),
    async save({ title, proposed, filters = [], ...place }) {
      // A bare name such as a.md starts in the last folder, /work/a.md in /work.
      const folder = isAbsolute(proposed) ? dirname(proposed) : lastFolder;
      const chosen = await choose({ title, pick: 'save', filters, folder, name: basename(proposed) }, place);
      return chosen?.[0] ?? null;
    },
  };
}

const WIDTH = 440;
const LETTERS_A_LINE = 42;
const LINE_HEIGHT = 20;
/** Buttons and margins. */
const FRAME_HEIGHT = 110;

/** Always drawn by the platform: no system's own box takes any buttons and a box to tick. */
async function showMessage(deps: DialogPlaceDeps, box: MessageBox): Promise<number> {
  // `??` rather than `||`, since 0 is a valid index.
  const cancelButton = box.cancelButton ?? box.buttons.length - 1;
  const drawn: DrawnMessageBox = {
    kind: box.kind,
    message: box.message,
    detail: box.detail ?? '',
    buttons: box.buttons,
    defaultButton: box.defaultButton ?? 0,
    cancelButton,
    checkbox: box.checkbox?.label ?? '',
    unexpected: box.unexpected ?? false,
  };
  await typingPauses(box);
  // The page that asked has left meanwhile.
  if (box.unexpected && box.signal?.aborted) return cancelButton;
  const size = { title: box.title, width: WIDTH, height: heightOf(drawn) };
  const place = await findDialogPlace(deps, box.window, size);
  try {
    const opened = await drawDialog<OpenMessageBox>(place.page, 'openMessageBox', drawn, deps.look, place.alone);
    const cancel = () => void opened.call('cancel').catch(() => {});
    box.signal?.addEventListener('abort', cancel, { once: true });
    // A signal that was aborted before the listener was added fires no event any more.
    if (box.signal?.aborted) cancel();
    // The page goes away when the person closes its window.
    const answer = await opened.call('answer').catch(() => null);
    // The signal may outlive the box, and a later abort has nothing left to cancel.
    box.signal?.removeEventListener('abort', cancel);
    // Also told after a cancel; false if the page went away without an answer.
    box.checkbox?.onAnswer(answer?.checked ?? false);
    return answer?.button ?? cancelButton;
  } catch (error) {
    if (!place.page.destroyed) throw error;
    // The person was quicker than the drawing.
    return cancelButton;
  } finally {
    place.leave();
  }
}

/**
 * Estimates the height from the text, as nothing is laid out yet. A message of 50 letters alone
 * takes 2 lines of 42, so 110 + 3 * 20 = 170. An empty detail between two texts adds nothing, and
 * from 24 lines on the limit of 600 holds.
 */
function heightOf({ message, detail, checkbox }: DrawnMessageBox): number {
  const lines = `${message}\n${detail}\n${checkbox}`
    .trim()
    .split('\n')
    .reduce((total, line) => total + Math.ceil(line.length / LETTERS_A_LINE), 0);
  return Math.min(600, FRAME_HEIGHT + (lines + 1) * LINE_HEIGHT);
}
