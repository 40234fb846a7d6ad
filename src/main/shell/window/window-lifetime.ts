import type { Application } from '../../../platform/application/application.ts';
import type { Window } from '../../../platform/window.ts';

/** Closing the window hides it: the program ends by an explicit quit, or with the process that draws the window. */
export function keepWindowOnClose(application: Application, window: Window): void {
  let quitting = false;
  application.onQuit(() => {
    quitting = true;
  });
  window.onClose((close) => {
    if (quitting) return;
    close.prevent();
    if (!window.state.fullScreen) return window.hide();
    const stopWaiting = window.onLeftFullScreen(() => {
      stopWaiting();
      window.hide();
    });
    window.setFullScreen(false);
  });
  window.onClosed(() => application.quit());
}

export function revealWindow(window: Window): void {
  if (window.state.minimised) window.restore();
  window.show();
  window.focus();
}
