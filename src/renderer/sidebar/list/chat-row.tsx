/*
 * Draws one chat as a list item with its title, marks and menu button, and turns clicks, drags and
 * the context menu into calls on the store that the list's rows share. The row keeps no state of
 * its own: whether it is being renamed, has its menu open or is the Tab entry is selected from
 * that store by its id. Its status combines the live view with the server's unread mark, and its
 * badge comes from the row and the own device. The menu and the title field are not drawn here;
 * the row only reports where the menu should open.
 */
import { useQueryClient } from '@tanstack/react-query';
import type { LucideIcon } from 'lucide-react';
import CloudOff from 'lucide-react/icons/cloud-off';
import Eye from 'lucide-react/icons/eye';
import Laptop from 'lucide-react/icons/laptop';
import { type DragEvent, type MouseEvent, memo } from 'react';
import { useLiveView } from '../../live/live-provider.tsx';
import { placedThread } from '../edits/thread-moves.ts';
import { useWaitingForServer } from '../queries/pending-pages.ts';
import { badgeLabel, type RowBadge, rowBadge } from '../rows/row-badge.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { useChatRows, useChatRowsState } from './chat-rows-store.ts';
import { rowStatus, statusLabel } from './row-status.ts';
import { StatusGlyph } from './status-glyph.tsx';
import { beginThreadDrag, THREAD_DRAG_TYPE } from './thread-drag.ts';

interface ChatRowProps {
  readonly row: SidebarRow;
  /** The chat is open. */
  readonly active: boolean;
  /** Chats of other devices tell which one it is. */
  readonly showMeta?: boolean;
}

/** One chat of a list. Stands inside a `ChatRowsScope`, which has the menu and the hints of all rows. */
export const ChatRow = memo(function ChatRow({ row, active, showMeta = true }: ChatRowProps) {
  const cache = useQueryClient();
  const rows = useChatRows();
  // Each of these selectors answers for this row alone, so when another chat's menu opens or its
  // title is edited, the selected value stays equal.
  const renaming = useChatRowsState((state) => state.renaming?.session.id === row.id);
  const menuOpen = useChatRowsState(({ menu }) => menu?.row.id === row.id);
  const entry = useChatRowsState(({ entry }) => entry === row.id);
  const tasks = useChatRowsState(({ taskCounts }) => taskCounts.get(row.id) ?? 0);
  const badge = useBadge(row);
  const live = useLiveView(row.id);
  // A chat without a local session passes null as its live view, yet the hook is called for it
  // just the same, since hooks can't be conditional.
  const status = rowStatus({ live: row.local && live, serverUnread: row.serverUnread, open: active });
  const label = statusLabel(status, live.permissionKind);
  /** The menu's button takes room only while it is seen, and moves no mark of the row when it comes. */
  const behindButton = status.kind === 'idle' ? 'order-last' : '';
  // Stands after the hooks, whose number must not change between renders. The empty item keeps the
  // row's height, so the list doesn't jump, and bears a CSS anchor name by which an element drawn
  // elsewhere can be placed on it.
  if (renaming) return <li className="h-8 [anchor-name:--renamed-chat]" />;

  // Replaces the browser's own context menu. A pointer has no size, hence the zero width and
  // height.
  const openMenu = (event: MouseEvent) => {
    event.preventDefault();
    rows.openMenu({ row, by: 'pointer', at: { left: event.clientX, top: event.clientY, width: 0, height: 0 } });
  };
  const toggleMenu = (event: MouseEvent<HTMLElement>) => {
    // A click on the item opens the chat, so one on the menu's button must not bubble up to it.
    event.stopPropagation();
    if (menuOpen) return rows.closeMenu();
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
    rows.openMenu({ row, by: 'button', at: { left, top, width, height } });
  };
  // The id travels under a type of its own, by which a drop target can tell a chat from other
  // things dragged. Until the drop, browsers show a target only the types and not the data; the
  // placed thread is handed over separately.
  const drag = ({ dataTransfer }: DragEvent) => {
    dataTransfer.setData(THREAD_DRAG_TYPE, row.id);
    dataTransfer.effectAllowed = 'move';
    beginThreadDrag(placedThread(cache, row));
  };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the title is a button, whose clicks arrive here too
    <li
      data-row={row.id}
      data-active={active || undefined}
      data-menu-open={menuOpen || undefined}
      draggable
      onDragStart={drag}
      onClick={() => rows.open(row)}
      onContextMenu={openMenu}
      className="group flex h-8 cursor-pointer items-center gap-1.5 rounded-control pr-1 text-small hover:bg-border/50 data-active:font-medium data-menu-open:bg-border/50 group-not-data-covered/chats:data-active:bg-border"
    >
      <button
        ref={rows.titleDrawn}
        type="button"
        data-session-id={row.id}
        data-read-only={!row.local || undefined}
        aria-current={active || undefined}
        aria-description={status.kind === 'idle' ? undefined : label}
        tabIndex={entry ? 0 : -1}
        onDoubleClick={() => rows.beginRenaming(row)}
        className="h-full min-w-0 flex-1 truncate rounded-control pl-2.5 text-left -outline-offset-2"
      >
        {row.title}
      </button>
      {tasks > 0 && (
        <span
          role="img"
          aria-label={`Задач по расписанию: ${tasks}`}
          data-hint="Задачи по расписанию"
          className={`shrink-0 text-caption text-muted-foreground group-data-active:text-foreground ${behindButton}`}
        >
          ◷ {tasks}
        </span>
      )}
      {badge && (showMeta || badge.kind !== 'device') && <Badge badge={badge} className={behindButton} />}
      <span
        className={`grid h-6 shrink-0 grid-cols-[1.5rem] justify-end *:col-start-1 *:row-start-1 group-hover:w-6 group-has-focus-visible:w-6 group-data-menu-open:w-6 ${status.kind === 'idle' ? 'w-0' : 'w-6'}`}
      >
        {status.kind !== 'idle' && (
          <span
            role="img"
            aria-label={label}
            data-status={status.kind}
            className="pointer-events-none grid place-items-center group-hover:opacity-0 group-has-focus-visible:opacity-0 group-data-menu-open:opacity-0"
          >
            <StatusGlyph status={status} />
          </span>
        )}
        {/* Its dots are a background: of an icon's elements a long list would have thousands. */}
        <button
          type="button"
          data-row-menu
          data-hint="Ещё"
          aria-label="Действия с чатом"
          aria-haspopup="menu"
          aria-expanded={menuOpen}
          tabIndex={entry ? 0 : -1}
          onClick={toggleMenu}
          className="rounded-control bg-[radial-gradient(circle,currentcolor_1.25px,transparent_1.75px)] bg-size-[5px_100%] bg-clip-content bg-origin-content px-[4.5px] text-muted-foreground opacity-0 -outline-offset-2 hover:text-foreground group-hover:opacity-100 group-has-focus-visible:opacity-100 group-data-menu-open:opacity-100"
        />
      </span>
    </li>
  );
});

const UNSYNCED: RowBadge = { kind: 'unsynced' };

/**
 * What `rowBadge` finds goes first, and the unsynced mark fills in only when it finds nothing. The
 * flag given to `useWaitingForServer` is true for a chat that has a local session but no server
 * thread.
 */
function useBadge(row: SidebarRow): RowBadge | null {
  const ownDevice = useChatRowsState((state) => state.ownDevice);
  const waits = useWaitingForServer(row.id, row.local !== null && row.server === null);
  return rowBadge(row, ownDevice) ?? (waits ? UNSYNCED : null);
}

/**
 * The record has to name each kind, so a new kind of badge fails type checking until it has an
 * icon.
 */
export const BADGE_ICONS: Readonly<Record<RowBadge['kind'], LucideIcon>> = {
  device: Laptop,
  'read-only': Eye,
  unsynced: CloudOff,
};

/**
 * The label sits on the span and the icon is hidden from assistive technology, so the badge is
 * announced once.
 */
function Badge({ badge, className }: { readonly badge: RowBadge; readonly className: string }) {
  const Icon = BADGE_ICONS[badge.kind];
  const label = badgeLabel(badge);
  return (
    <span role="img" aria-label={label} data-hint={label} className={`shrink-0 text-muted-foreground ${className}`}>
      <Icon aria-hidden="true" size={14} />
    </span>
  );
}
