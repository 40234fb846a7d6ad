import type { RefObject } from 'react';
import type { SessionRef } from '../../../../shared/chat-session.ts';
import { toast } from '../../../kit/toast-store.ts';
import { createRecentMap } from '../../../state/recent-map.ts';
import type { MessageRecord, ThreadMessage } from '../../../thread-runtime/thread-message.ts';
import { createThreadRuntime, type ThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { createOpencodeAdapter } from '../../../turn/following/opencode-adapter.ts';
import { withKnownIds } from '../../../turn/lifecycle/reload-thread.ts';
import { type ActiveChat, sessionIdOf } from '../active-chat.ts';
import type { WorkspaceServices } from '../workspace-services.ts';

/** The thread of one chat view; `latest` always holds the chat's newest record. */
export function createChatRuntime(
  { actions, skills, unsent, chosenModel }: WorkspaceServices,
  latest: RefObject<ActiveChat>,
): ThreadRuntime {
  const { initial, readOnly, prefill = '' } = latest.current;
  const runtime: ThreadRuntime = createThreadRuntime({
    initialMessages: asLastShown(sessionIdOf(latest.current), initial),
    readOnly,
    edits: unsent.editsOf(latest.current),
    adapter: createOpencodeAdapter({
      session: createSessionResolver(latest.current, actions.materialize),
      getModelId: chosenModel,
      getSkillNames: () => skills.state.skills.map(({ name }) => name),
      workingDirectory: () => latest.current.workingDirectory,
      onSent: actions.rememberFirstText,
      onSendFailed(text) {
        if (runtime.composer.state.text === '') runtime.composer.setText(text);
      },
      onSendFailedUnseen(text, reason) {
        const { current: chat } = latest;
        if (chat.temporary) return;
        unsent.bringBack(chat, text);
        const place = chat.draft ? 'в новом чате' : 'в своём чате';
        toast({
          variant: 'destructive',
          title: `Сообщение не отправлено, его текст ждёт ${place}`,
          description: reason,
        });
      },
    }),
  });
  runtime.composer.setText(unsent.textOf(latest.current) || prefill);
  return runtime;
}

const shownMessages = createRecentMap<string, readonly Pick<ThreadMessage, 'id' | 'role'>[]>();

/** The messages that a chat opens with, under the ids of its last view: what was opened in them is open again. */
function asLastShown(sessionID: string | null, messages: readonly MessageRecord[]): readonly MessageRecord[] {
  const shown = sessionID !== null && shownMessages.get(sessionID);
  return shown ? withKnownIds(messages, shown) : messages;
}

export function rememberShown(sessionID: string | null, messages: readonly ThreadMessage[]): void {
  if (sessionID === null) return;
  shownMessages.set(
    sessionID,
    messages.map(({ id, role }) => ({ id, role })),
  );
}

/**
 * Gives the engine session of one chat. That of a draft is made when it is first needed, once for all who ask meanwhile; a
 * failure is tried again by the next.
 */
function createSessionResolver(
  chat: ActiveChat,
  materialize: (viewKey: string) => Promise<SessionRef>,
): () => Promise<SessionRef> {
  const { id, directory, draft, viewKey = '' } = chat;
  let session: Promise<SessionRef> | null = draft ? null : Promise.resolve({ sessionID: id, directory });
  return () => {
    session ??= materialize(viewKey).catch((error: unknown) => {
      session = null;
      throw error;
    });
    return session;
  };
}
