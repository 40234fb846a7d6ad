import { type ComponentProps, type ReactNode, useId } from 'react';
import { OptionPicker, type PickerOption } from '../../kit/option-picker.tsx';
import { Input } from '../../kit/text-field.tsx';

const CAPTION = 'text-small font-medium text-muted-foreground';

interface FieldProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  readonly label: string;
  readonly hint?: string;
  /** Why it can't be saved like that. */
  readonly problem?: string | null;
  readonly onChange: (text: string) => void;
}

/** A text with what there is to say of it. `aria-label` may tell a screen reader more than the label does. */
export function Field({ label, hint = '', problem = null, onChange, ...field }: FieldProps) {
  const id = useId();
  const described = [hint !== '' && `${id}-hint`, problem !== null && `${id}-problem`].filter(Boolean).join(' ');
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <label htmlFor={id} className={CAPTION}>
        {label}
      </label>
      <Input
        id={id}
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

interface ChoiceFieldProps {
  readonly label: string;
  readonly hint?: string;
  readonly options: readonly PickerOption[];
  readonly value: string;
  readonly disabled: boolean;
  readonly onPick: (value: string) => void;
}

export function ChoiceField({ label, hint, ...picker }: ChoiceFieldProps) {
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
      <span className={CAPTION}>{label}</span>
      {children}
    </div>
  );
}
