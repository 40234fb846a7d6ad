/*
 * Lets a person choose an icon by name from a searchable grid that opens under a button.
 * `IconPicker` owns whether the grid is open and what is searched for; `IconSearch` owns which
 * result is marked and reports the one taken. The focus stays in the search field all the while:
 * key presses rise from it to the surrounding element, which moves the mark, and
 * `aria-activedescendant` tells screen readers where it is. The icons may arrive later than the
 * first render, so both parts have to do without them.
 */
import ChevronDown from 'lucide-react/icons/chevron-down';
import { type KeyboardEvent, useContext, useId, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { Popover, PopoverContent, PopoverTrigger } from '../../kit/popover.tsx';
import { SearchField } from '../../kit/search-field.tsx';
import { useLater } from '../../state/later.ts';
import { PresetIcon, presetIcons } from '../icons/preset-icon.tsx';
import { FieldNote, FormReadOnly } from './editor-fields.tsx';

/**
 * Six full rows at ten to a row; a longer result has to be narrowed by typing.
 */
const ICON_RESULTS = 60;
/**
 * Must match `grid-cols-10` in the list below, or up and down would land in another column.
 */
const COLUMNS = 10;

interface IconPickerProps {
  readonly label: string;
  readonly value: string;
  readonly onChange: (name: string) => void;
  readonly error?: string | undefined;
}

export function IconPicker({ label, value, onChange, error }: IconPickerProps) {
  const [open, setOpen] = useState(false);
  const [query, setQuery] = useState('');
  const noteId = useId();
  const icons = useLater(presetIcons);
  const readOnly = useContext(FormReadOnly);
  // Compared with false on purpose: until the icons are there the answer is undefined, and a good
  // name would be called unknown. An error from outside goes first.
  const note = error ?? (icons?.presetIconKnown(value) === false ? 'Такой иконки нет — выберите из списка' : undefined);
  const toggle = (opened: boolean) => {
    setOpen(opened);
    // Emptied on opening and on closing alike, so each search starts afresh.
    setQuery('');
  };
  const pick = (name: string) => {
    toggle(false);
    onChange(name);
  };
  return (
    <div className="flex flex-col items-start gap-1.5">
      <Popover open={open} onOpenChange={toggle}>
        <PopoverTrigger asChild>
          <Button
            look="outline"
            off={readOnly}
            aria-label={`${label}: ${value}`}
            aria-invalid={note ? true : undefined}
            aria-describedby={note && noteId}
            className="max-w-full justify-start px-3 font-normal aria-invalid:border-destructive"
          >
            <PresetIcon name={value} />
            <span className="truncate">{value}</span>
            <ChevronDown aria-hidden="true" size={14} className="shrink-0 text-muted-foreground" />
          </Button>
        </PopoverTrigger>
        <PopoverContent
          align="start"
          aria-label={label}
          className="w-fit"
          // The search is emptied first.
          onEscapeKeyDown={(event) => query !== '' && event.preventDefault()}
        >
          <IconSearch query={query} value={value} onQuery={setQuery} onPick={pick} />
        </PopoverContent>
      </Popover>
      <FieldNote id={noteId} error={note} />
    </div>
  );
}

/**
 * How far each arrow moves through the flat list of results: a whole row up or down, one place
 * sideways. Other keys have no entry and are left alone.
 */
const STEPS: Readonly<Record<string, number>> = {
  ArrowDown: COLUMNS,
  ArrowUp: -COLUMNS,
  ArrowRight: 1,
  ArrowLeft: -1,
};

interface IconSearchProps {
  readonly query: string;
  readonly value: string;
  readonly onQuery: (query: string) => void;
  readonly onPick: (name: string) => void;
}

function IconSearch({ query, value, onQuery, onPick }: IconSearchProps) {
  // The place in `names`, or null while no icon is marked and the arrows still move the text
  // cursor.
  const [active, setActive] = useState<number | null>(null);
  const listId = useId();
  const icons = useLater(presetIcons);
  const names = icons?.searchPresetIcons(query, ICON_RESULTS) ?? [];
  // The icons are compared, not their names, so an icon is shown as chosen even if the document
  // calls it by another name than the list does.
  const chosen = icons?.presetIconOf(value);
  const optionId = (index: number) => `${listId}-${index}`;

  // Enter takes the marked icon and arrows move the mark. A key with no use here returns early and
  // keeps its usual effect in the field; one that was used is cancelled at the end. From no mark,
  // only the down arrow leads into the grid, to the first icon.
  const pressKey = (event: KeyboardEvent) => {
    const step = STEPS[event.key];
    if (event.key === 'Enter' && active !== null) onPick(names[active]!);
    // Until an icon is marked, the keys belong to the text.
    else if (!step || names.length === 0 || (active === null && event.key !== 'ArrowDown')) return;
    else setActive(active === null ? 0 : stepFrom(active, step, names.length));
    event.preventDefault();
  };
  const search = (text: string) => {
    // The mark is a place in the old results. Kept at 12 while the new search finds 3, it would
    // point at nothing, and Enter would pass on undefined.
    setActive(null);
    onQuery(text);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the search field
    <div onKeyDown={pressKey} className="flex flex-col gap-2">
      <div className="flex">
        <SearchField
          label="Поиск иконки"
          placeholder="Поиск по названию: coins, cart…"
          value={query}
          onChange={search}
          aria-controls={listId}
          aria-activedescendant={active === null ? undefined : optionId(active)}
        />
      </div>
      {icons && names.length === 0 && <p className="w-80 py-2 text-muted-foreground">Ничего не нашлось</p>}
      <div
        id={listId}
        role="listbox"
        aria-label="Иконки"
        className={mergeClasses('grid h-48 w-80 grid-cols-10 content-start', icons && names.length === 0 && 'hidden')}
      >
        {names.map((name, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the search field takes the keys
          // biome-ignore lint/a11y/useFocusableInteractive: the search field has the focus
          <div
            key={name}
            id={optionId(index)}
            role="option"
            aria-label={name}
            title={name}
            aria-selected={icons?.presetIconOf(name) === chosen}
            onClick={() => onPick(name)}
            className={mergeClasses(
              'flex size-8 cursor-pointer items-center justify-center rounded-control hover:bg-muted aria-selected:bg-primary/10 aria-selected:text-primary',
              index === active && 'bg-muted outline-2 -outline-offset-2 outline-primary',
            )}
          >
            <PresetIcon name={name} />
          </div>
        ))}
      </div>
    </div>
  );
}

/** Null is the search field, above the first row. */
function stepFrom(active: number, step: number, count: number): number | null {
  const next = active + step;
  // Past the end it stops at the last icon: with 23 results, down from 15 gives 25 and becomes 22.
  // Before the start it returns to the text: up from 4 gives -6, left from 0 gives -1, and both
  // become null.
  return next < 0 ? null : Math.min(next, count - 1);
}
