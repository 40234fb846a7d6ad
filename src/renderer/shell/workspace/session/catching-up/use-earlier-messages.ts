import { useEffect } from 'react';
import type { ThreadRuntime } from '../../../../thread-runtime/thread-runtime.ts';

const RETRY_MS = 5000;

/**
 * Has read what a chat begins without: earlier variants of its messages, and the beginning of a long chat once its end is on
 * the screen. That is tried again for as long as it can't be read.
 */
export function useEarlierMessages({ thread }: ThreadRuntime): void {
  useEffect(() => {
    thread.readVariants().catch(console.error);
    if (thread.state.missing === null) return;
    let left = false;
    let timer: ReturnType<typeof setTimeout>;
    const read = async () => {
      const isWhole = await thread.whole();
      if (!isWhole && !left) timer = setTimeout(read, RETRY_MS);
    };
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(read);
    });
    return () => {
      left = true;
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [thread]);
}
