/*
 * Shows the models as a listbox that keeps the focus itself while a highlight moves over its rows.
 * Keys and the pointer set the same highlighted index, and the row that gets it scrolls itself
 * into view. A pick only reports the model's id: the check mark moves when the owner hands down a
 * new value.
 */
import Check from 'lucide-react/icons/check';
import Image from 'lucide-react/icons/image';
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { moveActiveIndex } from '../../kit/move-active-index.ts';

const LIST_ID = 'model-picker-list';
/**
 * The list names its active row by this id, so both must build it alike: index 2 gives
 * `model-picker-list-option-2`.
 */
const optionId = (index: number) => `${LIST_ID}-option-${index}`;

interface ModelListProps {
  /** False while it fades away; it may be opened again before it is gone. */
  readonly open: boolean;
  readonly models: readonly CatalogModel[];
  readonly value: string | null;
  readonly onPick: (id: string) => void;
}

export function ModelList({ open, models, value, onPick }: ModelListProps) {
  const list = useRef<HTMLDivElement>(null);
  // An index into the models, or -1 while no row is highlighted.
  const [active, setActive] = useState(-1);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the highlight begins at the chosen model, and then moves
  useLayoutEffect(() => {
    // A list that is fading away keeps its highlight and does not take the focus back.
    if (!open) return;
    // Without a chosen model, or with one that is not in the list, this is -1.
    setActive(models.findIndex(({ id }) => id === value));
    list.current?.focus({ preventScroll: true });
  }, [open]);

  const onKeyDown = (event: KeyboardEvent) => {
    const next = moveActiveIndex(active, event.key, models.length);
    // With the highlight at -1 there is no model to find, so Enter picks nothing.
    const picked = event.key === 'Enter' || event.key === ' ' ? models[active] : undefined;
    // Keys that neither move nor pick keep their usual work. For the others it is prevented, or
    // Space would also scroll.
    if (next === null && !picked) return;
    event.preventDefault();
    if (picked) onPick(picked.id);
    else if (next !== null) setActive(next);
  };

  return (
    <div
      ref={list}
      id={LIST_ID}
      role="listbox"
      aria-label="Модели"
      aria-activedescendant={active < 0 ? undefined : optionId(active)}
      tabIndex={0}
      onKeyDown={onKeyDown}
      className="outline-none"
    >
      {models.map((model, index) => (
        <ModelOption
          key={model.id}
          model={model}
          selected={model.id === value}
          active={index === active}
          id={optionId(index)}
          onPick={() => onPick(model.id)}
          onHover={() => setActive(index)}
        />
      ))}
    </div>
  );
}

interface ModelOptionProps {
  readonly model: CatalogModel;
  /**
   * Follows the chosen value and shows the check mark, wherever the highlight is.
   */
  readonly selected: boolean;
  /** The one that Enter picks. */
  readonly active: boolean;
  readonly id: string;
  readonly onPick: () => void;
  readonly onHover: () => void;
}

function ModelOption({ model, selected, active, id, onPick, onHover }: ModelOptionProps) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // `nearest` moves nothing when the row is already in full view.
    if (active) row.current?.scrollIntoView({ block: 'nearest' });
  }, [active]);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the list has the focus and takes the keys
    // biome-ignore lint/a11y/useFocusableInteractive: the list names its active row
    <div
      ref={row}
      id={id}
      role="option"
      aria-selected={selected}
      data-active={active || undefined}
      onClick={onPick}
      onMouseMove={onHover}
      className="flex cursor-default scroll-my-1 items-start gap-2 rounded-control px-2.5 py-2 select-none data-active:bg-muted"
    >
      <Check aria-hidden="true" size={16} className={`mt-0.5 shrink-0 ${selected ? '' : 'invisible'}`} />
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{model.name}</span>
        {model.description && <span className="line-clamp-2 text-muted-foreground">{model.description}</span>}
      </span>
      {model.acceptsImage && (
        <Image role="img" aria-label="принимает картинки" size={16} className="mt-0.5 shrink-0 text-muted-foreground" />
      )}
    </div>
  );
}
