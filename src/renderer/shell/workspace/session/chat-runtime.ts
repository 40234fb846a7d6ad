import type { RefObject } from 'react';
import { toast } from '../../../kit/toasts/toast-store.ts';
import { createThreadRuntime, type ThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { createOpencodeAdapter } from '../../../turn/following/opencode-adapter.ts';
import type { ActiveChat } from '../active-chat.ts';
import { sessionIdOf } from '../chat-identities.ts';
import type { WorkspaceServices } from '../workspace-services.ts';
import { asLastShown } from './known-messages.ts';
import { createSessionResolver } from './session-resolver.ts';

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
