import { focusComposer } from '../../composer/focus-composer.ts';
import { useMessage, useThreadRuntime } from '../../thread-runtime/use-thread.ts';

/** Has the current answer written again. The button for it goes, so the person is put back where they write. */
export function useReload(): () => void {
  const { thread } = useThreadRuntime();
  const id = useMessage((message) => message.id);
  return () => {
    thread.reload(id);
    focusComposer();
  };
}
