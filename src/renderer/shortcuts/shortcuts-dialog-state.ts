import { createObservable, useSelected } from '../state/observable.ts';

/** Marks the dialog in the page, for the keys that act over it. */
export const SHORTCUTS_DIALOG_MARK = 'data-shortcuts-dialog';

const dialog = createObservable({ open: false });

export const openShortcutsDialog = () => dialog.set({ open: true });
export const closeShortcutsDialog = () => dialog.set({ open: false });
export const toggleShortcutsDialog = () => dialog.set({ open: !dialog.state.open });

export function useShortcutsDialog(): boolean {
  return useSelected(dialog, ({ open }) => open);
}
