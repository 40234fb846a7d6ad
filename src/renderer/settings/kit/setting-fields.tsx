/*
 * Lays out two building blocks of a settings screen: a text field with its label and hint, and a
 * row with a title and hint beside a control. Neither keeps state; values come from the caller and
 * edits go back to it.
 */
import { type ReactNode, useId } from 'react';
import { Input } from '../../kit/text-field.tsx';

interface LabeledProps {
  readonly label: string;
  /** For a screen reader; it may say more than the label. */
  readonly name: string;
  readonly hint?: string;
  readonly value: string;
  readonly disabled?: boolean;
  readonly maxLength?: number;
  /**
   * Gets the text itself, not the event.
   */
  readonly onChange: (text: string) => void;
}

/**
 * `field` is what remains of the props, such as `value` and `maxLength`, and goes to the input as
 * it is. A screen reader announces `name`, since `aria-label` outranks the visible label.
 */
export function Labeled({ label, name, hint, onChange, ...field }: LabeledProps) {
  // Generated ids keep label and hint tied to their own input when several fields are on one
  // screen. Without a hint, `aria-describedby` is left off.
  const id = useId();
  const hintId = useId();
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="text-small font-medium text-muted-foreground">
        {label}
      </label>
      <Input
        id={id}
        aria-label={name}
        aria-describedby={hint && hintId}
        onChange={({ target }) => onChange(target.value)}
        {...field}
      />
      {hint && (
        <p id={hintId} className="text-caption text-muted-foreground">
          {hint}
        </p>
      )}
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
