import Menu from 'lucide-react/icons/menu';
import PanelLeft from 'lucide-react/icons/panel-left';
import type { ComponentProps, MouseEvent } from 'react';
import { Button } from '../kit/button.tsx';
import { Hint } from '../kit/tooltip.tsx';
import { bridge } from '../page-bridge.ts';
import { CHORDS, chordLabel } from '../shortcuts/chords.ts';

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
      // What is chosen there acts on the field that has the focus, where the person then goes on typing.
      onMouseDown={(press) => press.preventDefault()}
      onClick={openMenu}
    >
      <Menu size={18} />
    </CornerButton>
  );
}

export function SidebarToggle({ open, onToggle }: { open: boolean; onToggle: () => void }) {
  return (
    <CornerButton
      label={open ? 'Скрыть боковую панель' : 'Показать боковую панель'}
      keys={chordLabel(CHORDS.sidebar).hint}
      aria-expanded={open}
      aria-controls={open ? 'sidebar' : undefined}
      onClick={onToggle}
    >
      <PanelLeft size={18} />
    </CornerButton>
  );
}

/** Stands at the window's top left; `keys` are shown beside its name. */
function CornerButton({ label, keys, ...props }: ComponentProps<'button'> & { label: string; keys: string }) {
  return (
    <Hint text={`${label} (${keys})`}>
      <Button
        size="icon"
        aria-label={label}
        className="text-muted-foreground hover:bg-border/50 hover:text-foreground"
        {...props}
      />
    </Hint>
  );
}
