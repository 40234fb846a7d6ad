/*
 * Draws one row of the model list: a tick, the name, a description of at most two lines and a mark
 * for image input. The row keeps no state and takes no focus: its parent says which row is
 * selected and which is active, and is told of clicks and mouse moves. The two flags are
 * independent: selected shows the tick, active gives the background and scrolls the row into view.
 */
import Check from 'lucide-react/icons/check';
import Image from 'lucide-react/icons/image';
import { useEffect, useRef } from 'react';
import type { CatalogModel } from '../../../shared/catalog-model.ts';

interface ModelOptionProps {
  readonly model: CatalogModel;
  readonly selected: boolean;
  /** The one that Enter picks. */
  readonly active: boolean;
  readonly id: string;
  readonly onPick: () => void;
  readonly onHover: () => void;
}

export function ModelOption({ model, selected, active, id, onPick, onHover }: ModelOptionProps) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // With 'nearest' a row that is already in full view causes no scrolling, so the list stays
    // still while the mouse moves over visible rows.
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
      <Check aria-hidden="true" size={16} className={`mt-0.5 shrink-0 text-primary ${selected ? '' : 'invisible'}`} />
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
