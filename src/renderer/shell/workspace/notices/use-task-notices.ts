/*
 * Turns task notices from the bridge into toasts and marks their chats unread unless they are
 * open. An expiring task offers to be extended, other kinds lead to the chat; how the extension
 * went is told in a second toast.
 */
import { useEffect } from 'react';
import type { TaskNotice } from '../../../../shared/task-board.ts';
import { isChatCovered } from '../../../cover/cover-store.ts';
import { toast } from '../../../kit/toast-store.ts';
import { useLiveStore } from '../../../live/live-provider.tsx';
import { bridge, refusalOf } from '../../../page-bridge.ts';

const EXTENDED = 'Задача продлена';
const EXTEND_FAILED = 'Не удалось продлить задачу. Попробуйте ещё раз в правой панели.';

/** Tells what the scheduled tasks do, in whichever chat. */
export function useTaskNotices(openChat: (chatId: string) => Promise<void>): void {
  const live = useLiveStore();
  useEffect(
    () =>
      bridge().chat.onTaskNotice((notice) => {
        const { kind, sessionID, heading, text } = notice;
        // Read when the notice comes, so switching chats needs no new subscription.
        const isOpen = live.state.live.openThread === sessionID;
        if (!isOpen) live.dispatch({ type: 'mark-unread', threadID: sessionID, unread: true });
        // What the task asks is before the person there.
        if (kind === 'awaiting-permission' && isOpen && !isChatCovered()) return;
        // An open chat that is covered still gets its toast.
        const action =
          kind === 'expiring'
            ? { label: 'Продлить', onClick: () => void extend(notice) }
            : { label: 'Открыть чат', onClick: () => void openChat(sessionID) };
        toast({ title: heading, description: text, action });
      }),
    [live, openChat],
  );
}

async function extend({ sessionID, taskId }: TaskNotice): Promise<void> {
  // A rejected call becomes an outcome too, so one check of ok covers both ways to fail.
  const outcome = await bridge()
    .chat.scheduledTaskCommand({ sessionID, id: taskId, command: 'extend' })
    .catch(refusalOf);
  toast(outcome.ok ? { title: EXTENDED } : { variant: 'destructive', title: EXTEND_FAILED });
}
