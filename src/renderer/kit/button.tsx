import type { ComponentProps } from 'react';
import { mergeClasses } from './merge-classes.ts';

const LOOKS = {
  primary: 'bg-primary text-primary-foreground hover:bg-primary-hover',
  destructive: 'bg-destructive text-destructive-foreground hover:bg-destructive/90',
  outline: 'border border-field-border/60 text-foreground hover:bg-muted',
  plain: 'text-foreground hover:bg-muted',
};

const SIZES = {
  normal: 'h-10 px-4',
  small: 'h-8 px-2.5 text-small',
  icon: 'size-8',
};

type ButtonProps = ComponentProps<'button'> & {
  look?: keyof typeof LOOKS;
  size?: keyof typeof SIZES;
  /** Takes no press for now; unlike a disabled one it keeps the focus. */
  off?: boolean;
};

/** One that shows only an icon is named by `aria-label`. */
export function Button({ look = 'plain', size = 'normal', off = false, className, onClick, ...props }: ButtonProps) {
  return (
    <button
      type="button"
      aria-disabled={off || undefined}
      // Even then a press ends here: on what lies behind, the second one of a double click would take the focus away.
      onClick={off ? (event) => event.preventDefault() : onClick}
      className={mergeClasses(
        'inline-flex shrink-0 items-center justify-center gap-2 rounded-control font-medium transition-colors disabled:pointer-events-none disabled:opacity-60 aria-disabled:cursor-default aria-disabled:opacity-75',
        LOOKS[look],
        SIZES[size],
        className,
      )}
      {...props}
    />
  );
}
