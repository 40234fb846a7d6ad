import Menu from 'lucide-react/icons/menu';
import type { MouseEvent } from 'react';
import { bridge } from '../../bridge.ts';

/** Opens the application menu: no system shows one of ours in a bar of its own. */
export function AppMenuButton() {
  const openMenu = ({ currentTarget }: MouseEvent<HTMLButtonElement>) => {
    const { left, bottom } = currentTarget.getBoundingClientRect();
    bridge().menu.popup({ left, bottom });
  };
  return (
    <button
      type="button"
      // The main process looks for it when Alt is tapped.
      data-app-menu-button
      aria-label="Меню"
      aria-haspopup="menu"
      title="Меню (Alt)"
      onClick={openMenu}
      className="flex size-8 items-center justify-center rounded-control text-muted-foreground transition-colors hover:bg-muted hover:text-foreground"
    >
      <Menu size={18} />
    </button>
  );
}
