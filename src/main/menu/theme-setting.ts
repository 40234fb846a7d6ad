/*
 * Keeps the chosen theme in the settings store and shows it on the desktop, with no copy of its
 * own in between. Each question reads the store again.
 */
import type { Theme } from '../../platform/services/system-theme.ts';
import { readThemeChoice, type ThemeChoice } from '../../shared/theme.ts';
import type { SettingsStore } from '../settings/settings-store.ts';

export interface ThemeSetting {
  current(): ThemeChoice;
  /** Gives the desktop the stored choice. */
  apply(): ThemeChoice;
  set(choice: ThemeChoice): ThemeChoice;
}

export interface ThemeSettingDeps {
  readonly store: SettingsStore;
  readonly target: Pick<Theme, 'setSource'>;
  onChanged(choice: ThemeChoice): void;
}

export function createThemeSetting({ store, target, onChanged }: ThemeSettingDeps): ThemeSetting {
  const current = () => readThemeChoice(store.read().theme);
  const show = (choice: ThemeChoice) => {
    target.setSource(choice);
    return choice;
  };
  return {
    current,
    apply: () => show(current()),
    set(choice) {
      // Read before the update, or the comparison below would find no change. The write precedes
      // show, so if it throws, the old theme stays on screen.
      const before = current();
      store.update({ theme: choice });
      show(choice);
      if (choice !== before) onChanged(choice);
      return choice;
    },
  };
}
