import type { Look } from '../../drawing/window-look.ts';
import { openLayer } from '../layer.ts';
import styles from './dialog.css?inline';

export { openFileBrowser } from './file-browser-dialog.ts';
export { openMessageBox } from './message-box.ts';
export { typingPauses } from './typing-pause.ts';

/** Keeps the page from being used while one of the system's dialogs belongs to it. */
export function openCover(look: Look) {
  const { close } = openLayer({ look, styles, onKey: (press) => press.preventDefault() });
  return { close };
}
