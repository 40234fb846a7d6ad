/*
 * A button with the switch role. The caller holds the state, and a click asks for the opposite of
 * `checked`.
 */
import type { ComponentProps } from 'react';
import { mergeClasses } from './merge-classes.ts';

interface SwitchProps extends Omit<ComponentProps<'button'>, 'onChange'> {
  readonly checked: boolean;
  readonly onCheckedChange: (checked: boolean) => void;
}

/** Named by `aria-label`. A disabled one keeps the focus. */
export function Switch({ checked, onCheckedChange, disabled = false, className, ...props }: SwitchProps) {
  // `disabled` isn't passed on as the native attribute, which would keep the button from being
  // focused. `aria-disabled` tells of the state, and the click handler does the refusing.
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-disabled={disabled || undefined}
      onClick={() => !disabled && onCheckedChange(!checked)}
      className={mergeClasses(
        'inline-flex h-5 w-9 shrink-0 items-center rounded-full bg-field-border px-0.5 transition-[background-color,opacity] aria-checked:bg-primary aria-disabled:cursor-not-allowed aria-disabled:opacity-60 aria-disabled:delay-300',
        className,
      )}
      {...props}
    >
      <span
        aria-hidden="true"
        className={`size-4 rounded-full bg-card shadow-raised transition-transform ${checked ? 'translate-x-4' : ''}`}
      />
    </button>
  );
}
