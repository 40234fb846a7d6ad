/*
 * Draws one bucket of a sidebar section: a heading that folds it, and its chats below. The folded
 * state comes in as a prop and is changed through the sidebar's view store, so the block holds
 * none itself. While folded, a rolled-up status stands in for the hidden rows.
 */
import { memo, type ReactNode, useDeferredValue } from 'react';
import { shownName } from '../../../shared/hidden-characters.ts';
import { Chevron } from '../../kit/chevron.tsx';
import { ChatRow } from '../list/chat-row.tsx';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { sidebarView } from '../view/sidebar-view-store.ts';
import type { RowBucket } from './bucket-rows.ts';
import { RolledUpStatus } from './rolled-up-status.tsx';

interface BucketRowsProps {
  readonly rows: readonly SidebarRow[];
  readonly activeId: string | null;
  readonly showMeta: boolean;
}

interface BucketBlockProps extends Omit<BucketRowsProps, 'rows'> {
  readonly section: string;
  /**
   * Its key, together with the section, is what the folded state is stored under.
   */
  readonly bucket: RowBucket;
  readonly collapsed: boolean;
  /** Stands beside the heading. */
  readonly children: ReactNode;
}

export function BucketBlock({ section, bucket, collapsed, activeId, showMeta, children }: BucketBlockProps) {
  const { key, label, rows, folder } = bucket;
  // Without a label there is nothing to press, so the rows are drawn whatever the collapsed prop
  // says, and the children are not shown.
  if (label === null) return <BucketRows rows={rows} activeId={activeId} showMeta={showMeta} />;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div role="group" aria-label={label}>
      <div className="group/header flex h-7 items-center gap-0.5 pr-1">
        <button
          type="button"
          title={folder && shownName(folder)}
          aria-expanded={!collapsed}
          onClick={() => sidebarView().setBucketCollapsed(section, key, !collapsed)}
          className="flex h-full min-w-0 flex-1 items-center gap-1.5 rounded-control px-2.5 text-caption text-muted-foreground -outline-offset-2 hover:text-foreground"
        >
          <span className="truncate">{label}</span>
          <Chevron open={!collapsed} />
          <span className="h-px flex-1 bg-border" />
        </button>
        {collapsed && <RolledUpStatus rows={rows} activeId={activeId} />}
        {children}
      </div>
      {!collapsed && <BucketRows rows={rows} activeId={activeId} showMeta={showMeta} />}
    </div>
  );
}

/** More than a window shows: the others follow while the person looks at these. */
const AT_ONCE = 60;

/**
 * The memo compares props by identity: a new array with the same rows still draws the list again.
 */
const BucketRows = memo(function BucketRows({ rows, activeId, showMeta }: BucketRowsProps) {
  // False in the first render and true in a deferred one right after. With 200 rows, 60 are drawn
  // at once and the other 140 follow without blocking input. Unfolding mounts the list anew, so it
  // goes through both steps again.
  const isWhole = useDeferredValue(true, false);
  return (
    <ul>
      {(isWhole ? rows : rows.slice(0, AT_ONCE)).map((row) => (
        <ChatRow key={row.id} row={row} active={row.id === activeId} showMeta={showMeta} />
      ))}
    </ul>
  );
});
