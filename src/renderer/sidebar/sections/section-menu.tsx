/*
 * Draws the menu of one sidebar section: edits to the group if the section is one, then grouping,
 * sorting, the metadata switch and a reset. The current values come in as props and the menu keeps
 * no copy of them; a choice goes to the sidebar view store under the section's id, and an edit of
 * the group goes with the query client to the group edit functions. Entries that lead to a field
 * or a dialog first put the focus on the menu's button and run in a later task. The sorting part
 * knows only an order and a callback, so it isn't tied to a section.
 */
import { useQueryClient } from '@tanstack/react-query';
import Ellipsis from 'lucide-react/icons/ellipsis';
import { useRef } from 'react';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import { threadGroupColors } from '../../../contract/thread-limits.ts';
import type { SortDirection, ThreadListSort } from '../../../contract/thread-order.ts';
import { Button } from '../../kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '../../kit/dropdown-menu.tsx';
import { askNewGroup, recolorGroup, shiftGroupBy } from '../edits/group-edits.ts';
import { ColorSwatch, GROUP_COLOR_LABEL } from '../groups/group-colors.ts';
import type { RowOrder } from '../rows/merge-thread-rows.ts';
import { type Grouping, groupingsOf, type SectionView } from '../view/sidebar-view.ts';
import { sidebarView } from '../view/sidebar-view-store.ts';
import { UNGROUPED_SECTION } from './use-section-rows.ts';

const SECTION_MENU_LABEL = 'Группировка и сортировка';

/**
 * Only the texts are taken from here: which groupings a section offers, and in what order, is up
 * to groupingsOf. The Record type makes a grouping without a text a compile error.
 */
const GROUPING_LABEL: Readonly<Record<Grouping, string>> = {
  none: 'Нет',
  date: 'По дате',
  status: 'По статусу',
  device: 'По устройству',
  folder: 'По папке',
};
/**
 * The order of the keys is the order of the entries in the menu, since entriesOf walks the object
 * as it is written.
 */
export const SORTS: Readonly<Record<ThreadListSort, string>> = {
  last_turn: 'Последняя активность',
  created: 'Дата создания',
  title: 'Название',
};
const DIRECTIONS: Readonly<Record<SortDirection, string>> = { desc: 'По убыванию', asc: 'По возрастанию' };

/** A group, and where it stands among the others. */
export interface GroupPlace {
  readonly group: ThreadGroupView;
  /**
   * Turns off the entry that shifts the group by -1, as isLast does for the one that shifts it by
   * 1. With both set, neither move is offered.
   */
  readonly isFirst: boolean;
  readonly isLast: boolean;
}

interface SectionMenuProps {
  readonly section: string;
  readonly title: string;
  readonly view: SectionView;
  /** Null for what is no group. */
  readonly place: GroupPlace | null;
  /**
   * This and onDelete run after the menu has handled the choice, not within it, so they are free
   * to move the focus.
   */
  readonly onRename: () => void;
  readonly onDelete: () => void;
}

/**
 * Group entries need a place, and the entry for a new group appears in the ungrouped section
 * alone. The view settings below them are there for every section.
 */
export function SectionMenu({ section, title, view, place, onRename, onDelete }: SectionMenuProps) {
  const cache = useQueryClient();
  const button = useRef<HTMLButtonElement>(null);
  /** For what takes the focus: at once, since people type on, and from the button, to which dialogs give it back. */
  const leave = (run: () => void) => () => {
    // The timeout lets the menu finish with the selection first. Run at once, the field or dialog
    // could lose the focus again to the menu as it closes.
    setTimeout(() => {
      // This has to come before run, so that a dialog finds the button focused when it opens. If
      // the button is gone by then, run still goes ahead.
      button.current?.focus();
      run();
    });
  };
  // Each call to setView below names just the one setting that was chosen.
  const store = sidebarView();

  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          ref={button}
          aria-label={`${SECTION_MENU_LABEL}: ${title}`}
          title={SECTION_MENU_LABEL}
          size="icon"
          className="size-6 text-muted-foreground opacity-0 transition-none group-focus-within/header:opacity-100 group-hover/header:opacity-100 data-[state=open]:opacity-100"
        >
          <Ellipsis size={16} />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" aria-labelledby={undefined} aria-label={SECTION_MENU_LABEL}>
        {place && (
          <>
            <DropdownMenuItem onSelect={leave(onRename)}>Переименовать</DropdownMenuItem>
            <GroupColor group={place.group} />
            <DropdownMenuItem disabled={place.isFirst} onSelect={() => shiftGroupBy(cache, place.group.id, -1)}>
              Выше
            </DropdownMenuItem>
            <DropdownMenuItem disabled={place.isLast} onSelect={() => shiftGroupBy(cache, place.group.id, 1)}>
              Ниже
            </DropdownMenuItem>
            <DropdownMenuItem onSelect={leave(onDelete)} className="text-destructive">
              Удалить группу…
            </DropdownMenuItem>
            <DropdownMenuSeparator />
          </>
        )}
        {section === UNGROUPED_SECTION && (
          <>
            <DropdownMenuItem onSelect={leave(() => askNewGroup(cache))}>Новая группа…</DropdownMenuItem>
            <DropdownMenuSeparator />
          </>
        )}
        <DropdownMenuLabel>Группировка</DropdownMenuLabel>
        <Choices
          label="Группировка"
          value={view.grouping}
          choices={groupingsOf(section).map((grouping) => [grouping, GROUPING_LABEL[grouping]])}
          onChoose={(grouping) => store.setView(section, { grouping })}
        />
        <DropdownMenuSeparator />
        <DropdownMenuLabel>Сортировка</DropdownMenuLabel>
        <OrderChoices order={view} onChange={(order) => store.setView(section, order)} />
        <DropdownMenuSeparator />
        <DropdownMenuLabel>Показывать</DropdownMenuLabel>
        <DropdownMenuCheckboxItem
          checked={view.showMeta}
          onCheckedChange={(showMeta) => store.setView(section, { showMeta })}
        >
          Метаданные
        </DropdownMenuCheckboxItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={() => store.resetView(section)}>Сбросить</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface OrderChoicesProps {
  readonly order: RowOrder;
  /**
   * Gets one key at a time, either the sort or the direction.
   */
  readonly onChange: (change: Partial<RowOrder>) => void;
}

/**
 * The two radio groups are independent: choosing the title reports { sort: 'title' } and says
 * nothing of the direction, so the receiver must keep the other value itself.
 */
export function OrderChoices({ order, onChange }: OrderChoicesProps) {
  return (
    <>
      <Choices
        label="Сортировка"
        value={order.sort}
        choices={entriesOf(SORTS)}
        onChoose={(sort) => onChange({ sort })}
      />
      <DropdownMenuSeparator />
      <Choices
        label="Направление"
        value={order.dir}
        choices={entriesOf(DIRECTIONS)}
        onChoose={(dir) => onChange({ dir })}
      />
    </>
  );
}

/**
 * Object.entries types its keys as plain strings, and the cast brings the union back. That holds
 * as long as the record has no keys beyond its type.
 */
const entriesOf = <Value extends string>(labels: Readonly<Record<Value, string>>) =>
  Object.entries(labels) as [Value, string][];

interface ChoicesProps<Value extends string> {
  readonly label: string;
  readonly value: Value;
  /**
   * Pairs rather than a record, so that the caller decides both the order and which values are
   * left out.
   */
  readonly choices: readonly (readonly [Value, string])[];
  readonly onChoose: (value: Value) => void;
}

/**
 * The radio group hands back a plain string. The cast to Value is sound because each item's value
 * comes from the choices themselves.
 */
function Choices<Value extends string>({ label, value, choices, onChoose }: ChoicesProps<Value>) {
  return (
    <DropdownMenuRadioGroup aria-label={label} value={value} onValueChange={(chosen) => onChoose(chosen as Value)}>
      {choices.map(([choice, text]) => (
        <DropdownMenuRadioItem key={choice} value={choice}>
          {text}
        </DropdownMenuRadioItem>
      ))}
    </DropdownMenuRadioGroup>
  );
}

/**
 * Each item recolors through its own onSelect, where the color still has its precise type, so no
 * cast is needed as in Choices. The radio group's value only marks the current color, and the mark
 * moves once the group comes in with another one.
 */
function GroupColor({ group: { id, color: current } }: { readonly group: ThreadGroupView }) {
  const cache = useQueryClient();
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>Цвет</DropdownMenuSubTrigger>
      <DropdownMenuSubContent aria-labelledby={undefined} aria-label="Цвет группы">
        <DropdownMenuRadioGroup value={current}>
          {threadGroupColors.map((color) => (
            <DropdownMenuRadioItem key={color} value={color} onSelect={() => recolorGroup(cache, id, color)}>
              <ColorSwatch color={color} />
              {GROUP_COLOR_LABEL[color]}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  );
}
