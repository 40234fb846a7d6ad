/*
 * Draws a card with a title and a count, whose content folds away at a click on the title.
 */
import { type ReactNode, useState } from 'react';
import { Chevron } from '../../turn/step-cards/row-head.tsx';

interface CardProps {
  readonly title: string;
  /**
   * Not drawn when it is zero. The comparison matters there, as a bare 0 would be printed by
   * React.
   */
  readonly count: number;
  readonly children: ReactNode;
}

/** One card of the context column, which folds to its title. */
export function Card({ title, count, children }: CardProps) {
  // Starts unfolded. Folding unmounts the children, so any state they hold is lost.
  const [open, setOpen] = useState(true);
  return (
    <section aria-label={`${title} чата`} className="rounded-card border border-border bg-card text-small">
      <button
        type="button"
        aria-expanded={open}
        aria-label={`«${title}» в контексте`}
        onClick={() => setOpen(!open)}
        className="flex w-full items-center gap-2 px-3 py-2 text-left font-medium"
      >
        <Chevron open={open} />
        {title}
        {count > 0 && <span className="font-normal text-muted-foreground tabular-nums">{count}</span>}
      </button>
      {open && <div className="px-3 pb-3">{children}</div>}
    </section>
  );
}
