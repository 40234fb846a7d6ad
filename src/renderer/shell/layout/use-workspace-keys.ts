/*
 * Ties the settings, new-chat and temporary-chat actions to their keyboard chords, and the first
 * two to commands of the application menu as well. The caller passes whichever callbacks it has,
 * and a missing one registers its bindings with `enabled` false.
 */
import { CHORDS } from '../../shortcuts/chords.ts';
import { SHORTCUTS_DIALOG_MARK } from '../../shortcuts/shortcuts-dialog.tsx';
import { closeShortcutsDialog } from '../../shortcuts/shortcuts-dialog-state.ts';
import { useMenuCommand } from '../../shortcuts/use-menu-command.ts';
import { useShortcut } from '../../shortcuts/use-shortcut.ts';

/** What the keys and the application menu do wherever one is; what isn't given leaves its keys alone. */
export interface WorkspaceActions {
  readonly onOpenSettings?: () => void;
  readonly onNewChat?: () => void;
  readonly onNewTemporaryChat?: () => void;
}

const SETTINGS_OPEN_OVER = ['data-search-palette', SHORTCUTS_DIALOG_MARK, 'data-settings-dialog'];

export function useWorkspaceKeys({ onOpenSettings, onNewChat, onNewTemporaryChat }: WorkspaceActions): void {
  const openSettings = () => {
    // Closed before the callback runs: the settings chord is also meant to work over this dialog,
    // which would otherwise stay open beside the settings.
    closeShortcutsDialog();
    onOpenSettings?.();
  };
  const settings = { enabled: onOpenSettings !== undefined, over: SETTINGS_OPEN_OVER };
  useShortcut([CHORDS.settings], openSettings, settings);
  useMenuCommand('settings', openSettings, settings);

  const newChat = () => onNewChat?.();
  useShortcut([CHORDS.newChat], newChat, { enabled: onNewChat !== undefined });
  useMenuCommand('new-chat', newChat, { enabled: onNewChat !== undefined });

  useShortcut([CHORDS.newTemporaryChat], () => onNewTemporaryChat?.(), { enabled: onNewTemporaryChat !== undefined });
}
