import { memo, useLayoutEffect, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { toast } from '../../kit/toast-store.ts';
import type { Thread } from '../../thread-runtime/thread.ts';
import { useThread, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { drawWhatIsInView } from './stretch-stage.ts';

/** As high a message counts until it is laid out. */
export const MESSAGE_REM = 15;
const NOT_READ = 'Не удалось загрузить начало переписки';

/** Does at once what needs the whole thread, or as soon as that is there. */
export async function withWholeThread(thread: Thread, act: () => void): Promise<void> {
  if (thread.state.missing === null || (await thread.whole())) act();
  else if (thread.state.missing?.failed) {
    toast({ variant: 'destructive', title: NOT_READ, description: 'Попробуйте ещё раз чуть позже.' });
  }
}

/** Keeps the place of the messages that are still to come, so that nothing moves when they do. */
export const MissingMessages = memo(function MissingMessages() {
  const missing = useThread((state) => state.missing);
  // Before the frame that shows those that have come, for whoever waits there.
  useLayoutEffect(() => queueMicrotask(drawWhatIsInView));
  if (missing === null) return null;
  return (
    <div
      data-missing-messages=""
      className="[overflow-anchor:none]"
      style={{ height: `${missing.count * MESSAGE_REM}rem` }}
    >
      <div className="sticky top-6 flex flex-col items-center gap-3 pt-6 text-center text-small text-muted-foreground">
        {missing.failed ? <NotRead /> : <p className="animate-late">Загружаю начало переписки…</p>}
      </div>
    </div>
  );
});

function NotRead() {
  const { thread } = useThreadRuntime();
  const [reading, setReading] = useState(false);
  const readAgain = async () => {
    setReading(true);
    await thread.whole();
    setReading(false);
  };
  return (
    <>
      <p role="alert">{NOT_READ}.</p>
      <Button look="outline" size="small" off={reading} onClick={readAgain}>
        Повторить
      </Button>
    </>
  );
}
