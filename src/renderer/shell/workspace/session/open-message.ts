import { type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import { flushSync } from 'react-dom';
import { success } from '../../../../shared/result.ts';
import { closeCover } from '../../../cover/cover-store.ts';
import { toast } from '../../../kit/toast-store.ts';
import { useReducedMotion } from '../../../kit/use-media-query.ts';
import { bridge, refusalOf } from '../../../page-bridge.ts';
import type { MessageRecord } from '../../../thread-runtime/thread-message.ts';
import type { ThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { withWholeThread } from '../../../turn/feed/missing-messages.tsx';
import { showPersonMessage } from '../../../turn/feed/show-person-message.ts';
import { historyToThreadMessages } from '../../../turn/messages/history-to-messages.ts';
import { withKnownIds } from '../../../turn/messages/known-messages.ts';
import type { ActiveChat } from '../active-chat.ts';

/** Shows a message of the person in the open chat, by the engine's id; null while no chat is there. */
export type MessageOpener = RefObject<((id: string) => void) | null>;

const NOT_READ = { title: 'Не удалось загрузить переписку', description: 'Попробуйте ещё раз.' };
const NOT_FOUND = { title: 'Сообщение не нашлось в этом чате' };

/** `uncover` takes away what stands over the chat itself. */
export function useMessageOpener(
  opener: MessageOpener,
  { thread }: ThreadRuntime,
  chat: ActiveChat,
  uncover: () => void,
): void {
  const reduced = useReducedMotion();
  const open = useEffectEvent(async (id: string) => {
    const isWanted = ({ engineId, metadata }: MessageRecord) => engineId === id && metadata?.custom.note === undefined;
    const history = await historyOf(chat);
    const messages = history.ok ? historyToThreadMessages(history.value) : [];
    if (!history.ok) toast(NOT_READ);
    else if (!messages.some(isWanted)) toast(NOT_FOUND);
    else {
      await withWholeThread(thread, () => {
        const shown = withKnownIds(messages, thread.state.messages).find(isWanted)?.id;
        // What lies under something has no place to scroll to.
        flushSync(() => {
          closeCover();
          uncover();
        });
        if (!shown || !showPersonMessage(shown, document, reduced)) toast(NOT_FOUND);
      });
    }
  });
  useLayoutEffect(() => {
    const show = (id: string) => void open(id);
    opener.current = show;
    return () => {
      if (opener.current === show) opener.current = null;
    };
  }, [opener]);
}

async function historyOf({ id: sessionID, directory, readOnly, draft }: ActiveChat) {
  // Nobody knows it yet, but a dashboard of another chat can stand beside it.
  if (draft) return success([]);
  const { chat } = bridge();
  return (readOnly ? chat.remoteMessages(sessionID) : chat.loadMessages({ sessionID, directory })).catch(refusalOf);
}
