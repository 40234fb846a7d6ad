import type { Preventable } from '../../platform/listeners.ts';
import type { Window } from '../../platform/window.ts';

export interface HideOnCloseDeps {
  isQuitting(): boolean;
  /** Told each time the window goes out of sight and the program goes on. */
  onHidden(): void;
  /** Whether the person finds the program again without its window. */
  keepsRunning(): boolean;
  quit(): void;
}

/** Closing the window hides it: the program ends by an explicit quit alone. */
export function hideOnClose({ isQuitting, onHidden, keepsRunning, quit }: HideOnCloseDeps) {
  const hide = (window: Window) => {
    window.hide();
    onHidden();
  };
  return (close: Preventable, window: Window): void => {
    if (isQuitting()) return;
    close.prevent();
    if (!keepsRunning()) quit();
    else if (window.state.fullScreen) {
      const stopWaiting = window.onLeftFullScreen(() => {
        stopWaiting();
        hide(window);
      });
      window.setFullScreen(false);
    } else hide(window);
  };
}
