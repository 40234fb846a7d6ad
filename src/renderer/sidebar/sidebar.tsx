import { QueryClientProvider, useQuery } from '@tanstack/react-query';
import { type ReactNode, useEffect, useState } from 'react';
import type { LocalSession } from '../../shared/engine-session.ts';
import type { PublicEngineState } from '../../shared/engine-state.ts';
import { useOpenCover } from '../cover/cover-store.ts';
import { Button } from '../kit/button.tsx';
import { keepFilesFresh } from '../library/library-queries.ts';
import { LiveProvider, useLiveStore } from '../live/live-provider.tsx';
import { useSelected } from '../state/observable.ts';
import { createSidebarQueryClient } from '../state/query-client.ts';
import { keepTasksFresh } from '../tasks/task-queries.ts';
import { ColumnButtons } from './column-buttons.tsx';
import { followEdits } from './edits/patch-threads.ts';
import { NewGroupDialogHost } from './groups/new-group-dialog.tsx';
import { ChatChords } from './list/chat-chords.ts';
import { ChatRowsScope } from './list/chat-rows.tsx';
import { useDeletedElsewhere } from './list/deleted-elsewhere.ts';
import { useReadOnOpen } from './list/read-on-open.ts';
import { createVisibleOrder, foldedRows, visibleRows } from './list/visible-order.ts';
import { PresetNavButtons } from './preset-nav-buttons.tsx';
import { keepListsFresh } from './queries/list-refresh.ts';
import { keepSessionsFresh, localSessionsQuery, rootSessions } from './queries/local-sessions.ts';
import type { OpenTarget } from './rows/sidebar-row.ts';
import { SidebarSections } from './sections/sidebar-sections.tsx';

/** Around all that a signed-in person sees. Who signs in next begins with nothing of theirs. */
export function SidebarScope({ children }: { readonly children: ReactNode }) {
  const [cache] = useState(createSidebarQueryClient);
  useEffect(() => {
    const ends = [
      ...[keepSessionsFresh(cache), keepListsFresh(cache), followEdits(cache)],
      ...[keepTasksFresh(cache), keepFilesFresh(cache)],
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [cache]);
  return (
    <QueryClientProvider client={cache}>
      <LiveProvider>{children}</LiveProvider>
    </QueryClientProvider>
  );
}

interface SidebarProps {
  /** The chat that is open or opening, if lists know it: they know nothing of drafts and temporary chats. */
  readonly activeId: string | null;
  readonly engine: PublicEngineState;
  readonly onOpen: (target: OpenTarget) => void;
  readonly newChatWaits?: boolean;
  readonly onNewChat: () => void;
  readonly onOpenPreset: (presetId: string) => void;
  /** With a folder to work in, or in a group. */
  readonly onNewChatIn: (folder: string | null, groupId: string | null) => void;
  /** The open chat was deleted on another device. */
  readonly onActiveGone: () => void;
  /** Stands at the bottom. */
  readonly footer: ReactNode;
}

/** The person's way to every chat. It goes on while it is hidden: its keys work, and the open chat is watched. */
export function Sidebar({ activeId, engine, newChatWaits = false, footer, onActiveGone, ...actions }: SidebarProps) {
  const { onOpen, onNewChat, onNewChatIn, onOpenPreset } = actions;
  const [order] = useState(createVisibleOrder);
  const isEmpty = useSelected(order, (state) => visibleRows(state).length + foldedRows(state).length === 0);
  const { data, isLoadingError, refetch } = useQuery({
    ...localSessionsQuery(useLiveStore()),
    select: rootSessions,
    // Those known from before stay while the engine is away.
    enabled: engine.status === 'ready',
  });
  const local = data ?? NONE;
  const isCovered = useOpenCover() !== null;
  useReadOnOpen(activeId);
  useDeletedElsewhere(activeId, onActiveGone);

  return (
    <div className="flex h-full flex-col pt-12">
      <ColumnButtons local={local} newChatWaits={newChatWaits} onNewChat={onNewChat} />
      <PresetNavButtons onOpen={onOpenPreset} />
      <nav
        aria-label="Чаты"
        data-covered={isCovered || undefined}
        className="group/chats mt-2 min-h-0 flex-1 scroll-py-2 overflow-y-auto mask-b-from-[calc(100%-0.5rem)] px-2 pt-1 pb-3 [container-type:scroll-state]"
      >
        {/* Above it the buttons stay while the list is scrolled. */}
        <div
          aria-hidden="true"
          className="sticky -top-1 z-10 -mx-2 -mt-1 mb-1 h-px bg-border opacity-0 [@container_scroll-state(scrollable:top)]:opacity-100"
        />
        {isLoadingError && (
          <div role="alert" className="flex flex-col items-start gap-2 px-2.5 pt-1.5 pb-3 text-small">
            Не удалось прочитать чаты
            <Button look="outline" size="small" onClick={() => void refetch()}>
              Повторить
            </Button>
          </div>
        )}
        {/* It isn't known yet that there are none. */}
        <div hidden={isLoadingError && isEmpty}>
          <ChatRowsScope activeId={activeId} order={order} onOpen={onOpen} onNewChat={onNewChat}>
            <ChatChords order={order} activeId={activeId} />
            <SidebarSections
              activeId={activeId}
              order={order}
              local={local}
              onNewChat={onNewChat}
              onNewChatIn={onNewChatIn}
            />
          </ChatRowsScope>
        </div>
      </nav>
      <NewGroupDialogHost />
      {footer}
    </div>
  );
}

const NONE: readonly LocalSession[] = [];
