import Menu from 'lucide-react/icons/menu';
import type { MouseEvent } from 'react';
import { bridge } from '../../bridge.ts';
import { Button } from '../../kit/button.tsx';

/** Opens the application menu: no system shows one of ours in a bar of its own. */
export function AppMenuButton() {
  const openMenu = ({ currentTarget }: MouseEvent<HTMLButtonElement>) => {
    const { left, bottom } = currentTarget.getBoundingClientRect();
    bridge().menu.popup({ left, bottom });
  };
  return (
    <Button
      size="icon"
      // The main process looks for it when Alt is tapped.
      data-app-menu-button
      aria-label="Меню"
      aria-haspopup="menu"
      title="Меню (Alt)"
      onClick={openMenu}
      className="text-muted-foreground hover:text-foreground"
    >
      <Menu size={18} />
    </Button>
  );
}
