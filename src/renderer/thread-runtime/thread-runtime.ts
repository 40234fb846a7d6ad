import type { AttachmentAdapter } from './attachment.ts';
import { type Composer, createComposer } from './composer.ts';
import { createMessageField, type MessageField } from './message-field.ts';
import { createThread, type EarlierMessages, type Thread, type ThreadAdapter } from './thread.ts';
import type { MessageRecord } from './thread-message.ts';

/** What the person has begun to change in earlier messages, by their ids. */
export type Edits = Map<string, string>;

/** One open chat: its messages, the answer that is being written, and what is about to be sent. */
export interface ThreadRuntime {
  /** Names the chat, whose messages may have the ids of another's. */
  chatName(): string;
  readonly thread: Thread;
  readonly composer: Composer;
  /** What the composer shows. */
  readonly field: MessageField;
  readonly edits: Edits;
}

interface ThreadRuntimeOptions {
  readonly adapter: ThreadAdapter;
  /** Without it the composer takes no files, but finished attachments all the same. */
  readonly attachments?: AttachmentAdapter;
  readonly initialMessages?: readonly MessageRecord[];
  /** By itself it begins empty. */
  readonly field?: MessageField;
  /** What comes before these. */
  readonly earlier?: EarlierMessages | null;
  readonly chatName?: () => string;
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
  chatName = () => '',
  edits = new Map(),
  field = createMessageField(),
}: ThreadRuntimeOptions): ThreadRuntime {
  const thread = createThread(adapter, initialMessages, readOnly, earlier);
  return { chatName, thread, composer: createComposer(thread, attachments ?? null, field), field, edits };
}
