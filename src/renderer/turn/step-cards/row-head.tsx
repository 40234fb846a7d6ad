import type { ReactNode } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';

interface RowHeadProps {
  readonly lead: ReactNode;
  readonly label: string;
  /** Null when nothing opens under the row. */
  readonly open: boolean | null;
  /** Null makes it plain text. */
  readonly onPress: (() => void) | null;
  readonly className?: string;
  /** What stands behind the label. */
  readonly children?: ReactNode;
}

/** One line of the feed. All of it can be pressed, though only its label is the button. */
export function RowHead({ lead, label, open, onPress, className, children }: RowHeadProps) {
  return (
    <div
      className={mergeClasses(
        'relative flex items-center gap-2 rounded-[inherit] text-small transition-colors',
        onPress && 'hover:bg-muted/60',
        className,
      )}
    >
      {lead}
      {onPress ? (
        <button
          type="button"
          title={label}
          onClick={onPress}
          className="min-w-0 truncate rounded-[inherit] text-left outline-none after:absolute after:inset-0 after:rounded-[inherit] focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-primary"
          {...(open !== null && { 'aria-expanded': open })}
        >
          {label}
        </button>
      ) : (
        <span title={label} className="min-w-0 truncate">
          {label}
        </span>
      )}
      {children}
    </div>
  );
}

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
