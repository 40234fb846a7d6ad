import { OldBrowser, type PageGone } from '../../platform/application/application.ts';
import type { Window } from '../../platform/window.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { createMainWindow, type MainWindowDeps } from './main-window.ts';

const SETTLED_MS = 60_000;

/** The program's one window, which may be gone for a moment. */
export interface ProgramWindow {
  current(): Window | null;
  /** Shows the window, wherever it is, and makes a new one where it is gone. */
  reveal(): void;
}

export interface ProgramWindowDeps extends Omit<MainWindowDeps, 'onClosed' | 'zoomLevel'> {
  readonly settings: Pick<SettingsStore, 'read'>;
  isQuitting(): boolean;
  /** No window lasts: ends the program, and says why. `cause` as in `PageGone`. */
  giveUp(cause: unknown): void;
  readonly now?: () => number;
}

/**
 * A window that a crash has taken comes back by itself: people would find a program without one only by starting it
 * anew. One that doesn't last ends the program, so that nothing goes on unseen.
 */
export function createProgramWindow(deps: ProgramWindowDeps): ProgramWindow {
  const { logger, settings, isQuitting, now = () => performance.now() } = deps;
  let window: Window | null = null;
  let wantedAgain = false;
  let recoveredAt = Number.NEGATIVE_INFINITY;

  const open = () => {
    wantedAgain = false;
    const opened = createMainWindow({
      ...deps,
      zoomLevel: settings.read().zoomLevel,
      onClosed({ lost }) {
        window = null;
        if (isQuitting()) return;
        if (lost) recover(lost);
        else if (wantedAgain) open();
        // Closed before its page could object: there is nothing to hide any more.
        else deps.onClose({ prevent() {} }, opened);
      },
    });
    window = opened;
  };
  const recover = ({ cause }: PageGone) => {
    if (now() - recoveredAt < SETTLED_MS || cause instanceof OldBrowser) {
      logger.error('No window lasts; quitting');
      return deps.giveUp(cause);
    }
    logger.warn('The window was lost; opening it anew');
    recoveredAt = now();
    open();
  };

  return {
    current: () => window,
    reveal() {
      if (!window) open();
      // It is being closed, and nothing brings it back.
      else if (window.page.destroyed) wantedAgain = true;
      else bringForward(window);
    },
  };
}

export function bringForward(window: Window): void {
  if (window.state.minimised) window.restore();
  window.show();
  window.focus();
}
