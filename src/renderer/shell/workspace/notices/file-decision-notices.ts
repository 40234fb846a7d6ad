/*
 * Keeps one toast for each chat that has a file decision waiting and isn't open. Each change in
 * the live store compares those chats with the toasts held in a map, dismisses what is no longer
 * due and shows what is new.
 */
import { useEffect } from 'react';
import { toast } from '../../../kit/toast-store.ts';
import { useLiveStore } from '../../../live/live-provider.tsx';

/** Leads to each message that can't go before the person decides about its files, once its chat isn't open. */
export function useFileDecisionNotices(openChat: (chatId: string) => Promise<void>): void {
  const live = useLiveStore();
  useEffect(() => {
    const notices = new Map<string, ReturnType<typeof toast>>();
    const look = () => {
      const { fileDecisions, openThread } = live.state.live;
      const unseen = fileDecisions.filter((sessionID) => sessionID !== openThread);
      for (const [sessionID, notice] of notices) {
        if (unseen.includes(sessionID)) continue;
        notice.dismiss();
        // Once forgotten, the chat can get a new toast if it is left undecided again.
        notices.delete(sessionID);
      }
      for (const sessionID of unseen) {
        if (!notices.has(sessionID)) notices.set(sessionID, tellOf(sessionID, openChat));
      }
    };
    // Covers decisions that were waiting before the subscription.
    look();
    const stop = live.subscribe(look);
    return () => {
      stop();
      // The map ends with this effect, so a rerun would show the same toasts twice.
      for (const notice of notices.values()) notice.dismiss();
    };
  }, [live, openChat]);
}

const tellOf = (sessionID: string, openChat: (chatId: string) => Promise<void>) =>
  toast({
    title: 'Сообщение ждёт вас',
    description: 'Решите, как быть с файлами.',
    action: { label: 'Открыть чат', onClick: () => void openChat(sessionID) },
  });
