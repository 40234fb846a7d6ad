import ChevronDown from 'lucide-react/icons/chevron-down';
import type { ComponentProps, KeyboardEvent } from 'react';
import { mergeClasses } from './merge-classes.ts';

interface SelectProps extends ComponentProps<'select'> {
  /** Without a frame until it is pointed at, for lists of many rows. */
  readonly quiet?: boolean;
}

/** A long list of which one entry is chosen, as the system shows it. Named by `aria-label`; a disabled one keeps the focus. */
export function Select({ className, quiet = false, disabled = false, onChange, ...props }: SelectProps) {
  return (
    <span className={mergeClasses('relative inline-flex min-w-0', className)}>
      <select
        data-slot="select"
        aria-disabled={disabled || undefined}
        onMouseDown={(event) => disabled && event.preventDefault()}
        onKeyDown={(event) => pressKey(event, disabled)}
        onChange={(event) => !disabled && onChange?.(event)}
        className={mergeClasses(
          'h-8 w-full min-w-0 cursor-pointer appearance-none truncate rounded-control border border-field-border/60 bg-card pr-8 pl-2.5 text-small transition-opacity hover:bg-muted aria-disabled:cursor-not-allowed aria-disabled:opacity-60 aria-disabled:delay-300',
          quiet && 'border-transparent bg-transparent text-muted-foreground hover:text-foreground',
        )}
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

/** Without it every arrow and letter would choose an entry at once, on the way to the one that is wanted. */
function pressKey(event: KeyboardEvent<HTMLSelectElement>, disabled: boolean): void {
  const { key, ctrlKey, metaKey, altKey } = event;
  const isChoice = key.length === 1 || /^(Enter|Arrow|Home|End|Page)/.test(key);
  if (!isChoice || ctrlKey || metaKey || altKey) return;
  event.preventDefault();
  if (!disabled) event.currentTarget.showPicker();
}
