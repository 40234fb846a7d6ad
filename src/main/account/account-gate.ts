import { createListeners, type Dispose, throwApart } from '../../platform/listeners.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import { type BoxAccess, isPassingRefusal } from '../server/box-fetch.ts';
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
  readonly over: AbortSignal;
  /** The server has answered again, after a request of the account that it didn't answer. */
  onServerBack(listener: () => void): Dispose;
}

export function createAccountGate(session: ServerSession): AccountGate {
  let isOpen = true;
  const over = new AbortController();
  const serverBack = createListeners(throwApart);
  let isAway = false;
  const noteAnswer: BoxAccess['noteAnswer'] = ({ outcome, status = 0 }) => {
    const wasAway = isAway;
    isAway = outcome !== 'response' || isPassingRefusal(status);
    // Only the session's own requests end it: whoever was blocked must be asked to sign in, not told of a lost server.
    if (status === 401 && isOpen && session.getToken() !== null) void session.request('me');
    if (wasAway && !isAway) serverBack.tell();
  };
  const ifOpen =
    <Given extends unknown[]>(door: (...given: Given) => Promise<BoxReply>) =>
    async (...given: Given): Promise<BoxReply> => {
      if (!isOpen) return { outcome: 'no_session' };
      const reply = await door(...given);
      noteAnswer(reply);
      return reply;
    };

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
    onServerBack: serverBack.add,
    noteAnswer,
    over: over.signal,
    address: session.address(),
    getToken: () => (isOpen ? session.getToken() : null),
    request: ifOpen(session.request),
    postForm: ifOpen(session.postForm),
    get: ifOpen(session.get),
    postBytes: ifOpen(session.postBytes),
  };
}
