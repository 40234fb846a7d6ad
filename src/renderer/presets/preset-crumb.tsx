/*
 * Renders a button with a preset's icon and title, then a chevron; in a narrow container the title
 * is left to screen readers and the chevron is hidden, so the icon alone shows while the button
 * keeps its name.
 */
import ChevronRight from 'lucide-react/icons/chevron-right';
import type { PresetDocument } from '../../contract/presets.ts';
import { Button } from '../kit/button.tsx';
import { PresetIcon } from './icons/preset-icon.tsx';

interface PresetCrumbProps {
  readonly preset: PresetDocument;
  readonly onOpen: () => void;
}

/** Before a chat's title: leads back to the preset that the chat was started from. */
export function PresetCrumb({ preset: { icon, title }, onOpen }: PresetCrumbProps) {
  return (
    <>
      <Button
        size="small"
        title={title}
        onClick={onOpen}
        className="-mr-1.5 -ml-2.5 max-w-48 min-w-0 text-muted-foreground"
      >
        <PresetIcon name={icon} />
        <span className="truncate @max-sm:sr-only">{title}</span>
      </Button>
      <ChevronRight aria-hidden="true" size={14} className="shrink-0 text-muted-foreground @max-sm:hidden" />
    </>
  );
}
