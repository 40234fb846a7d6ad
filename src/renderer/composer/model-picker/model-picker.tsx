/*
 * Shows a button with the current model and, in a popover, either the list of models or a notice
 * on why there is none. The open state lives here and is changed by the button, by a pick and by a
 * window event that lets distant screens open the picker without a shared parent. The chosen model
 * belongs to the caller: a pick goes out through onChange and comes back as value.
 */
import ChevronDown from 'lucide-react/icons/chevron-down';
import { useEffect, useState } from 'react';
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { Button } from '../../kit/button.tsx';
import { focusComposer, returnToComposer } from '../../kit/focus-composer.ts';
import { Popover, PopoverContent, PopoverTrigger } from '../../kit/popover.tsx';
import { type CatalogStatus, modelMenuNotice, modelTriggerLabel } from './model-choice.ts';
import { ModelList } from './model-list.tsx';

interface ModelPickerProps {
  readonly models: readonly CatalogModel[];
  /** The chosen model. */
  readonly value: string | null;
  /** Its name from before, for as long as the server tells of no models. */
  readonly knownName?: string | null;
  /**
   * Left out, it counts as 'ready', so an empty list then reads as an empty catalog, not as one
   * still loading.
   */
  readonly status?: CatalogStatus;
  readonly onChange: (id: string) => void;
}

export function ModelPicker({ models, value, knownName = null, status = 'ready', onChange }: ModelPickerProps) {
  const [open, setOpen] = useState(false);
  // The effect returns the unsubscribe function, so a picker that has left the screen no longer
  // answers the event.
  useEffect(() => onModelPickerRequest(() => setOpen(true)), []);

  // The known name replaces the label only while the list is empty; the notice in the popover
  // still tells the real status.
  const label = (models.length === 0 && knownName) || modelTriggerLabel(models, value, status);
  const notice = modelMenuNotice(models, status);
  // The focus moves at once, without waiting for the popover to go, so a letter typed right after
  // Enter reaches the message.
  const pick = (id: string) => {
    onChange(id);
    setOpen(false);
    focusComposer();
  };

  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <Button
          size="small"
          title={label}
          aria-label={`Модель: ${label}`}
          className="max-w-64 min-w-0 shrink gap-1 text-muted-foreground hover:text-foreground data-[state=open]:bg-muted"
        >
          <span className="truncate">{label}</span>
          <ChevronDown aria-hidden="true" size={14} className="shrink-0" />
        </Button>
      </PopoverTrigger>
      <PopoverContent
        aria-label="Модели"
        align="start"
        // At once: the next letter may come before the list has faded.
        onEscapeKeyDown={focusComposer}
        onCloseAutoFocus={returnToComposer}
        className="max-h-[min(24rem,var(--radix-popover-content-available-height,24rem))] w-80 p-1"
      >
        {notice === null ? (
          <ModelList open={open} models={models} value={value} onPick={pick} />
        ) : (
          <p role="status" className="px-4 py-5 text-center text-balance text-muted-foreground">
            {notice}
          </p>
        )}
      </PopoverContent>
    </Popover>
  );
}

const OPEN_MODEL_PICKER = 'orvanta:open-model-picker';

/** Opens the model picker that is on the screen. */
export function requestModelPicker(): void {
  // Listeners run before this call returns. With no picker mounted the request is lost, as nothing
  // stores it.
  window.dispatchEvent(new Event(OPEN_MODEL_PICKER));
}

/** Gives back what stops listening. */
function onModelPickerRequest(open: () => void): () => void {
  window.addEventListener(OPEN_MODEL_PICKER, open);
  return () => window.removeEventListener(OPEN_MODEL_PICKER, open);
}
