/*
 * Shows each state notice from the bridge as a toast, then passes it to keepStateNotice. The
 * subscription is made once for each mount and ends with it.
 */
import { useEffect } from 'react';
import type { StateNotice } from '../../../../shared/state-notice.ts';
import { toast } from '../../../kit/toast-store.ts';
import { bridge } from '../../../page-bridge.ts';
import { keepStateNotice } from '../../../skills/state-notices.ts';

/**
 * These kinds get the destructive look, others the default.
 */
const ALARMING: readonly StateNotice['kind'][] = ['box-lost', 'texts-unsaved'];

/** Tells what has changed at the server, wherever the person is. */
export function useServerNotices(): void {
  useEffect(() => {
    return bridge().chat.onStateNotice((notice) => {
      const { kind, title, body } = notice;
      toast({ title, description: body, variant: ALARMING.includes(kind) ? 'destructive' : 'default' });
      keepStateNotice(notice);
    });
  }, []);
}
