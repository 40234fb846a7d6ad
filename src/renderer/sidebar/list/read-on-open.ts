import { useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import { turnStatusOf } from '../../../shared/engine-event.ts';
import { engineEventHub } from '../../engine/engine-event-hub.ts';
import { useLiveStore } from '../../live/live-provider.tsx';
import { threadOf } from '../../live/live-state.ts';
import { patchThreads } from '../edits/patch-threads.ts';
import { cachedRow } from '../queries/edit-overlays.ts';

/** So long the person looks at a chat before it counts as read. */
const READ_SETTLE_MS = 1000;

/** Tells the lists which chat is open, and the server that the person has read it. */
export function useReadOnOpen(openId: string | null): void {
  const cache = useQueryClient();
  const live = useLiveStore();

  useEffect(() => {
    const wasUnread = openId !== null && threadOf(live.state.live, openId).localUnread;
    live.dispatch({ type: 'open', threadID: openId });
    if (openId === null) return;

    const markRead = () => {
      void patchThreads(cache, { ids: [openId], patch: { read: true }, failure: null });
    };
    let timer = setTimeout(() => {
      if (wasUnread || cachedRow(cache, openId)?.unread) markRead();
    }, READ_SETTLE_MS);
    const stop = engineEventHub().subscribe((event) => {
      if (event.sessionID !== openId || turnStatusOf(event) !== 'idle') return;
      clearTimeout(timer);
      timer = setTimeout(markRead, READ_SETTLE_MS);
    });
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [cache, live, openId]);
}
