import type { FrameNews } from '../../messages/frame-news.ts';
import { afterPage } from '../after-page.ts';
import { isEditable } from '../is-editable.ts';
import { type DrawnFields, watchDrawnFields } from './drawn-fields.ts';
import { watchCaret } from './watch-caret.ts';
import { watchNumberField } from './watch-number-field.ts';
import { watchPointer } from './watch-pointer.ts';

interface WebFrameHold extends DrawnFields {
  /** Elsewhere somebody writes in another place: two carets would lie. */
  showCaret(shown: boolean): void;
  /** Of the picture under the last right click. */
  pictureAddress(): string;
}

/**
 * Tells what Chromium would show around a frame if it had a window. Runs in a world of its own before the site's first
 * script, in every frame.
 */
export function watchWebFrame(tell: (news: FrameNews) => void): WebFrameHold {
  hideCommands();
  watchPointer(tell);
  watchNumberField(tell);
  return { showCaret: watchCaret(tell), pictureAddress: watchContextMenu(tell), ...watchDrawnFields(tell) };
}

/** A press without a key carries an editing command of the platform: only the command may work. */
function hideCommands(): void {
  const hide = (press: KeyboardEvent) => {
    if (press.isTrusted && !press.code && !press.key) press.stopImmediatePropagation();
  };
  addEventListener('keydown', hide, { capture: true });
}

function watchContextMenu(tell: (news: FrameNews) => void): () => string {
  let picture: HTMLImageElement | HTMLCanvasElement | null = null;
  afterPage(
    ['contextmenu'],
    ({ isTrusted }) => isTrusted,
    (click) => {
      click.preventDefault();
      const [target] = click.composedPath();
      picture = target instanceof HTMLImageElement || target instanceof HTMLCanvasElement ? target : null;
      const link = click.composedPath().find((place) => place instanceof HTMLAnchorElement && place.href);
      tell({
        kind: 'menu',
        x: click.clientX,
        y: click.clientY,
        editable: isEditable(target),
        selection: String(getSelection()) !== '',
        picture: picture !== null,
        link: link instanceof HTMLAnchorElement ? link.href : null,
      });
    },
  );
  return () => (picture instanceof HTMLCanvasElement ? picture.toDataURL() : (picture?.currentSrc ?? ''));
}
