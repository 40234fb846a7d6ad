import type { Tray } from '../../platform/services/tray.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';

export interface AppTray {
  /** Shows the icon: on Windows alone, and never again once it was stopped. */
  start(): void;
  readonly isShown: boolean;
  /** False when there is no icon that could say it. */
  notify(title: string, body: string): boolean;
  stop(): void;
}

export interface AppTrayDeps {
  readonly tray: Tray;
  /** Path of the icon's file. */
  readonly icon: string;
  readonly logger: Logger;
  readonly platform?: NodeJS.Platform;
  revealWindow(): void;
  quit(): void;
}

export function createAppTray(deps: AppTrayDeps): AppTray {
  const { tray, icon, logger, platform = process.platform, revealWindow, quit } = deps;
  const items = [
    { label: 'Открыть Orvanta', onClick: revealWindow },
    { label: 'Выйти', onClick: quit },
  ];
  let state: 'waiting' | 'shown' | 'stopped' = 'waiting';
  return {
    get isShown() {
      return state === 'shown';
    },
    start() {
      if (platform !== 'win32' || state !== 'waiting') return;
      try {
        if (tray.show({ tooltip: 'Orvanta', icon, items, onClick: revealWindow })) state = 'shown';
      } catch (error) {
        logger.warn(`Tray icon was not created: ${messageOf(error)}`);
      }
    },
    notify: (title, body) => state === 'shown' && tray.notify(title, body),
    stop() {
      if (state === 'shown') tray.remove();
      state = 'stopped';
    },
  };
}
