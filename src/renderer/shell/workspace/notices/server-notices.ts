import { useEffect } from 'react';
import { toast } from '../../../kit/toast-store.ts';
import { bridge } from '../../../page-bridge.ts';
import { keepStateNotice } from '../../../skills/state-notices.ts';

/** Tells what has changed at the server, wherever the person is. */
export function useServerNotices(): void {
  useEffect(() => {
    return bridge().chat.onStateNotice((notice) => {
      const { kind, title, body } = notice;
      toast({ title, description: body, variant: kind === 'box-lost' ? 'destructive' : 'default' });
      keepStateNotice(notice);
    });
  }, []);
}
