import { createContext, createElement, type ReactNode, useContext, useLayoutEffect, useState } from 'react';
import { createObservable, type Observable, useSelected } from '../state/observable.ts';
import type { MessageDraft } from './message-field.ts';
import type { ThreadState } from './thread.ts';
import type { ThreadMessage } from './thread-message.ts';
import type { ThreadRuntime } from './thread-runtime.ts';

const ThreadRuntimeContext = createContext<ThreadRuntime | null>(null);
const MessageContext = createContext<Observable<{ readonly message: ThreadMessage }> | null>(null);

export const ThreadRuntimeProvider = ThreadRuntimeContext.Provider;

export function useThreadRuntime(): ThreadRuntime {
  const runtime = useContext(ThreadRuntimeContext);
  if (runtime === null) throw new Error('No thread runtime above this component');
  return runtime;
}

export function useThread<Selected>(selector: (state: ThreadState) => Selected): Selected {
  return useSelected(useThreadRuntime().thread, selector);
}

export function useComposer<Selected>(selector: (state: MessageDraft) => Selected): Selected {
  return useSelected(useThreadRuntime().composer, selector);
}

interface MessageProviderProps {
  readonly value: ThreadMessage;
  readonly children: ReactNode;
}

/** Around all that draws one message, of which only what reads it is drawn again when it changes. */
export function MessageProvider({ value: message, children }: MessageProviderProps) {
  // A new value of the context itself would have React look through all of a long answer.
  const [current] = useState(() => createObservable({ message }));
  useLayoutEffect(() => current.set({ message }), [current, message]);
  return createElement(MessageContext, { value: current }, children);
}

/** Names the current message among those of all chats, for what is remembered of it for its next view. */
export function useMessageName(): string {
  const id = useMessage((message) => message.id);
  return `${useThreadRuntime().chatName()} ${id}`;
}

export function useMessage<Selected>(selector: (message: ThreadMessage) => Selected): Selected {
  const current = useContext(MessageContext);
  if (current === null) throw new Error('No message above this component');
  return useSelected(current, ({ message }) => selector(message));
}
