import { memo, type PointerEvent } from 'react';
import { useLiveView } from '../../turn/live/live-provider.tsx';
import type { ChatTarget } from '../chat-target.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { openTargetOf } from './open-target-of.ts';
import { rowStatus } from './row-status.ts';
import { StatusMark } from './status-mark.tsx';

interface ChatRowProps {
  readonly row: SidebarRow;
  readonly open: boolean;
  /** Tab enters the list here. */
  readonly entry: boolean;
  readonly onOpen: (target: ChatTarget) => void;
  readonly onReach: (id: string) => void;
}

export const ChatRow = memo(function ChatRow({ row, open, entry, onOpen, onReach }: ChatRowProps) {
  const status = rowStatus({ live: useLiveView(row.id), serverUnread: row.serverUnread, open });
  return (
    <li>
      <button
        type="button"
        data-session-id={row.id}
        aria-current={open || undefined}
        tabIndex={entry ? 0 : -1}
        onClick={() => onOpen(openTargetOf(row))}
        onFocus={() => onReach(row.id)}
        className="flex h-8 w-full items-center gap-2 rounded-control px-2.5 text-left text-small -outline-offset-2 hover:bg-border/50 aria-current:bg-border aria-current:font-medium"
      >
        <span onPointerEnter={tellWhole} className="flex-1 truncate">
          {row.title}
        </span>
        <StatusMark status={status} />
      </button>
    </li>
  );
});

/** A title that is cut off can be read by resting on it. */
function tellWhole({ currentTarget }: PointerEvent<HTMLElement>): void {
  const { scrollWidth, clientWidth, textContent } = currentTarget;
  currentTarget.title = scrollWidth > clientWidth ? textContent : '';
}
