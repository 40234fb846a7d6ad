import { createObservable } from '../state/observable.ts';
import { useSelected } from '../state/use-selected.ts';

const dialog = createObservable({ open: false });

export const openShortcutsDialog = () => dialog.set({ open: true });
export const closeShortcutsDialog = () => dialog.set({ open: false });
export const toggleShortcutsDialog = () => dialog.set({ open: !dialog.state.open });

export function useShortcutsDialog(): boolean {
  return useSelected(dialog, ({ open }) => open);
}
