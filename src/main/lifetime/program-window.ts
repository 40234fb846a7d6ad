import type { Window } from '../../platform/window.ts';
import type { App } from '../app.ts';
import { createMainWindow, type MainWindowDeps } from '../window/main-window.ts';
import { type AppLifetime, bringForward } from './app-lifetime.ts';

const SETTLED_MS = 60_000;

type WindowApp = Pick<
  App,
  'accounts' | 'browserTabs' | 'desktop' | 'logger' | 'openOutside' | 'push' | 'settings' | 'updates'
> & { window: Window | null };

type WindowPlace = Pick<MainWindowDeps, 'interfaceFolder' | 'location' | 'workArea'>;

export interface ProgramWindow {
  /** Shows the program's one window, wherever it is. */
  reveal(): void;
}

/**
 * A window that a crash has taken comes back by itself: people would find a program without one only by starting it
 * anew. One that doesn't last ends the program, so that nothing goes on unseen.
 */
export function createProgramWindow(
  app: WindowApp,
  { lifetime, ...place }: WindowPlace & { readonly lifetime: Pick<AppLifetime, 'isQuitting' | 'onWindowClose'> },
  now = () => performance.now(),
): ProgramWindow {
  const { desktop, logger } = app;
  let recoveredAt = Number.NEGATIVE_INFINITY;

  const open = () => {
    app.window = createMainWindow({
      ...place,
      desktop,
      logger,
      zoomLevel: app.settings.read().zoomLevel,
      openOutside: app.openOutside,
      onClose: lifetime.onWindowClose,
      onClosed() {
        app.window = null;
        if (!lifetime.isQuitting) recover();
      },
      checkForUpdates: () => app.updates?.checkOnFocus(),
      closeBrowserTab: () => app.push('browserShortcut', 'close-tab'),
      discardTemporaryChats: async () => app.accounts.current()?.chat.discardTemporary(),
      closeBrowserTabs: async () => app.browserTabs?.closeAll(),
    });
  };
  const recover = () => {
    if (now() - recoveredAt < SETTLED_MS) {
      logger.error('The window was lost again right after it came back; quitting');
      return desktop.application.quit();
    }
    logger.warn('The window was lost; opening it anew');
    recoveredAt = now();
    open();
  };

  return {
    reveal() {
      if (app.window) bringForward(app.window);
      else open();
    },
  };
}
