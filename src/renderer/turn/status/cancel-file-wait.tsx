/*
 * A button that cancels the thread's running turn, then moves the focus to the composer so that
 * typing can go on.
 */
import { focusComposer } from '../../composer/focus-composer.ts';
import { Button } from '../../kit/button.tsx';
import { useThreadRuntime } from '../../thread-runtime/use-thread.ts';

export function CancelFileWait() {
  const { thread } = useThreadRuntime();
  const cancel = () => {
    thread.cancel();
    focusComposer();
  };
  return (
    <Button size="small" className="-mr-2.5 h-7" onClick={cancel}>
      Отменить
    </Button>
  );
}
