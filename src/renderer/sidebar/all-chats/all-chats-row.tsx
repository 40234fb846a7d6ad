/*
 * Draws one chat in the list of all chats: a checkbox, a status glyph, the title, its badges and
 * its time. The row reads its own selection and live state from stores, while the rest comes in as
 * props, so `memo` can skip it when the change concerns other rows. Presses go out through
 * `onPick` for the title and `onToggle` for the checkbox, both with the state of Shift; what a
 * press means is decided by the caller.
 */
import { memo, useSyncExternalStore } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { useLiveView } from '../../live/live-provider.tsx';
import { readClock, subscribeToClock } from '../../state/now.ts';
import { useSelected } from '../../state/observable.ts';
import { shortRelativeTime } from '../../wording/relative-time.ts';
import { BADGE_ICONS } from '../list/chat-row.tsx';
import { rowStatus, statusLabel } from '../list/row-status.ts';
import { StatusGlyph } from '../list/status-glyph.tsx';
import { badgeLabel, type RowBadge, rowBadge } from '../rows/row-badge.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { ArchivedBadge } from '../search/palette-items.tsx';
import type { Choosing } from './chat-selection.ts';

interface AllChatsRowProps {
  readonly row: SidebarRow;
  readonly active: boolean;
  /** Whether the person is choosing chats, so that a press chooses. */
  readonly selecting: boolean;
  /**
   * The shared store itself, not its current state: passing the selection as a prop would redraw
   * all rows on each change.
   */
  readonly choosing: Choosing;
  readonly ownDevice: string | null;
  /** What its time tells. */
  readonly at: number;
  /** The name of its group. */
  readonly group: string | null;
  /**
   * A click with `detail` 2 or more doesn't get here, while one made with the keyboard has
   * `detail` 0 and does.
   */
  readonly onPick: (row: SidebarRow, shift: boolean) => void;
  /**
   * React raises a checkbox's `onChange` from the native click, which is where the state of Shift
   * is read.
   */
  readonly onToggle: (row: SidebarRow, shift: boolean) => void;
}

/**
 * For `memo` to help, both callbacks must keep their identity between renders of the list.
 */
export const AllChatsRow = memo(function AllChatsRow(props: AllChatsRowProps) {
  const { row, active, selecting, choosing, ownDevice, at, group, onPick, onToggle } = props;
  const { id, title, local, server, serverUnread } = row;
  // Selects a boolean rather than the set, so the value stays equal when other chats are switched.
  const selected = useSelected(choosing, ({ selection }) => selection.ids.has(id));
  const live = useLiveView(id);
  // Live state counts only for a chat that is also local; otherwise a falsy value goes in its
  // place.
  const status = rowStatus({ live: local && live, serverUnread, open: active });
  const badge = rowBadge(row, ownDevice);
  // The title button's `after` layer covers the whole row, so a press beside the title picks the
  // chat too; `z-10` keeps the checkbox above that layer. The checkbox is hidden by opacity alone,
  // so it can still be reached with Tab and then shows itself.
  return (
    <li
      data-selected={selected || undefined}
      // A range is chosen, not a piece of text.
      onMouseDown={(event) => event.shiftKey && event.preventDefault()}
      className="group/row relative flex h-10 items-center gap-2.5 rounded-control px-2.5 [contain-intrinsic-size:auto_2.5rem] [content-visibility:auto] hover:bg-muted/60 data-selected:bg-muted"
    >
      <input
        type="checkbox"
        aria-label={`Выбрать «${title}»`}
        checked={selected}
        onChange={({ nativeEvent }) => onToggle(row, nativeEvent instanceof MouseEvent && nativeEvent.shiftKey)}
        className={mergeClasses(
          'z-10 size-4 shrink-0 accent-primary',
          !selecting && 'opacity-0 group-hover/row:opacity-100 focus-visible:opacity-100',
        )}
      />
      <span
        role="img"
        title={statusLabel(status, live.permissionKind)}
        data-status={status.kind}
        className="grid size-4 shrink-0 place-items-center"
      >
        <StatusGlyph status={status} />
      </span>
      <button
        type="button"
        aria-current={active || undefined}
        // The second half of a double press may have been meant for a dialog that is gone.
        onClick={({ shiftKey, detail }) => detail < 2 && onPick(row, shiftKey)}
        className="min-w-0 flex-1 truncate text-left outline-none after:absolute after:inset-0 after:rounded-control focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-primary aria-current:font-medium"
      >
        {title}
      </button>
      {group !== null && (
        <span className="max-w-36 shrink-0 truncate rounded-[0.4em] bg-muted px-1.5 text-caption text-muted-foreground group-data-selected/row:bg-card">
          {group}
        </span>
      )}
      {server?.archived_at != null && <ArchivedBadge />}
      {badge && <Badge badge={badge} />}
      <RowTime at={at} />
    </li>
  );
});

function Badge({ badge }: { readonly badge: RowBadge }) {
  const label = badgeLabel(badge);
  const Icon = BADGE_ICONS[badge.kind];
  // The icon is hidden from assistive technology and the wrapper carries the name, so the label is
  // announced once.
  return (
    <span role="img" aria-label={label} title={label} className="relative shrink-0 text-muted-foreground">
      <Icon aria-hidden="true" size={14} />
    </span>
  );
}

function RowTime({ at }: { readonly at: number }) {
  // The snapshot is the finished text, and React compares it by value: a tick of the clock redraws
  // the row only when the wording changes. A time of 0 or less gives no text.
  const told = useSyncExternalStore(subscribeToClock, () => (at > 0 ? shortRelativeTime(at, readClock()) : ''));
  return (
    <time className="w-22 shrink-0 text-right whitespace-nowrap text-caption text-muted-foreground tabular-nums">
      {told}
    </time>
  );
}
