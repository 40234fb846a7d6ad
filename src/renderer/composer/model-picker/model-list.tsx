import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { moveActiveIndex } from '../../kit/move-active-index.ts';
import { ModelOption } from './model-option.tsx';

const LIST_ID = 'model-picker-list';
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
  const [active, setActive] = useState(-1);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the highlight begins at the chosen model, and then moves
  useLayoutEffect(() => {
    if (!open) return;
    setActive(models.findIndex(({ id }) => id === value));
    list.current?.focus({ preventScroll: true });
  }, [open]);

  const onKeyDown = (event: KeyboardEvent) => {
    const next = moveActiveIndex(active, event.key, models.length);
    const picked = event.key === 'Enter' || event.key === ' ' ? models[active] : undefined;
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
