import { createObservable, type Observable } from '../observable.ts';
import type { ThreadMessage } from './thread-message.ts';

/** The answer so far; each one replaces the one before. */
export type RunResult = Required<Pick<ThreadMessage, 'content' | 'status'>> & Pick<ThreadMessage, 'metadata'>;

export interface RunRequest {
  /** The messages to answer, the person's newest last. */
  readonly messages: readonly ThreadMessage[];
  /** Raised when the person stops the answer, and when the view lets go of it: `detached` tells which. */
  readonly signal: AbortSignal;
}

export interface ThreadAdapter {
  /** Ends soon after the signal is raised, with the answer's final state. */
  run(request: RunRequest): AsyncIterable<RunResult>;
}

export interface ThreadState {
  readonly messages: readonly ThreadMessage[];
  readonly running: boolean;
}

export interface Thread extends Observable<ThreadState> {
  append(text: string): void;
  cancel(): void;
  dispose(): void;
}

const DETACHED = Symbol('detached');

export function detached(signal: AbortSignal): boolean {
  return signal.reason === DETACHED;
}

export function createThread(adapter: ThreadAdapter, initialMessages: readonly ThreadMessage[]): Thread {
  const thread = createObservable<ThreadState>({ messages: initialMessages, running: false });
  let run = new AbortController();

  async function answer(messages: readonly ThreadMessage[], { signal }: AbortController) {
    let message: ThreadMessage = { ...newMessage('assistant'), status: { type: 'running' } };
    const show = (change: Partial<ThreadMessage>) => {
      message = { ...message, ...change };
      thread.set({ messages: [...messages, message] });
    };
    thread.set({ messages: [...messages, message], running: true });
    try {
      for await (const result of adapter.run({ messages, signal })) {
        if (detached(signal)) return;
        show(result);
      }
    } catch (error) {
      console.error(error);
      show({ status: { type: 'incomplete', reason: 'error' } });
    } finally {
      thread.set({ running: false });
    }
  }

  return Object.assign(thread, {
    append(text: string) {
      if (thread.state.running) return;
      run = new AbortController();
      const question: ThreadMessage = { ...newMessage('user'), content: [{ type: 'text', text }] };
      void answer([...thread.state.messages, question], run);
    },
    cancel: () => run.abort(),
    dispose: () => run.abort(DETACHED),
  });
}

function newMessage<Role extends ThreadMessage['role']>(role: Role) {
  return { id: crypto.randomUUID(), role, createdAt: Date.now(), content: [] };
}
