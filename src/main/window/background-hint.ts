import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import type { AppTray } from './app-tray.ts';

export interface BackgroundHint {
  onWindowHidden(): void;
}

export interface BackgroundHintDeps {
  readonly settings: SettingsStore;
  readonly tray: Pick<AppTray, 'notify'>;
  readonly logger: Logger;
}

/** Tells the person once that the program goes on without its window. */
export function createBackgroundHint({ settings, tray, logger }: BackgroundHintDeps): BackgroundHint {
  let hidden = false;
  return {
    onWindowHidden() {
      if (hidden) return;
      hidden = true;
      if (settings.read().backgroundHintShown) return;
      if (!tray.notify('Orvanta', 'Orvanta продолжает работать в фоне. Выйти можно из значка в трее.')) return;
      try {
        settings.update({ backgroundHintShown: true });
      } catch (error) {
        logger.warn(`Background hint flag was not saved: ${messageOf(error)}`);
      }
    },
  };
}
