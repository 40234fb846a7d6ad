import type { BoxReply } from '../../shared/box-reply.ts';
import type { BoxAccess } from '../server/box-fetch.ts';
import type { ServerSession } from '../server/connection/server-session.ts';

type Doors = Pick<ServerSession, 'request' | 'postForm' | 'get' | 'postBytes'>;

/**
 * The only way from an account's services to the session. While it is closed, everything behaves as if nobody were
 * signed in, and nobody is asked to sign in.
 */
export interface AccountGate extends BoxAccess, Doors {
  /** True when it was closed until now. */
  open(): boolean;
  close(): void;
  /** Closes it for good: another one may serve the same person's files by the time of a late answer. */
  end(): void;
}

export function createAccountGate(session: ServerSession): AccountGate {
  let isOpen = true;
  const over = new AbortController();
  const ifOpen =
    <Given extends unknown[]>(door: (...given: Given) => Promise<BoxReply>) =>
    (...given: Given): Promise<BoxReply> =>
      isOpen ? door(...given) : Promise.resolve({ outcome: 'no_session' });

  return {
    open() {
      const wasClosed = !isOpen;
      isOpen = true;
      return wasClosed;
    },
    close() {
      isOpen = false;
    },
    end() {
      isOpen = false;
      over.abort();
    },
    over: over.signal,
    address: session.address(),
    getToken: () => (isOpen ? session.getToken() : null),
    request: ifOpen(session.request),
    postForm: ifOpen(session.postForm),
    get: ifOpen(session.get),
    postBytes: ifOpen(session.postBytes),
  };
}
