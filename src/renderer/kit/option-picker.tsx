import Check from 'lucide-react/icons/check';
import ChevronDown from 'lucide-react/icons/chevron-down';
import { type KeyboardEvent, useId, useRef, useState } from 'react';
import { Button } from './button.tsx';
import { mergeClasses } from './merge-classes.ts';
import { moveActiveIndex } from './move-active-index.ts';
import { Popover, PopoverContent, PopoverTrigger } from './popover.tsx';

export interface PickerOption {
  readonly value: string;
  readonly label: string;
  readonly hint?: string;
}

interface OptionPickerProps {
  readonly options: readonly PickerOption[];
  readonly value: string;
  readonly onPick: (value: string) => void;
  /** Names it, and stands in for a choice that isn't among the options. */
  readonly label: string;
  readonly disabled?: boolean;
  readonly title?: string;
  readonly className?: string;
  readonly autoFocus?: boolean;
  /** Without a frame until it is pointed at, for lists of many rows. */
  readonly quiet?: boolean;
}

/** One choice of a few, each of which may say more of itself. */
export function OptionPicker(props: OptionPickerProps) {
  const { options, value, onPick, label, disabled = false, title, className, autoFocus, quiet = false } = props;
  const [open, setOpen] = useState(false);
  const shown = options.find((option) => option.value === value)?.label ?? label;
  const button = useRef<HTMLButtonElement>(null);
  const pick = (picked: string) => {
    setOpen(false);
    // The choice may be followed by a question, which gives the focus back to what had it.
    button.current?.focus();
    if (picked !== value) onPick(picked);
  };
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <Button
          ref={button}
          // Named by what is chosen here; what is chosen now is its value.
          role="combobox"
          look="outline"
          size="small"
          off={disabled}
          autoFocus={autoFocus}
          aria-label={label}
          title={title ?? shown}
          className={mergeClasses(
            'min-w-0 justify-between gap-1.5 font-normal',
            quiet && 'border-transparent text-muted-foreground hover:text-foreground',
            className,
          )}
        >
          <span className="truncate">{shown}</span>
          <ChevronDown aria-hidden="true" size={14} className="shrink-0 text-muted-foreground" />
        </Button>
      </PopoverTrigger>
      <PopoverContent align="start" sideOffset={8} aria-label={label} className="p-1" onOpenAutoFocus={focusList}>
        <OptionList options={options} value={value} label={label} onPick={pick} />
      </PopoverContent>
    </Popover>
  );
}

function focusList(event: Event): void {
  event.preventDefault();
  if (event.currentTarget instanceof HTMLElement) {
    event.currentTarget.querySelector<HTMLElement>('[role="listbox"]')?.focus();
  }
}

type OptionListProps = Pick<OptionPickerProps, 'options' | 'value' | 'label' | 'onPick'>;

/** Lives as long as it is open: each time it begins at what is chosen. */
function OptionList({ options, value, label, onPick }: OptionListProps) {
  const id = useId();
  const [active, setActive] = useState(() =>
    Math.max(
      0,
      options.findIndex((option) => option.value === value),
    ),
  );
  const optionId = (index: number) => `${id}-option-${index}`;
  const pressKey = (event: KeyboardEvent) => {
    const picked = event.key === 'Enter' || event.key === ' ' ? options[active] : undefined;
    const next = moveActiveIndex(active, event.key, options.length);
    if (!picked && next === null) return;
    event.preventDefault();
    if (picked) onPick(picked.value);
    else if (next !== null) {
      setActive(next);
      document.getElementById(optionId(next))?.scrollIntoView({ block: 'nearest' });
    }
  };
  return (
    <div
      role="listbox"
      aria-label={label}
      aria-activedescendant={options.length > 0 ? optionId(active) : undefined}
      tabIndex={0}
      onKeyDown={pressKey}
      className="outline-none"
    >
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the list takes the keys
        // biome-ignore lint/a11y/useFocusableInteractive: the list has the focus
        <div
          key={option.value}
          id={optionId(index)}
          role="option"
          aria-selected={option.value === value}
          onPointerMove={() => setActive(index)}
          onClick={() => onPick(option.value)}
          className={mergeClasses(
            'flex cursor-default items-start gap-2 rounded-control px-2 py-1.5',
            index === active && 'bg-muted',
          )}
        >
          <Check
            aria-hidden="true"
            size={14}
            className={mergeClasses('mt-0.75 shrink-0', option.value !== value && 'invisible')}
          />
          <span className="min-w-0">
            {option.label}
            {option.hint && <span className="block text-caption text-muted-foreground">{option.hint}</span>}
          </span>
        </div>
      ))}
    </div>
  );
}
