import { type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import { flushSync } from 'react-dom';
import { success } from '../../../../shared/result.ts';
import { closeAllChats } from '../../../cover/cover-store.ts';
import { toast } from '../../../kit/toast-store.ts';
import { useReducedMotion } from '../../../kit/use-media-query.ts';
import { bridge, refusalOf } from '../../../page-bridge.ts';
import type { ThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { withWholeThread } from '../../../turn/feed/missing-messages.tsx';
import { personMessagePosition, showPersonMessage } from '../../../turn/feed/show-person-message.ts';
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
    const history = await historyOf(chat);
    const position = history.ok ? personMessagePosition(history.value, id) : null;
    if (!history.ok) toast(NOT_READ);
    else if (position === null) toast(NOT_FOUND);
    else {
      await withWholeThread(thread, () => {
        // What lies under something has no place to scroll to.
        flushSync(() => {
          closeAllChats();
          uncover();
        });
        if (!showPersonMessage(position, document, reduced)) toast(NOT_FOUND);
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
