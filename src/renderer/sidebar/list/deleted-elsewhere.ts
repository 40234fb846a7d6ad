import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect, useEffectEvent } from 'react';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';
import { wasDeletedHere } from '../queries/deleted-here.ts';
import { cachedRow } from '../queries/edit-overlays.ts';
import { OPEN_THREAD_KEY } from '../queries/server-threads.ts';

/** What the server has of the open chat. One of this device may not have reached it yet. */
type AtServer = 'held' | 'deleted' | 'unknown';

/**
 * Notices that the open chat was deleted on another device. The server is asked for the chat itself: it may be in the
 * archive, or further down than lists are read.
 */
export function useDeletedElsewhere(openId: string | null, onGone: () => void): void {
  const cache = useQueryClient();
  const leave = useEffectEvent(onGone);

  const { data: atServer } = useQuery({
    queryKey: [...OPEN_THREAD_KEY, openId],
    async queryFn({ queryKey }): Promise<AtServer> {
      if (openId === null) return 'unknown';
      const isListed = cachedRow(cache, openId) !== null;
      const answer = await bridge().chat.probeThread(openId);
      if (answer.ok) return 'held';
      if (answer.reason !== 'not_found') throw new Error(answer.reason);
      const before = cache.getQueryData<AtServer>(queryKey) ?? 'unknown';
      return isListed || before !== 'unknown' ? 'deleted' : 'unknown';
    },
    enabled: openId !== null,
    refetchOnWindowFocus: false,
  });

  useEffect(
    () =>
      bridge().chat.onThreadRefused(({ threadId, code }) => {
        if (code === 'thread_deleted') cache.setQueryData<AtServer>([...OPEN_THREAD_KEY, threadId], 'deleted');
      }),
    [cache],
  );

  useEffect(() => {
    if (openId === null || atServer !== 'deleted' || wasDeletedHere(cache, openId)) return;
    toast({ title: 'Чат удалён на другом устройстве' });
    leave();
  }, [cache, openId, atServer]);
}
