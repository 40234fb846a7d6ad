import { useEffect } from 'react';
import { toast } from '../../../kit/toast-store.ts';
import { bridge } from '../../../page-bridge.ts';
import { forgetStateNotices, keepStateNotice } from '../../../skills/state-notices.ts';

/** Tells what has changed at the server, wherever the person is. */
export function useServerNotices(): void {
  useEffect(() => {
    const stop = bridge().chat.onStateNotice((notice) => {
      const { kind, title, body } = notice;
      toast({ title, description: body, variant: kind === 'box-lost' ? 'destructive' : 'default' });
      keepStateNotice(notice);
    });
    return () => {
      stop();
      forgetStateNotices();
    };
  }, []);
}
