import type { ReactNode } from 'react';

interface TextActionProps {
  /** Where it opens and closes something. */
  readonly expanded?: boolean;
  readonly onClick: () => void;
  readonly children: ReactNode;
}

/** A quiet button that reads like a line of the feed. */
export function TextAction({ expanded, onClick, children }: TextActionProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="flex w-fit items-center gap-1 rounded-control text-small text-muted-foreground transition-colors hover:text-foreground"
      {...(expanded !== undefined && { 'aria-expanded': expanded })}
    >
      {children}
    </button>
  );
}
