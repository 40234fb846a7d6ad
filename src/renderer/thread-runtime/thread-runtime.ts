import type { AttachmentAdapter } from './attachment.ts';
import { type Composer, createComposer } from './composer.ts';
import { createThread, type Thread, type ThreadAdapter } from './thread.ts';
import type { MessageRecord } from './thread-message.ts';

/** One open chat: its messages, the answer that is being written, and what is about to be sent. */
export interface ThreadRuntime {
  readonly thread: Thread;
  readonly composer: Composer;
}

interface ThreadRuntimeOptions {
  readonly adapter: ThreadAdapter;
  /** Without it the composer takes no files, but finished attachments all the same. */
  readonly attachments?: AttachmentAdapter;
  readonly initialMessages?: readonly MessageRecord[];
}

export function createThreadRuntime({
  adapter,
  attachments,
  initialMessages = [],
}: ThreadRuntimeOptions): ThreadRuntime {
  const thread = createThread(adapter, initialMessages);
  return { thread, composer: createComposer(thread, attachments ?? null) };
}
