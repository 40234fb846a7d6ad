/*
 * Lays out the fields of a settings form: text inputs, pickers, and rows with a control at the
 * side. Values stay with the caller and changes go back to it; nothing here holds state. The text
 * field ties label, hint and problem to its input through one generated id, while a picker gets a
 * plain caption and its label as a prop.
 */
import { type ComponentProps, type ReactNode, useId } from 'react';
import { OptionPicker } from '../option-picker.tsx';
import { Input } from '../text-field.tsx';

/**
 * The remaining input props are spread last, so they win over defaults such as `autoComplete`.
 */
interface LabeledProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  readonly label: string;
  /** For a screen reader, where it should hear more than the label says. */
  readonly name?: string;
  readonly hint?: string;
  /** Why it can't be saved like that. */
  readonly problem?: string | null;
  readonly onChange: (text: string) => void;
}

/** A text with what there is to say of it. */
export function Labeled({ label, name, hint = '', problem = null, onChange, ...field }: LabeledProps) {
  const id = useId();
  // With a hint and a problem this holds both ids, parted by a space; with neither it is empty and
  // the attribute is left out. The ids must match those of the paragraphs below.
  const described = [hint !== '' && `${id}-hint`, problem !== null && `${id}-problem`].filter(Boolean).join(' ');
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <label htmlFor={id} className="text-small font-medium text-muted-foreground">
        {label}
      </label>
      <Input
        id={id}
        aria-label={name}
        autoComplete="off"
        spellCheck={false}
        aria-invalid={problem !== null || undefined}
        aria-describedby={described || undefined}
        onChange={({ target }) => onChange(target.value)}
        {...field}
      />
      {hint !== '' && (
        <p id={`${id}-hint`} className="text-caption text-muted-foreground">
          {hint}
        </p>
      )}
      {problem !== null && (
        <p id={`${id}-problem`} role="alert" className="text-caption text-destructive">
          {problem}
        </p>
      )}
    </div>
  );
}

interface ChoiceFieldProps extends Omit<ComponentProps<typeof OptionPicker>, 'title' | 'className' | 'quiet'> {
  readonly hint?: string;
}

export function ChoiceField({ label, hint, ...picker }: ChoiceFieldProps) {
  // The label is both the visible caption and a prop of the picker, because the caption isn't
  // bound to any control.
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
  // The caption is a `span` and not a `label`, so a click on it doesn't reach the control.
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <span className="text-small font-medium text-muted-foreground">{label}</span>
      {children}
    </div>
  );
}

interface SettingRowProps {
  readonly title: string;
  readonly hint: string;
  readonly children: ReactNode;
}

/** One setting with what changes it. */
export function SettingRow({ title, hint, children }: SettingRowProps) {
  return (
    <div className="flex items-center justify-between gap-6 py-3">
      <div className="min-w-0">
        <p>{title}</p>
        <p className="text-small text-balance text-muted-foreground">{hint}</p>
      </div>
      <div className="shrink-0">{children}</div>
    </div>
  );
}
