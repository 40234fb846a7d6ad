/*
 * Draws cards that fold to their heads. `Card` keeps its own open state and hands it to
 * `FoldingCard`, which holds none and only asks its owner for a change.
 */
import { type ReactNode, useRef, useState } from 'react';
import { Chevron } from './chevron.tsx';
import { useKeptFocus } from './use-kept-focus.ts';

interface CardProps {
  readonly title: string;
  /**
   * Zero draws no number.
   */
  readonly count: number;
  readonly children: ReactNode;
}

/** One card of the context column, which folds to its title. */
export function Card({ title, count, children }: CardProps) {
  // Starts unfolded, and is unfolded again whenever the card is mounted anew.
  const [open, setOpen] = useState(true);
  return (
    <FoldingCard
      {...{ title, open, onOpenChange: setOpen }}
      facts={count > 0 && <span className="font-normal text-muted-foreground tabular-nums">{count}</span>}
      label={`${title} чата`}
      headLabel={`«${title}» в контексте`}
    >
      {children}
    </FoldingCard>
  );
}

interface FoldingCardProps {
  readonly label: string;
  readonly title: string;
  /** Beside the title. */
  readonly facts: ReactNode;
  /**
   * Read out in place of the title on the button, whose press area spreads over the whole head,
   * the facts included.
   */
  readonly headLabel: string;
  readonly open: boolean;
  /**
   * Gets the opposite of `open`; nothing folds until the owner passes that back.
   */
  readonly onOpenChange: (open: boolean) => void;
  /**
   * Taken out of the page while folded, so any state held inside is lost.
   */
  readonly children: ReactNode;
}

/** The frame of every card there. */
export function FoldingCard({ label, title, facts, headLabel, open, onOpenChange, children }: FoldingCardProps) {
  const card = useRef<HTMLElement>(null);
  useKeptFocus(card, 'button');
  return (
    <section ref={card} aria-label={label} className="rounded-card border border-border bg-card text-small">
      <div className="relative flex items-center gap-2 px-3 py-2 font-medium">
        <button
          type="button"
          aria-expanded={open}
          aria-label={headLabel}
          onClick={() => onOpenChange(!open)}
          className="flex items-center gap-2 rounded-control after:absolute after:inset-0"
        >
          <Chevron open={open} />
          {title}
        </button>
        {facts}
      </div>
      {open && <div className="px-3 pb-3">{children}</div>}
    </section>
  );
}
