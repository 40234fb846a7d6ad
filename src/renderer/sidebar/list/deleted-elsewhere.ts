import { useQueryClient } from '@tanstack/react-query';
import { useEffect, useEffectEvent } from 'react';
import { toast } from '../../kit/toast-store.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { pendingEditsOf } from '../edits/pending-edits.ts';
import { wasDeletedHere } from '../queries/deleted-here.ts';
import { foldedRows, type VisibleOrder, visibleRows } from './visible-order.ts';

/** Notices that the open chat was deleted on another device. */
export function useDeletedElsewhere(order: VisibleOrder, openId: string | null, onGone: () => void): void {
  const cache = useQueryClient();
  const leave = useEffectEvent(onGone);

  useEffect(() => {
    if (openId === null) return;
    let isWatching = true;
    /** The server had it when the lists last did. */
    let wasServed = false;

    const tell = () => {
      if (!isWatching || wasDeletedHere(cache, openId)) return;
      isWatching = false;
      toast({ title: 'Чат удалён на другом устройстве' });
      leave();
    };
    const look = () => {
      const row = [...visibleRows(order.state), ...foldedRows(order.state)].find(({ id }) => id === openId);
      if (row) {
        wasServed = row.server !== null;
        return;
      }
      if (!wasServed || wasDeletedHere(cache, openId)) return;
      wasServed = false;
      if (!pendingEditsOf(cache).state.entries.has(openId)) void ask();
    };
    /** It may also be in the archive, or further down than lists were read. */
    const ask = async () => {
      const answer = await bridge().chat.probeThread(openId).catch(refusalOf);
      if (!answer.ok && answer.reason === 'not_found') tell();
    };

    look();
    const ends = [
      order.subscribe(look),
      bridge().chat.onThreadRefused(({ threadId, code }) => {
        if (threadId === openId && code === 'thread_deleted') tell();
      }),
    ];
    return () => {
      isWatching = false;
      for (const end of ends) end();
    };
  }, [cache, order, openId]);
}
