/*
 * Shows a message box in a page and answers with the index of the chosen button. It fills in the
 * defaults, estimates a height, finds a place, draws the box and waits; an abort of the caller's
 * signal cancels the box from outside. The place is left on success and on failure alike, and an
 * error while drawing goes on to the caller.
 */
import type { DrawnMessageBox, OpenMessageBox } from '../drawing/drawn-message-box.ts';
import { type DialogPlaceDeps, findDialogPlace } from './dialog-place.ts';
import type { MessageBox } from './dialogs.ts';
import { drawDialog } from './drawn-dialog.ts';

const WIDTH = 440;
const LETTERS_A_LINE = 48;
const LINE_HEIGHT = 20;
/** Buttons and margins. */
const FRAME_HEIGHT = 110;

/** Always drawn by the platform: no system's own box takes any buttons and a box to tick. */
export async function showMessage(deps: DialogPlaceDeps, box: MessageBox): Promise<number> {
  const cancelButton = box.cancelButton ?? box.buttons.length - 1;
  const drawn: DrawnMessageBox = {
    kind: box.kind,
    message: box.message,
    detail: box.detail ?? '',
    buttons: box.buttons,
    defaultButton: box.defaultButton ?? 0,
    cancelButton,
    checkbox: box.checkbox?.label ?? '',
  };
  const size = { title: box.title, width: WIDTH, height: heightOf(drawn) };
  const place = await findDialogPlace(deps, box.window, size);
  try {
    const opened = await drawDialog<OpenMessageBox>(place.page, 'openMessageBox', drawn, deps.look, place.alone);
    const cancel = () => void opened.call('cancel').catch(() => {});
    box.signal?.addEventListener('abort', cancel, { once: true });
    // An abort before this point fires no event for the new listener, so the state is checked as
    // well.
    if (box.signal?.aborted) cancel();
    // The page goes away when the person closes its window.
    const answer = await opened.call('answer').catch(() => null);
    box.signal?.removeEventListener('abort', cancel);
    box.checkbox?.onAnswer(answer?.checked ?? false);
    // Button 0 is a real answer; only a missing one becomes the cancel button.
    return answer?.button ?? cancelButton;
  } finally {
    place.leave();
  }
}

/**
 * A message of 100 letters alone takes 3 lines of 48, so the height is 110 + 4 * 20 = 190. Each
 * line break starts a new count.
 */
function heightOf({ message, detail, checkbox }: DrawnMessageBox): number {
  const lines = `${message}\n${detail}\n${checkbox}`
    .trim()
    .split('\n')
    .reduce((total, line) => total + Math.ceil(line.length / LETTERS_A_LINE), 0);
  return Math.min(600, FRAME_HEIGHT + (lines + 1) * LINE_HEIGHT);
}
