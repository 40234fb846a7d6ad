/*
 * Offers to branch a chat off at the current message, through a function that a provider puts in
 * context. Nothing is shown where that function is null or the message belongs to an older
 * variant.
 */
import GitBranch from 'lucide-react/icons/git-branch';
import { createContext, useContext } from 'react';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { useMessage, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { ActionButton } from './action-button.tsx';
import { useGoesOn } from './use-goes-on.ts';

/** The message at which a chat is to branch off. */
export interface ForkTarget {
  readonly index: number;
  readonly messages: readonly Pick<ThreadMessage, 'role' | 'undelivered'>[];
}

const ForkContext = createContext<((target: ForkTarget) => void) | null>(null);

/** Null for a chat that can't be branched. */
export const ForkProvider = ForkContext.Provider;

export function ForkAction() {
  const onFork = useContext(ForkContext);
  const { thread } = useThreadRuntime();
  const id = useMessage((message) => message.id);
  const goesOn = useGoesOn(0);
  if (onFork === null || !goesOn) return null;
  const fork = () => {
    // Read at the click and not while rendering, so that the index and the list handed over come
    // from the same, latest state.
    const { messages } = thread.state;
    onFork({ index: messages.findIndex((message) => message.id === id), messages });
  };
  return (
    <ActionButton label="Создать ветку" onClick={fork}>
      <GitBranch aria-hidden="true" size={16} />
    </ActionButton>
  );
}
