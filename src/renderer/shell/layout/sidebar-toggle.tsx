/*
 * Renders the corner button for the sidebar, labelled with what a click will do. `aria-controls`
 * names the sidebar only while it is open; the state itself belongs to the caller.
 */
import PanelLeft from 'lucide-react/icons/panel-left';
import { chordLabel } from '../../shortcuts/chord-label.ts';
import { CHORDS } from '../../shortcuts/chords.ts';
import { CornerButton } from '../corner-button.tsx';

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
