/*
 * Offers the areas as checkboxes in a popover, under a button that sums up the choice. The choice
 * isn't held here: each click passes a whole new list to `onChange`, and the boxes change once the
 * parent hands it back as `chosen`. The summary is worked out anew from the same two lists on each
 * render.
 */
import ChevronDown from 'lucide-react/icons/chevron-down';
import { toggled } from '../../../shared/toggled.ts';
import { Button } from '../../kit/button.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '../../kit/popover.tsx';
import type { Area } from './catalogue-shelf.ts';

interface AreaFilterProps {
  readonly areas: readonly Area[];
  readonly chosen: readonly string[];
  readonly onChange: (chosen: readonly string[]) => void;
}

/** Whose skills are listed. */
export function AreaFilter({ areas, chosen, onChange }: AreaFilterProps) {
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button
          role="combobox"
          look="outline"
          aria-label="Области"
          className="max-w-56 justify-between px-3 font-normal"
        >
          <span className="truncate">{summary(areas, chosen)}</span>
          <ChevronDown aria-hidden="true" size={14} className="shrink-0 text-muted-foreground" />
        </Button>
      </PopoverTrigger>
      <PopoverContent align="end" aria-label="Области" className="p-1">
        <fieldset aria-label="Выбор областей">
          {areas.map(({ id, name, count }) => (
            <label
              key={id}
              className="flex cursor-pointer items-center gap-2.5 rounded-control px-2.5 py-1.5 hover:bg-muted"
            >
              <input
                type="checkbox"
                checked={chosen.includes(id)}
                onChange={() => onChange([...toggled(chosen, id)])}
                className="size-4 shrink-0 accent-primary"
              />
              <span className="min-w-0 flex-1 truncate">{name}</span>
              <span className="text-muted-foreground tabular-nums">{count}</span>
            </label>
          ))}
        </fieldset>
        <Button
          size="small"
          onClick={() => onChange(areas.map(({ id }) => id))}
          className="mt-1 w-full justify-start font-normal"
        >
          Выбрать все
        </Button>
      </PopoverContent>
    </Popover>
  );
}

function summary(areas: readonly Area[], chosen: readonly string[]): string {
  // This comes before the name of a single area, so where there is one area and it is chosen, the
  // button says that all are. With no areas at all, 0 equals 0 and it says the same.
  if (chosen.length === areas.length) return 'Все области';
  // None and several both read as a number: 2 of 4 gives «Области: 2».
  if (chosen.length !== 1) return `Области: ${chosen.length}`;
  return areas.find(({ id }) => id === chosen[0])?.name ?? 'Область';
}
