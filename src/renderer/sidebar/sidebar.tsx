import { QueryClientProvider } from '@tanstack/react-query';
import SquarePen from 'lucide-react/icons/square-pen';
import { type ReactNode, useEffect, useState } from 'react';
import type { PublicEngineState } from '../../shared/engine-state.ts';
import { mergeClasses } from '../kit/merge-classes.ts';
import { keepFilesFresh } from '../library/library-queries.ts';
import { LiveProvider, useLiveStore } from '../live/live-provider.tsx';
import { engineIndicator } from '../shell/engine/engine-wording.ts';
import { CHORDS, chordLabel } from '../shortcuts/chords.ts';
import { createSidebarQueryClient } from '../state/query-client.ts';
import { keepTasksFresh } from '../tasks/task-queries.ts';
import { followEdits } from './edits/patch-threads.ts';
import { ChatList } from './list/chat-list.tsx';
import { keepListsFresh } from './queries/list-refresh.ts';
import { keepSessionsFresh } from './queries/local-sessions.ts';
import type { ChatTarget } from './rows/sidebar-row.ts';
import { ScreenButtons } from './screen-buttons.tsx';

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
  readonly onOpen: (target: ChatTarget) => void;
  readonly onNewChat: () => void;
  /** Stands at the bottom. */
  readonly account: ReactNode;
}

const NEW_CHAT_CHORD = chordLabel(CHORDS.newChat);

/** The person's way to every chat. */
export function Sidebar({ activeId, engine, onOpen, onNewChat, account }: SidebarProps) {
  const live = useLiveStore();
  useEffect(() => live.dispatch({ type: 'open', threadID: activeId }), [live, activeId]);

  return (
    <div className="flex h-full flex-col pt-12">
      <div className="px-2">
        <button
          type="button"
          aria-keyshortcuts={NEW_CHAT_CHORD.aria}
          onClick={onNewChat}
          className="flex h-9 w-full items-center gap-2.5 rounded-control px-2.5 text-left font-medium text-small hover:bg-border/50"
        >
          <SquarePen size={16} className="shrink-0" />
          <span className="flex-1 truncate">Новый чат</span>
          <span aria-hidden="true" className="text-caption text-muted-foreground">
            {NEW_CHAT_CHORD.hint}
          </span>
        </button>
        <ScreenButtons />
      </div>
      <ChatList activeId={activeId} engineReady={engine.status === 'ready'} onOpen={onOpen} />
      <EngineLine engine={engine} />
      <div className="px-2 pb-2">{account}</div>
    </div>
  );
}

/** What there is to say of the assistant while it isn't simply there. */
function EngineLine({ engine }: { engine: PublicEngineState }) {
  const indicator = engineIndicator(engine);
  return (
    <div role="status" className="px-4.5 text-small">
      {indicator && (
        <p className="flex items-center gap-2 py-1">
          <span
            className={mergeClasses(
              'size-2 shrink-0 rounded-full',
              indicator.kind === 'busy' ? 'animate-breathe bg-muted-foreground' : 'bg-destructive',
            )}
          />
          <span className={mergeClasses('truncate', indicator.kind === 'busy' && 'text-muted-foreground')}>
            {indicator.label}
          </span>
        </p>
      )}
    </div>
  );
}
