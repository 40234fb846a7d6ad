/*
 * Draws one dropdown menu for whichever row the store of chat rows names as opened, at the point
 * where it was opened. The store's menu alone decides whether it is open; local state holds on to
 * the last one. Every choice, by click or by letter, goes through one function that closes the
 * menu and, a turn later, returns the focus and runs the action. An action without a function of
 * its own becomes a submenu of groups, whose choices take the same path.
 */
import { useQueryClient } from '@tanstack/react-query';
import { type KeyboardEvent, type RefObject, useState } from 'react';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import { THREAD_SECTION_GROUP_PREFIX } from '../../../contract/thread-section-prefixes.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '../../kit/dropdown-menu.tsx';
import { focusTaken } from '../../kit/focus-return.ts';
import { askNewGroup } from '../edits/group-edits.ts';
import { moveThreadInto, placedThread, takeOutOfGroup } from '../edits/thread-moves.ts';
import { ColorSwatch } from '../groups/group-colors.ts';
import { useThreadGroups } from '../queries/chat-groups.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { type OpenedMenu, useChatRows, useChatRowsState } from './chat-rows-store.ts';
import { type RowAction, useRowActions } from './row-actions.ts';
import type { RowFocus } from './row-focus.ts';

const TITLE = 'Действия с чатом';

interface RowMenuProps {
  /** Around all rows, with which the menu is scrolled. */
  readonly area: RefObject<HTMLElement | null>;
  readonly activeId: string | null;
  readonly focus: RowFocus;
}

/** The one menu of all rows. */
export function RowMenu(props: RowMenuProps) {
  const rows = useChatRows();
  const menu = useChatRowsState((state) => state.menu);
  // What closes is still seen for a moment.
  const [drawn, setDrawn] = useState({ menu, count: 0 });
  // Setting state during the render makes React render again at once, and the condition is false
  // by then, so this doesn't loop. A null menu leaves the last one drawn. The count serves as the
  // key: a menu opened on one row and then on another goes from 1 to 2, which mounts OpenRowMenu
  // afresh with its own place and way back for the focus.
  if (menu && menu !== drawn.menu) setDrawn({ menu, count: drawn.count + 1 });
  return (
    // It is there from the beginning: it has to know whether keys or the pointer have opened it.
    <DropdownMenu open={menu !== null} onOpenChange={rows.closeMenu}>
      {drawn.menu && <OpenRowMenu key={drawn.count} menu={drawn.menu} {...props} />}
    </DropdownMenu>
  );
}

interface OpenRowMenuProps extends RowMenuProps {
  readonly menu: OpenedMenu;
}

function OpenRowMenu({ menu, area, activeId, focus }: OpenRowMenuProps) {
  const { row, at, by } = menu;
  const rows = useChatRows();
  // The initializer runs once for each opened menu, so the way back is settled before an action
  // can change the list.
  const [returnFocus] = useState(() => focus.placeAt(row.id, by === 'button' ? '[data-row-menu]' : undefined));
  // The rectangle is measured from the viewport, while the anchor is positioned absolutely, so the
  // corner of the area is subtracted: a left of 300 in an area that begins at 40 becomes 260.
  // Without an area the point is taken as it is.
  const [place] = useState(() => {
    const { left = 0, top = 0 } = area.current?.getBoundingClientRect() ?? {};
    return { ...at, left: at.left - left, top: at.top - top };
  });
  const actions = useRowActions(row, row.id === activeId, focus);

  /** It runs from the row, which dialogs give the focus back to. */
  const choose = (run: () => void) => {
    rows.closeMenu();
    // The timer lets the closing of the menu be handled first. The focus goes back before the
    // action runs, so that whatever focus the action sets is not overridden afterwards.
    setTimeout(() => {
      returnFocus();
      run();
    });
  };
  const chooseByLetter = (press: KeyboardEvent) => {
    const { code, ctrlKey, metaKey, altKey, shiftKey, target, currentTarget } = press;
    // React passes key presses up from a submenu too, even when it is drawn elsewhere in the DOM.
    // There the nearest menu of the target isn't the one that listens, and the letter is left to
    // the submenu.
    const isInSubmenu = target instanceof Element && target.closest('[role="menu"]') !== currentTarget;
    if (isInSubmenu || ctrlKey || metaKey || altKey || shiftKey) return;
    // The code names the physical key, so letters work under a Russian layout as well. An action
    // without a letter is looked for as "Keyundefined", which no key gives; one without a function
    // does nothing here.
    const run = actions.find(({ letter }) => code === `Key${letter}`)?.run;
    if (!run) return;
    press.preventDefault();
    choose(run);
  };

  return (
    <>
      <DropdownMenuTrigger asChild>
        <span aria-hidden="true" style={place} className="pointer-events-none absolute" />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align={by === 'button' ? 'end' : 'start'}
        aria-labelledby={undefined}
        aria-label={TITLE}
        passesPresses
        onKeyDown={chooseByLetter}
        onInteractOutside={keepForOpener}
        onCloseAutoFocus={(event) => {
          // The trigger is a hidden span that is no use to the keyboard, so the menu's own return
          // of the focus is stopped. The row gets it instead, unless focusTaken reports that it
          // has gone elsewhere.
          event.preventDefault();
          if (!focusTaken()) returnFocus();
        }}
      >
        {actions.map((action) => (
          <ActionEntry key={action.id} {...{ action, row, choose, focus }} />
        ))}
      </DropdownMenuContent>
    </>
  );
}

/** The button that has opened the menu closes it by itself. */
function keepForOpener(event: Event): void {
  // If the menu closed on the press, the button's own click would find it closed and open it
  // again. Only a button within an element marked as open is spared; other presses outside close
  // the menu as usual.
  if (event.target instanceof Element && event.target.closest('[data-menu-open] [data-row-menu]'))
    event.preventDefault();
}

interface ActionEntryProps {
  readonly action: RowAction;
  readonly row: SidebarRow;
  readonly choose: (run: () => void) => void;
  readonly focus: RowFocus;
}

function ActionEntry({ action, row, choose, focus }: ActionEntryProps) {
  const { id, label, icon: Icon, letter, groupStart, destructive, run } = action;
  const mark = { 'data-row-action': id };
  // Only the choice of a group comes without a function: it opens a submenu instead of acting.
  if (!run) {
    return (
      <DropdownMenuSub>
        <DropdownMenuSubTrigger {...mark}>
          <Icon />
          {label}
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent aria-labelledby={undefined} aria-label={label} className="max-w-form">
          <GroupChoices {...{ row, choose, focus }} />
        </DropdownMenuSubContent>
      </DropdownMenuSub>
    );
  }
  return (
    <>
      {groupStart && <DropdownMenuSeparator />}
      <DropdownMenuItem
        {...mark}
        aria-keyshortcuts={letter}
        onSelect={() => choose(run)}
        className={destructive ? 'text-destructive [&>svg]:text-destructive' : ''}
      >
        <Icon />
        {label}
        {letter && (
          <span aria-hidden="true" className="ml-auto pl-6 text-caption text-muted-foreground">
            {letter}
          </span>
        )}
      </DropdownMenuItem>
    </>
  );
}

function GroupChoices({ row, choose, focus }: Omit<ActionEntryProps, 'action'>) {
  const cache = useQueryClient();
  const { groups } = useThreadGroups();
  const thread = placedThread(cache, row);
  // Moves take the id of a section, not of a group, hence the prefix. The radio values have the
  // same form, so the chat's present group matches its item.
  const idOf = (group: string) => THREAD_SECTION_GROUP_PREFIX + group;
  // Serves both an existing group and one just made through askNewGroup. The focus follows the row
  // after the move, since the row may then stand in another section.
  const moveTo = ({ id }: ThreadGroupView) => {
    moveThreadInto(cache, thread, idOf(id));
    focus.follow(row.id);
  };
  return (
    <>
      <DropdownMenuRadioGroup value={thread.groupId === null ? '' : idOf(thread.groupId)}>
        {groups.map((group) => (
          <DropdownMenuRadioItem
            key={group.id}
            value={idOf(group.id)}
            data-row-choice={idOf(group.id)}
            onSelect={() => choose(() => moveTo(group))}
          >
            <ColorSwatch color={group.color} />
            <span className="truncate">{group.name}</span>
          </DropdownMenuRadioItem>
        ))}
      </DropdownMenuRadioGroup>
      {groups.length > 0 && <DropdownMenuSeparator />}
      <DropdownMenuItem data-row-choice="new-group" onSelect={() => choose(() => askNewGroup(cache, moveTo))}>
        Новая группа…
      </DropdownMenuItem>
      {thread.groupId !== null && (
        <DropdownMenuItem
          data-row-choice="leave-group"
          onSelect={() =>
            choose(() => {
              takeOutOfGroup(cache, thread);
              focus.follow(row.id);
            })
          }
        >
          Убрать из группы
        </DropdownMenuItem>
      )}
    </>
  );
}
