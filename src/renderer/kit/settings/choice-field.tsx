/*
 * Puts a caption above an option picker and, if given, a hint below it.
 */
import type { ComponentProps, ReactNode } from 'react';
import { OptionPicker } from '../option-picker.tsx';

/**
 * `className` is left out because the size and look are fixed here.
 */
interface ChoiceFieldProps extends Omit<ComponentProps<typeof OptionPicker>, 'title' | 'className' | 'quiet'> {
  readonly hint?: string;
}

export function ChoiceField({ label, hint, ...picker }: ChoiceFieldProps) {
  // The label is passed on twice, since the visible caption is a plain span that is tied to no
  // control.
  return (
    <Captioned label={label}>
      <OptionPicker label={label} className="h-10 w-full bg-card px-3 text-base" {...picker} />
      {hint && <p className="text-caption text-muted-foreground">{hint}</p>}
    </Captioned>
  );
}

interface CaptionedProps {
  readonly label: string;
  readonly children: ReactNode;
}

/** For controls that have names of their own. */
export function Captioned({ label, children }: CaptionedProps) {
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <span className="text-small font-medium text-muted-foreground">{label}</span>
      {children}
    </div>
  );
}
