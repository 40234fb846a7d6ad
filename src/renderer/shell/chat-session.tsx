import { useEffect, useState } from 'react';
import type { SessionRef } from '../../shared/chat-session.ts';
import { bridge } from '../bridge.ts';
import { createThreadRuntime, type ThreadRuntime } from '../thread-runtime/thread-runtime.ts';
import { ThreadRuntimeProvider } from '../thread-runtime/use-thread.ts';
import { createOpencodeAdapter } from '../turn/following/opencode-adapter.ts';
import { Thread } from '../turn/thread.tsx';

interface ChatSessionProps {
  readonly ready: boolean;
  readonly getModelId: () => string | null;
}

/** The open chat, from its runtime to its view; it lives exactly as long as the view. */
export function ChatSession({ ready, getModelId }: ChatSessionProps) {
  const [runtime] = useState(() => createChatRuntime(getModelId));
  useEffect(() => runtime.thread.dispose, [runtime]);
  return (
    <ThreadRuntimeProvider value={runtime}>
      <Thread disabled={!ready} placeholder={ready ? 'Напишите сообщение' : 'Запускаю ассистента…'} />
    </ThreadRuntimeProvider>
  );
}

function createChatRuntime(getModelId: () => string | null): ThreadRuntime {
  const runtime: ThreadRuntime = createThreadRuntime({
    adapter: createOpencodeAdapter({
      session: createSessionResolver(),
      getModelId,
      onSendFailed(text) {
        if (runtime.composer.state.text === '') runtime.composer.setText(text);
      },
    }),
  });
  return runtime;
}

/** A draft becomes an engine session with its first message; a failed birth is tried again by the next one. */
function createSessionResolver(): () => Promise<SessionRef> {
  let birth: Promise<SessionRef> | null = null;
  return () => {
    birth ??= materialize().catch((error: unknown) => {
      birth = null;
      throw error;
    });
    return birth;
  };
}

async function materialize(): Promise<SessionRef> {
  const created = await bridge().chat.createSession(null);
  if (!created.ok) throw new Error(created.reason);
  return { sessionID: created.value.id, directory: created.value.directory };
}
