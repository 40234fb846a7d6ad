import { detached } from '../../thread-runtime/thread.ts';

/** Settles when the person stops; a view that only goes away lets everything go on. */
export function stopped(signal: AbortSignal): Promise<'cancelled'> {
  return new Promise((resolve) => {
    const settle = () => {
      if (!detached(signal)) resolve('cancelled');
    };
    if (signal.aborted) settle();
    else signal.addEventListener('abort', settle, { once: true });
  });
}
