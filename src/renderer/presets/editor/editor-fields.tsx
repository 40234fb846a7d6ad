/*
 * The pieces that the preset editor's fields are built from: a labelled text field, the note under
 * a field, a button that removes something and a section's explanation. The text field and the
 * button read `FormReadOnly` from the context, so a form locks them in one place without handing a
 * prop down. Remarks travel from the field's props to `FieldNote`, which shows one of them at a
 * time.
 */
import X from 'lucide-react/icons/x';
import { createContext, type Ref, useContext, useId } from 'react';
import { Button } from '../../kit/button.tsx';
import { createPiece } from '../../kit/create-piece.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { Input, TextArea } from '../../kit/text-field.tsx';

/** While the form is being saved, nothing of it can be changed, and nothing loses the focus. */
export const FormReadOnly = createContext(false);

/**
 * With both given, the error is shown and the warning waits until it is gone.
 */
export interface Remarks {
  readonly error?: string | undefined;
  readonly warning?: string | undefined;
}

/** What is wrong with a field, or else worth knowing; the field is described by it. */
export function FieldNote({ id, error, warning }: Remarks & { readonly id?: string }) {
  const note = error ?? warning;
  // Without a remark there is no element with this `id`, so a field should refer to it only when
  // it has something to say.
  if (!note) return null;
  return (
    <p
      id={id}
      data-slot={error ? 'field-error' : undefined}
      className={`text-caption ${error ? 'text-destructive' : 'text-attention'}`}
    >
      {note}
    </p>
  );
}

interface TextFieldProps extends Remarks {
  readonly label: string;
  /** For a screen reader, where it should hear more than the label says. */
  readonly name?: string;
  readonly value: string;
  readonly onChange: (text: string) => void;
  readonly onBlur?: () => void;
  readonly multiline?: boolean;
  readonly placeholder?: string;
  readonly hint?: string;
  /** The label is for screen readers only. */
  readonly hideLabel?: boolean;
  /**
   * Reaches the single-line input only; a multiline field doesn't pass it on.
   */
  readonly ref?: Ref<HTMLInputElement>;
}

export function TextField({
  label,
  name,
  value,
  onChange,
  onBlur,
  error,
  warning,
  multiline = false,
  placeholder,
  hint,
  hideLabel = false,
  ref,
}: TextFieldProps) {
  const id = useId();
  // One id for the hint and the remark. The hint is drawn only when there is neither error nor
  // warning, so the two don't meet on the page.
  const noteId = useId();
  const readOnly = useContext(FormReadOnly);
  // Common to both kinds of input. `aria-invalid` is left out rather than set to false, and a
  // warning alone doesn't make the field invalid.
  const shared = {
    ...{ id, value, onBlur, placeholder, readOnly },
    'aria-label': name,
    'aria-invalid': error ? true : undefined,
    'aria-describedby': error || warning || hint ? noteId : undefined,
  };
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className={hideLabel ? 'sr-only' : 'text-small font-medium text-muted-foreground'}>
        {label}
      </label>
      {multiline ? (
        <TextArea rows={3} onChange={({ target }) => onChange(target.value)} {...shared} />
      ) : (
        <Input ref={ref} onChange={({ target }) => onChange(target.value)} {...shared} />
      )}
      {hint && !error && !warning && (
        <p id={noteId} className="text-caption text-muted-foreground">
          {hint}
        </p>
      )}
      <FieldNote id={noteId} error={error} warning={warning} />
    </div>
  );
}

interface RemoveButtonProps {
  /**
   * The button's whole name: the cross is hidden from screen readers, so it should say what is
   * removed.
   */
  readonly label: string;
  readonly onClick: () => void;
  readonly className?: string;
}

export function RemoveButton({ label, onClick, className }: RemoveButtonProps) {
  const readOnly = useContext(FormReadOnly);
  return (
    <Button
      size="icon"
      aria-label={label}
      off={readOnly}
      onClick={onClick}
      className={mergeClasses('my-1 text-muted-foreground', className)}
    >
      <X aria-hidden="true" size={16} />
    </Button>
  );
}

/** Explains a section under its title. */
export const SectionNote = createPiece('p', 'section-note', 'text-small text-muted-foreground');
