/*
 * Renders a single chat over a real thread runtime, without the rest of the application. The given
 * messages become the history, and `run` stands in for the engine whenever an answer is wanted.
 * The test gets back the runtime's thread and composer to act on directly, while `asked` and
 * `answered` build the records to start from.
 */
import '../theme.css';
import type { ComponentProps } from 'react';
import { render } from 'vitest-browser-react';
import { DialogPane } from '../kit/pane-dialog.tsx';
import { Thread as ThreadView } from '../shell/workspace/session/thread-view.tsx';
import type { EarlierMessages, ThreadAdapter } from '../thread-runtime/thread.ts';
import type { MessageRecord } from '../thread-runtime/thread-message.ts';
import { createThreadRuntime, type ThreadRuntime } from '../thread-runtime/thread-runtime.ts';
import { ThreadRuntimeProvider } from '../thread-runtime/use-thread.ts';
import { ForkProvider } from '../turn/feed/message-actions.tsx';
import { text } from './test-parts.ts';

/**
 * Whatever isn't named here goes to the view as its own props.
 */
interface OpenThreadOptions extends Partial<ComponentProps<typeof ThreadView>> {
  readonly run?: ThreadAdapter['run'];
  readonly earlier?: EarlierMessages;
  readonly onFork?: ComponentProps<typeof ForkProvider>['value'];
}

/** Answers at once. */
async function* answer(): ReturnType<ThreadAdapter['run']> {
  // One state, complete from the start; a test about a growing or failing answer passes its own
  // `run`.
  yield { content: [text('Новый ответ')], status: { type: 'complete', reason: 'stop' } };
}

/** Draws one chat for a test. */
export async function openThread(
  messages: readonly MessageRecord[],
  { run = answer, earlier, onFork = null, readOnly = false, ...inputs }: OpenThreadOptions = {},
): Promise<Pick<ThreadRuntime, 'thread' | 'composer'> & { unmount: () => Promise<void> }> {
  // `readOnly` goes to both the runtime and the view, so the two can't disagree. `earlier` is left
  // out entirely when not given.
  const runtime = createThreadRuntime({
    adapter: { run },
    initialMessages: messages,
    readOnly,
    ...(earlier && { earlier }),
  });
  const { unmount } = await render(
    <ThreadRuntimeProvider value={runtime}>
      <ForkProvider value={onFork}>
        <div className="flex h-dvh flex-col">
          <DialogPane>
            <ThreadView disabled={false} placeholder="" readOnly={readOnly} {...inputs} />
          </DialogPane>
        </div>
      </ForkProvider>
    </ThreadRuntimeProvider>,
  );
  return { thread: runtime.thread, composer: runtime.composer, unmount };
}

/**
 * The record is spread last, so it can replace even the role or the content.
 */
export const asked = (question: string, record: Partial<MessageRecord> = {}): MessageRecord => ({
  role: 'user',
  content: [text(question)],
  ...record,
});

export const answered = (content: MessageRecord['content'], record: Partial<MessageRecord> = {}): MessageRecord => ({
  role: 'assistant',
  content,
  ...record,
});
