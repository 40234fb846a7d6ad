import type { Preventable } from '../../platform/listeners.ts';
import type { Window } from '../../platform/window.ts';
import type { ProgramEnd } from '../lifetime/program-end.ts';
import type { AppTray } from './app-tray.ts';

export interface HideOnCloseDeps {
  readonly end: Pick<ProgramEnd, 'isQuitting'>;
  readonly tray: Pick<AppTray, 'isShown'>;
  /** Told each time the window goes out of sight and the program goes on. */
  onHidden(): void;
  quit(): void;
  readonly platform?: NodeJS.Platform;
}

/**
 * Closing the window hides it: the program ends by an explicit quit alone. On Windows nobody would find a hidden program
 * again without its icon in the tray, so there it quits; so it does anywhere when there is no window left to hide.
 */
export function hideOnClose({ end, tray, onHidden, quit, platform = process.platform }: HideOnCloseDeps) {
  const hide = (window: Window) => {
    window.hide();
    onHidden();
  };
  return (close: Preventable, window: Window): void => {
    if (end.isQuitting) return;
    close.prevent();
    if (!tray.isShown && (platform === 'win32' || window.state.destroyed)) quit();
    else if (window.state.fullScreen) {
      const stopWaiting = window.onLeftFullScreen(() => {
        stopWaiting();
        hide(window);
      });
      window.setFullScreen(false);
    } else hide(window);
  };
}
