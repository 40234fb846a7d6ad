/*
 * Draws one section of the sidebar: its header, its rows in buckets, and what stands in for rows
 * while there are none. The section's id picks the stored view, the view shapes the request and
 * the rows, and these are split into buckets that are folded or not. The same split is published
 * to the shared order after each render, so walking along the rows follows what is drawn. The
 * ungrouped section does more than the others: it can't be folded, reports the connection, and
 * shows the loading and empty states.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { memo, useEffect, useLayoutEffect } from 'react';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { openAllChats } from '../../cover/cover-store.ts';
import { Button } from '../../kit/button.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { bridge } from '../../page-bridge.ts';
import { olderOnServer, useArchiveManyDialog } from '../list/archive-many-dialog.tsx';
import { MoreButton } from '../list/more-button.tsx';
import { useDraggedThread } from '../list/thread-drag.ts';
import type { VisibleOrder } from '../list/visible-order.ts';
import type { ListConnection } from '../queries/list-connection.ts';
import type { ThreadListRequest } from '../queries/server-threads.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { sectionView } from '../view/sidebar-view.ts';
import { useSidebarView } from '../view/sidebar-view-store.ts';
import { BucketBlock } from './bucket-block.tsx';
import { OLDER_BUCKET, olderThan, type RowBucket } from './bucket-rows.ts';
import { RolledUpStatus } from './rolled-up-status.tsx';
import { focusSectionHeader, HeaderButton, HeaderButtons, type NewChatIn, SectionHeader } from './section-header.tsx';
import type { GroupPlace } from './section-menu.tsx';
import { useDropTarget } from './use-drop-target.ts';
import { UNGROUPED_SECTION, useBuckets, useSectionRows } from './use-section-rows.ts';

/**
 * The id is also the key for the stored view, the published rows and the drop target, so it must
 * be unique among the sections.
 */
export interface SectionSpec {
  /** As the server names it. */
  readonly id: string;
  readonly title: string;
  /** Null for what is no group. */
  readonly place: GroupPlace | null;
}

export interface SectionInputs {
  readonly activeId: string | null;
  /**
   * Written to from layout effects, under the section's id; nothing here is drawn from it.
   */
  readonly order: VisibleOrder;
  /** The root chats of this device. */
  readonly local: readonly LocalSession[];
  readonly onNewChat: () => void;
  readonly onNewChatIn: NewChatIn;
}

interface SidebarSectionProps extends SectionInputs {
  readonly spec: SectionSpec;
  /** There is no chat anywhere. */
  readonly isAllEmpty: boolean;
  /**
   * Called by the ungrouped section alone.
   */
  readonly onConnection: (connection: ListConnection) => void;
}

/**
 * The memo compares props by identity, so a spec, a list of sessions or a callback made anew by
 * the parent renders the section again.
 */
export const SidebarSection = memo(function SidebarSection(props: SidebarSectionProps) {
  const { spec, activeId, order, local, isAllEmpty, onConnection, onNewChat, onNewChatIn } = props;
  const { id, title, place } = spec;
  const isChats = id === UNGROUPED_SECTION;
  // The selector returns the stored sections themselves, and they are wrapped only afterwards.
  // Wrapping them inside the selector would give a new object on each call.
  const view = sectionView({ sections: useSidebarView(({ sections }) => sections) }, id);
  const { rows, list, request, connection } = useSectionRows(id, view, local);
  const buckets = useBuckets(rows, { ...request, grouping: view.grouping }, activeId);
  // Reduced to a yes or no, as it only decides whether an empty pinned section is drawn.
  const isDragging = useDraggedThread() !== null;
  // Called whatever the grouping, as hooks must be. Without folders among the buckets it asks
  // nothing and gives an empty set.
  const foldersHere = useFoldersHere(buckets);

  // A stored fold is ignored for the ungrouped section.
  const collapsed = !isChats && view.collapsed;
  // A folded section counts all its buckets as folded, but their own folds stay stored and apply
  // again once it is unfolded.
  const isFolded = ({ key }: RowBucket) => collapsed || view.collapsedBuckets.includes(key);
  usePublishedRows(order, id, {
    shown: buckets.filter((bucket) => !isFolded(bucket)),
    folded: buckets.filter(isFolded),
  });
  // One section speaks for the column, so that several don't overwrite each other's report.
  useEffect(() => {
    if (isChats) onConnection(connection);
  }, [isChats, connection, onConnection]);

  // This return stands below all the hooks, whose order must not change between renders. While a
  // chat is dragged the empty section is drawn, or there would be nowhere to drop the first one to
  // pin.
  if (id === 'pinned' && rows.length === 0 && !isDragging) return null;
  // Until a first answer is there, an empty list means unknown rather than none, so neither the
  // offer of a first chat nor the drop hint may show.
  const isReceived = list.data !== undefined;

  return (
    <section aria-label={title} className="not-first:mt-2">
      <SectionHeader
        section={id}
        title={title}
        place={place}
        view={view}
        collapsed={collapsed}
        onNewChatIn={onNewChatIn}
      >
        {collapsed && <RolledUpStatus rows={rows} activeId={activeId} />}
      </SectionHeader>
      {!collapsed && (
        <>
          {isChats && isAllEmpty && isReceived && <EmptyList onNewChat={onNewChat} />}
          {place && isReceived && rows.length === 0 && !list.hasNextPage && <DropHint section={id} />}
          {buckets.map((bucket) => (
            <BucketBlock
              key={bucket.key}
              section={id}
              bucket={bucket}
              collapsed={isFolded(bucket)}
              activeId={activeId}
              showMeta={view.showMeta}
            >
              {view.grouping === 'date' && bucket.key === OLDER_BUCKET && (
                <ArchiveOlder section={id} rows={bucket.rows} isMore={list.hasNextPage} request={request} />
              )}
              {bucket.folder !== undefined && foldersHere.has(bucket.folder) && (
                <HeaderButtons>
                  <HeaderButton
                    label={`Новый чат в папке ${bucket.label}`}
                    hint="Новый чат в этой папке"
                    onPress={() => onNewChatIn(bucket.folder ?? null, place?.group.id ?? null)}
                  />
                </HeaderButtons>
              )}
            </BucketBlock>
          ))}
          {isChats && !isReceived && connection === 'online' && (
            <SkeletonRows headed={rows.length === 0 && view.grouping !== 'none'} />
          )}
          {list.hasNextPage && <MoreButton list={list} className="w-full justify-start" />}
          {isChats && (
            <Button size="small" onClick={openAllChats} className="w-full justify-start text-muted-foreground">
              Все чаты →
            </Button>
          )}
        </>
      )}
    </section>
  );
});

type Buckets = readonly RowBucket[];

/** Tells those who walk along the rows how they are drawn. */
function usePublishedRows(
  order: VisibleOrder,
  section: string,
  { shown, folded }: Record<'shown' | 'folded', Buckets>,
) {
  // Keeps the order of the buckets and of the rows in them, which is the order on screen.
  const rowsOf = (buckets: Buckets) => buckets.flatMap(({ rows }) => rows);
  // Has no dependency list on purpose: the lists are built anew on each render, and each render
  // publishes what it drew, before the browser paints.
  useLayoutEffect(() => order.publish(section, { shown: rowsOf(shown), folded: rowsOf(folded) }));
  // Kept apart from the publishing, so that the entry is dropped only when the section goes or its
  // key changes, not between two renders.
  useLayoutEffect(() => () => order.drop(section), [order, section]);
}

interface ArchiveOlderProps {
  readonly section: string;
  readonly rows: readonly SidebarRow[];
  /** The server has more than is listed. */
  readonly isMore: boolean;
  readonly request: ThreadListRequest;
}

/**
 * The age limit is computed inside the function passed to open, so it is taken when that function
 * runs and not when the button was drawn.
 */
function ArchiveOlder({ section, rows, isMore, request }: ArchiveOlderProps) {
  const { open, dialog } = useArchiveManyDialog();
  // The cleanup below runs when the dialog closes and also when this component goes while the
  // dialog is open. Either way the keyboard goes on at the section's header, and the list doesn't
  // jump.
  const isAsking = dialog !== null;
  // The button goes with the chats that it has archived.
  useEffect(
    () => (isAsking ? () => focusSectionHeader(section, { preventScroll: true }) : undefined),
    [isAsking, section],
  );
  // Rows without a server side don't count: of three rows, one of them only local, the button
  // names two.
  const count = rows.filter(({ server }) => server !== null).length;
  // With more pages to come the button stays even at zero, since older chats may be among them. It
  // then shows no number, as the total isn't known.
  if (count === 0 && !isMore) return null;
  return (
    <>
      <Button
        size="small"
        className="h-6 px-1 text-caption text-muted-foreground"
        onClick={() => open(() => olderOnServer(request, olderThan(Date.now())))}
      >
        {isMore ? 'Архивировать все' : `Архивировать все (${count})`}
      </Button>
      {dialog}
    </>
  );
}

/**
 * Half a minute, both for how long an answer counts as fresh and for how long an unused one is
 * kept.
 */
const FOLDERS_FRESH_MS = 30_000;

/** Those of the buckets' folders that are on this computer. */
function useFoldersHere(buckets: Buckets): ReadonlySet<string> {
  // Buckets without a folder drop out. Sorting makes the same folders give the same query key
  // however the buckets are ordered.
  const paths = buckets.flatMap(({ folder }) => folder ?? []).toSorted();
  // The previous answer stays while changed paths are being looked up, so that the buttons of
  // known folders don't blink.
  const { data } = useQuery({
    queryKey: ['sidebar', 'folders-here', paths],
    queryFn: () => bridge().chat.existingFolders(paths),
    enabled: paths.length > 0,
    staleTime: FOLDERS_FRESH_MS,
    gcTime: FOLDERS_FRESH_MS,
    placeholderData: keepPreviousData,
    refetchOnWindowFocus: false,
  });
  // Without data the set is empty, so no folder offers a new chat before it is known to exist.
  return new Set(data);
}

function EmptyList({ onNewChat }: { readonly onNewChat: () => void }) {
  return (
    <div className="flex flex-col items-start gap-2 px-2.5 py-1.5 text-small text-muted-foreground">
      Здесь появятся ваши чаты
      <Button look="outline" size="small" onClick={onNewChat}>
        Новый чат
      </Button>
    </div>
  );
}

/**
 * An empty group has no rows to aim at, so the hint is itself a drop target for the section.
 */
function DropHint({ section }: { readonly section: string }) {
  const { isOver, handlers } = useDropTarget(section);
  return (
    <p
      {...handlers}
      className={mergeClasses(
        'mx-2.5 flex h-8 items-center justify-center rounded-control border border-border border-dashed text-caption text-muted-foreground',
        isOver && 'border-primary bg-primary/10 text-foreground',
      )}
    >
      Перетащите чаты сюда
    </p>
  );
}

const SKELETON_ROWS = 7;

/** Each as high as the row that takes its place. */
function SkeletonRows({ headed }: { readonly headed: boolean }) {
  // The widths run from 55% to 89% without an obvious pattern: 55, 72, 89, 71, 88, 70, 87. When
  // headed, the padding leaves room for the bucket header that will stand above the first row.
  return (
    <div role="status" aria-label="Список чатов загружается" className={mergeClasses('animate-late', headed && 'pt-7')}>
      {Array.from({ length: SKELETON_ROWS }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all there is to them
        <div key={index} className="flex h-8 items-center px-2.5">
          <div className="h-3 rounded-full bg-border" style={{ width: `${55 + ((17 * index) % 35)}%` }} />
        </div>
      ))}
    </div>
  );
}
