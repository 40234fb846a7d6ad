import type { Preventable } from '../../platform/listeners.ts';
import type { Window } from '../../platform/window.ts';

export interface AppLifetimeHooks {
  /** Told each time the window goes out of sight and the program goes on. */
  onHidden(): void;
  /** Whether the person finds the program again without its window. */
  keepsRunning(): boolean;
  quit(): void;
}

/** Closing the window hides it: the program ends by an explicit quit alone. */
export interface AppLifetime {
  readonly isQuitting: boolean;
  markQuitting(): void;
  onWindowClose(close: Preventable, window: Window): void;
  hide(window: Window): void;
}

export function createAppLifetime({ onHidden, keepsRunning, quit }: AppLifetimeHooks): AppLifetime {
  let quitting = false;
  const hide = (window: Window) => {
    window.hide();
    onHidden();
  };
  return {
    get isQuitting() {
      return quitting;
    },
    markQuitting() {
      quitting = true;
    },
    onWindowClose(close, window) {
      if (quitting) return;
      close.prevent();
      if (!keepsRunning()) return quit();
      if (!window.state.fullScreen) return hide(window);
      const stopWaiting = window.onLeftFullScreen(() => {
        stopWaiting();
        hide(window);
      });
      window.setFullScreen(false);
    },
    hide,
  };
}

export function bringForward(window: Window): void {
  if (window.state.minimised) window.restore();
  window.show();
  window.focus();
}
