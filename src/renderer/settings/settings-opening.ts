import { createObservable, useSelected } from '../state/observable.ts';
import type { SettingsTabId } from './settings-tabs.ts';

/** Marks the dialog in the page, for the keys that act over it. */
export const SETTINGS_DIALOG_MARK = 'data-settings-dialog';

interface SettingsTarget {
  readonly tab?: SettingsTabId;
  /** Whose page the tab of connectors opens. */
  readonly connectorId?: string | null;
}

const opening = createObservable<{ readonly target: SettingsTarget | null }>({ target: null });

/** An open dialog stays where it is: somebody may be writing in it. */
export function openSettings(target: SettingsTarget = {}): void {
  if (opening.state.target === null) opening.set({ target });
}

export const closeSettings = () => opening.set({ target: null });

/** Null while the settings are closed. */
export const useSettingsTarget = () => useSelected(opening, ({ target }) => target);
