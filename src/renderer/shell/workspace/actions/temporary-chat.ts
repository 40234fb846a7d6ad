import type { SessionRef } from '../../../../shared/engine-session.ts';
import { bridge } from '../../../page-bridge.ts';
import { type ActiveChat, sessionIdOf } from '../active-chat.ts';
import type { ChatActionDeps } from './chat-action-deps.ts';

const NOT_KEPT = 'Переписка не сохраняется — после ухода её не вернуть.';

export interface TemporaryChat {
  /** Does what leaves the open chat, unless the person would rather keep it. */
  guardLeave(go: () => void): void;
  /** Whether the person has left this draft, which may still be on the screen. */
  wasLeft(draft: ActiveChat): boolean;
  /** Nothing of the chat stays. */
  discard(session: SessionRef): void;
}

/** A temporary chat asks before it is left, and goes when another one opens. */
export function createTemporaryChat({ open, isAtWork, refreshSessions, ask }: ChatActionDeps): TemporaryChat {
  let left: string | undefined;

  const discard = (session: SessionRef) => {
    // What can't be discarded now goes with the sign-out, or at the next start.
    void bridge()
      .chat.discardTemporary(session)
      .catch(() => {})
      .then(refreshSessions);
  };

  let created = createdTemporary(open.state.chat);
  open.subscribe(() => {
    // Whatever was to open in its place either has, or never will.
    if (open.state.opening === null) left = undefined;
    const before = created;
    created = createdTemporary(open.state.chat);
    if (before && before.id !== open.state.chat?.id) discard({ sessionID: before.id, directory: before.directory });
  });

  return {
    discard,
    wasLeft: ({ viewKey }) => viewKey !== undefined && viewKey === left,
    guardLeave(go) {
      const { chat } = open.state;
      if (!chat?.temporary) return go();
      const leave = () => {
        if (chat.draft) left = chat.viewKey;
        go();
      };
      const sessionID = sessionIdOf(chat);
      const answering = open.thread.running || (sessionID !== null && isAtWork(sessionID));
      if (!answering && !open.thread.started) return leave();
      const question = {
        title: 'Покинуть временный чат?',
        body: answering ? `Ответ прервётся, а чат исчезнет. ${NOT_KEPT}` : NOT_KEPT,
        confirmLabel: 'Уйти и удалить',
        cancelLabel: 'Остаться',
        destructive: true,
      };
      void ask(question).then((confirmed) => {
        if (confirmed) leave();
      });
    },
  };
}

function createdTemporary(chat: ActiveChat | null): ActiveChat | null {
  return chat?.temporary && !chat.draft ? chat : null;
}
