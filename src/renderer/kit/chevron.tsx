import ChevronRight from 'lucide-react/icons/chevron-right';
import { mergeClasses } from './merge-classes.ts';

interface ChevronProps {
  readonly open: boolean;
  /** Points down while closed, and up while open. */
  readonly upright?: boolean;
  readonly className?: string;
}

/** Beside what opens and folds. */
export function Chevron({ open, upright = false, className }: ChevronProps) {
  const turn = upright ? (open ? '-rotate-90' : 'rotate-90') : open && 'rotate-90';
  return (
    <ChevronRight
      aria-hidden="true"
      size={15}
      className={mergeClasses('shrink-0 text-muted-foreground transition-transform', turn, className)}
    />
  );
}
