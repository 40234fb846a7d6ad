import { type Composer, createComposer } from './composer.ts';
import { createThread, type Thread, type ThreadAdapter } from './thread.ts';
import type { ThreadMessage } from './thread-message.ts';

/** One open chat: its messages, the answer that is being written, and the text about to be sent. */
export interface ThreadRuntime {
  readonly thread: Thread;
  readonly composer: Composer;
  /** The view goes away: lets go of a running answer without stopping it. */
  dispose(): void;
}

interface ThreadRuntimeOptions {
  readonly adapter: ThreadAdapter;
  readonly initialMessages?: readonly ThreadMessage[];
}

export function createThreadRuntime({ adapter, initialMessages = [] }: ThreadRuntimeOptions): ThreadRuntime {
  const thread = createThread(adapter, initialMessages);
  return { thread, composer: createComposer(thread), dispose: thread.dispose };
}
