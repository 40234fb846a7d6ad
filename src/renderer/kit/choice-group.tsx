/*
 * Draws radio buttons as a row of segments; the inputs lie transparent over their labels, so the
 * browser still handles keyboard, focus and checked state.
 */
import { useId } from 'react';

interface ChoiceGroupProps<Value extends string> {
  readonly label: string;
  /** What can be chosen, with its name. */
  readonly choices: readonly (readonly [Value, string])[];
  /**
   * The owner holds the choice: a press only calls `onChange`, and the mark moves once the new
   * value comes back here.
   */
  readonly value: Value;
  readonly disabled?: boolean;
  readonly onChange: (value: Value) => void;
}

/** A few choices side by side, of which one holds. */
export function ChoiceGroup<Value extends string>({
  label,
  choices,
  value,
  disabled = false,
  onChange,
}: ChoiceGroupProps<Value>) {
  // Radio buttons of the same name exclude each other, so each group on the page needs a name of
  // its own.
  const name = useId();
  return (
    <fieldset
      aria-label={label}
      disabled={disabled}
      className="disabled:opacity-60 flex shrink-0 gap-0.5 rounded-control border border-border bg-card p-0.75"
    >
      {choices.map(([choice, text]) => (
        <label
          key={choice}
          className="relative flex h-8 cursor-pointer items-center rounded-[0.4rem] px-3 text-small text-muted-foreground tabular-nums transition-colors hover:text-foreground has-checked:bg-border has-checked:font-medium has-checked:text-foreground has-focus-visible:outline-2 has-focus-visible:outline-primary"
        >
          <input
            type="radio"
            name={name}
            checked={choice === value}
            onChange={() => onChange(choice)}
            className="absolute inset-0 cursor-pointer opacity-0"
          />
          {text}
        </label>
      ))}
    </fieldset>
  );
}
