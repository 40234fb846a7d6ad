import { focusComposer } from '../../composer/focus-composer.ts';
import { useMessage, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { takeFromComposer } from './take-from-composer.ts';
import { useGoesOn } from './use-goes-on.ts';

/**
 * Has the current answer written again; null where it follows an older variant. The button for it goes, so the person is
 * put back where they write.
 */
export function useReload(): (() => void) | null {
  const runtime = useThreadRuntime();
  const id = useMessage((message) => message.id);
  const goesOn = useGoesOn(2);
  if (!goesOn) return null;
  return () => {
    const { thread } = runtime;
    const { messages } = thread.state;
    takeFromComposer(runtime, messages[messages.findIndex((message) => message.id === id) - 1]);
    thread.reload(id);
    focusComposer();
  };
}
