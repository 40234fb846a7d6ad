/*
 * A dropdown that moves the chosen chats into a group, into one yet to be made, or out of their
 * groups. Each entry first calls `onMove()` to get the mover and then hands the target to it, so
 * the chats are fixed at the moment an entry is picked.
 */
import { useQueryClient } from '@tanstack/react-query';
import FolderInput from 'lucide-react/icons/folder-input';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import { Button } from '../../kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../kit/dropdown-menu.tsx';
import { askNewGroup } from '../edits/group-edits.ts';
import { ColorSwatch } from '../groups/group-colors.ts';

const TITLE = 'Переместить в группу';

interface MoveMenuProps {
  readonly disabled: boolean;
  /**
   * Empty, it takes the separator away with it, and the menu begins with the entry for a new
   * group.
   */
  readonly groups: readonly ThreadGroupView[];
  /** One of the chosen chats is in a group. */
  readonly grouped: boolean;
  /** Gives what moves the chats that are chosen now; null takes them out of their groups. */
  readonly onMove: () => (group: ThreadGroupView | null) => void;
}

export function MoveMenu({ disabled, groups, grouped, onMove }: MoveMenuProps) {
  // Needed for the new group alone: `askNewGroup` gets the mover itself, so a call that comes
  // later still moves the chats chosen at the click.
  const cache = useQueryClient();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button size="small" disabled={disabled}>
          <FolderInput aria-hidden="true" size={14} />
          {TITLE}
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent aria-label={TITLE} className="max-w-72">
        {groups.map((group) => (
          <DropdownMenuItem key={group.id} onSelect={() => onMove()(group)}>
            <ColorSwatch color={group.color} />
            <span className="truncate">{group.name}</span>
          </DropdownMenuItem>
        ))}
        {groups.length > 0 && <DropdownMenuSeparator />}
        <DropdownMenuItem onSelect={() => askNewGroup(cache, onMove())}>Новая группа…</DropdownMenuItem>
        <DropdownMenuItem disabled={!grouped} onSelect={() => onMove()(null)}>
          Убрать из группы
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
