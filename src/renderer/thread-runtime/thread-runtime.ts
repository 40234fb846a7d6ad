import type { AttachmentAdapter } from './attachment.ts';
import { type Composer, createComposer } from './composer.ts';
import { createThread, type EarlierMessages, type Thread, type ThreadAdapter } from './thread.ts';
import type { MessageRecord } from './thread-message.ts';

/** What the person has begun to change in earlier messages, by keys that only their view knows. */
export type Edits = Map<string, string>;

/** One open chat: its messages, the answer that is being written, and what is about to be sent. */
export interface ThreadRuntime {
  readonly thread: Thread;
  readonly composer: Composer;
  readonly edits: Edits;
}

interface ThreadRuntimeOptions {
  readonly adapter: ThreadAdapter;
  /** Without it the composer takes no files, but finished attachments all the same. */
  readonly attachments?: AttachmentAdapter;
  readonly initialMessages?: readonly MessageRecord[];
  /** What comes before these. */
  readonly earlier?: EarlierMessages | null;
  /** Nothing can be asked here. */
  readonly readOnly?: boolean;
  /** Those of the chat's last view. */
  readonly edits?: Edits;
}

export function createThreadRuntime({
  adapter,
  attachments,
  initialMessages = [],
  earlier = null,
  readOnly = false,
  edits = new Map(),
}: ThreadRuntimeOptions): ThreadRuntime {
  const thread = createThread(adapter, initialMessages, readOnly, earlier);
  return { thread, composer: createComposer(thread, attachments ?? null), edits };
}
