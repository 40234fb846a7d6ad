import { type ReactNode, useRef, useState } from 'react';
import { Chevron } from './chevron.tsx';
import { useKeptFocus } from './use-kept-focus.ts';

interface CardProps {
  readonly title: string;
  readonly count: number;
  readonly children: ReactNode;
}

/** One card of the context column, which folds to its title. */
export function Card({ title, count, children }: CardProps) {
  const [open, setOpen] = useState(true);
  const head = (
    <>
      {title}
      {count > 0 && <span className="font-normal text-muted-foreground tabular-nums">{count}</span>}
    </>
  );
  return (
    <FoldingCard
      {...{ head, open, onOpenChange: setOpen }}
      label={`${title} чата`}
      headLabel={`«${title}» в контексте`}
    >
      {children}
    </FoldingCard>
  );
}

interface FoldingCardProps {
  readonly label: string;
  readonly head: ReactNode;
  readonly headLabel: string;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly children: ReactNode;
}

/** The frame of every card there. */
export function FoldingCard({ label, head, headLabel, open, onOpenChange, children }: FoldingCardProps) {
  const card = useRef<HTMLElement>(null);
  useKeptFocus(card, 'button');
  return (
    <section ref={card} aria-label={label} className="rounded-card border border-border bg-card text-small">
      <button
        type="button"
        aria-expanded={open}
        aria-label={headLabel}
        onClick={() => onOpenChange(!open)}
        className="flex w-full items-center gap-2 rounded-[inherit] px-3 py-2 text-left font-medium -outline-offset-2"
      >
        <Chevron open={open} />
        {head}
      </button>
      {open && <div className="px-3 pb-3">{children}</div>}
    </section>
  );
}
