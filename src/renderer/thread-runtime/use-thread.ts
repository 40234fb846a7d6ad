import { createContext, useContext } from 'react';
import { useSelected } from '../use-selected.ts';
import type { ComposerState } from './composer.ts';
import type { ThreadState } from './thread.ts';
import type { ThreadMessage } from './thread-message.ts';
import type { ThreadRuntime } from './thread-runtime.ts';

const ThreadRuntimeContext = createContext<ThreadRuntime | null>(null);
const MessageContext = createContext<ThreadMessage | null>(null);

export const ThreadRuntimeProvider = ThreadRuntimeContext.Provider;
/** Around all that draws one message, which is then redrawn only with its own record. */
export const MessageProvider = MessageContext.Provider;

export function useThreadRuntime(): ThreadRuntime {
  const runtime = useContext(ThreadRuntimeContext);
  if (runtime === null) throw new Error('No thread runtime above this component');
  return runtime;
}

export function useThread<Selected>(selector: (state: ThreadState) => Selected): Selected {
  return useSelected(useThreadRuntime().thread, selector);
}

export function useComposer<Selected>(selector: (state: ComposerState) => Selected): Selected {
  return useSelected(useThreadRuntime().composer, selector);
}

export function useMessage<Selected>(selector: (message: ThreadMessage) => Selected): Selected {
  const message = useContext(MessageContext);
  if (message === null) throw new Error('No message above this component');
  return selector(message);
}
