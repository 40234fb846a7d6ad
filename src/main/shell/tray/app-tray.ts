import type { Tray } from '../../../platform/services/tray.ts';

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
  readonly platform?: NodeJS.Platform;
  revealWindow(): void;
  quit(): void;
}

export function createAppTray({ tray, icon, platform = process.platform, revealWindow, quit }: AppTrayDeps): AppTray {
  let state: 'waiting' | 'shown' | 'stopped' = 'waiting';
  return {
    get isShown() {
      return state === 'shown';
    },
    start() {
      if (platform !== 'win32' || state !== 'waiting') return;
      const shown = tray.show({
        tooltip: 'Orvanta',
        icon,
        items: [
          { label: 'Открыть Orvanta', onClick: revealWindow },
          { label: 'Выйти', onClick: quit },
        ],
        onClick: revealWindow,
      });
      if (shown) state = 'shown';
    },
    notify: (title, body) => state === 'shown' && tray.notify(title, body),
    stop() {
      if (state === 'shown') tray.remove();
      state = 'stopped';
    },
  };
}
