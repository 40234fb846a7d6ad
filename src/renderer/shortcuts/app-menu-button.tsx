import Menu from 'lucide-react/icons/menu';
import type { MouseEvent } from 'react';
import { bridge } from '../bridge.ts';
import { CornerButton } from '../shell/corner-button.tsx';

/** Opens the application menu: no system shows one of ours in a bar of its own. */
export function AppMenuButton() {
  const openMenu = ({ currentTarget }: MouseEvent<HTMLButtonElement>) => {
    const { left, bottom } = currentTarget.getBoundingClientRect();
    bridge().menu.popup({ left, bottom });
  };
  return (
    <CornerButton
      label="Меню"
      keys="Alt"
      // The main process looks for it when Alt is tapped.
      data-app-menu-button
      aria-haspopup="menu"
      onClick={openMenu}
    >
      <Menu size={18} />
    </CornerButton>
  );
}
