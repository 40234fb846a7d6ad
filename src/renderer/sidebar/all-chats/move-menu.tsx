import { useQueryClient } from '@tanstack/react-query';
import FolderInput from 'lucide-react/icons/folder-input';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import type { ThreadGroupColor } from '../../../contract/thread-limits.ts';
import { Button } from '../../kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../kit/dropdown-menu.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { askNewGroup } from '../edits/thread-groups.ts';

const TITLE = 'Переместить в группу';

interface MoveMenuProps {
  readonly disabled: boolean;
  readonly groups: readonly ThreadGroupView[];
  /** One of the chosen chats is in a group. */
  readonly grouped: boolean;
  /** Gives what moves the chats that are chosen now; null takes them out of their groups. */
  readonly onMove: () => (group: ThreadGroupView | null) => void;
}

export function MoveMenu({ disabled, groups, grouped, onMove }: MoveMenuProps) {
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
            <span aria-hidden="true" className={mergeClasses('size-2 shrink-0 rounded-full', DOTS[group.color])} />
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

const DOTS: Readonly<Record<ThreadGroupColor, string>> = {
  gray: 'bg-muted-foreground',
  red: 'bg-destructive',
  orange: 'bg-attention',
  green: 'bg-positive',
  blue: 'bg-news',
  purple: 'bg-temporary',
};
