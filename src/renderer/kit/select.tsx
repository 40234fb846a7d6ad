import ChevronDown from 'lucide-react/icons/chevron-down';
import type { ComponentProps } from 'react';
import { mergeClasses } from './merge-classes.ts';

/** A long list of which one entry is chosen, as the system shows it. Named by `aria-label`. */
export function Select({ className, ...props }: ComponentProps<'select'>) {
  return (
    <span className={mergeClasses('relative inline-flex min-w-0', className)}>
      <select
        data-slot="select"
        className="h-8 w-full min-w-0 cursor-pointer appearance-none truncate rounded-control border border-field-border/60 bg-card pr-8 pl-2.5 text-small transition-colors hover:bg-muted disabled:cursor-not-allowed disabled:opacity-60"
        {...props}
      />
      <ChevronDown
        aria-hidden="true"
        size={14}
        className="pointer-events-none absolute top-1/2 right-2.5 -translate-y-1/2 text-muted-foreground"
      />
    </span>
  );
}
