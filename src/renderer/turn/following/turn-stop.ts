import type { SessionRef } from '../../../shared/engine-session.ts';
import { bridge } from '../../page-bridge.ts';
import { detached } from '../../thread-runtime/thread.ts';

/** Settles once the engine has been told, or can't be: a turn that goes on shows itself. */
export async function stopEngine(session: SessionRef): Promise<void> {
  await bridge()
    .chat.abort(session)
    .catch(() => null);
}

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
