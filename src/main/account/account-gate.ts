import { createListeners, type Dispose, throwApart } from '../../platform/listeners.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import { type BoxAccess, isPassingRefusal } from '../server/box-fetch.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import type { Clock } from '../time/clock.ts';

/** Whoever hears of the server's return asks it several things, and one of them may be what it keeps refusing. */
const BACK_PAUSE_MS = 30_000;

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
  /**
   * The server has answered again, after a request of the account that it didn't answer. Told at most once in a while: of
   * several returns within it, the last is told late.
   */
  onServerBack(listener: () => void): Dispose;
}

export function createAccountGate(session: ServerSession, clock: Clock): AccountGate {
  let isOpen = true;
  const over = new AbortController();
  const serverBack = createListeners(throwApart);
  let isAway = false;
  /** Rings when the return of the server may be told again. */
  let rest: unknown = null;
  let isUntold = false;
  const tellBack = () => {
    if (rest !== null) {
      isUntold = true;
      return;
    }
    rest = clock.setTimeout(() => {
      rest = null;
      // Where it is away again, the next answer tells.
      const isDue = isUntold && !isAway;
      isUntold = false;
      if (isDue) tellBack();
    }, BACK_PAUSE_MS);
    serverBack.tell();
  };
  const noteAnswer: BoxAccess['noteAnswer'] = ({ outcome, status = 0 }) => {
    const wasAway = isAway;
    isAway = outcome !== 'response' || isPassingRefusal(status);
    // Only the session's own requests end it: whoever was blocked must be asked to sign in, not told of a lost server.
    if (status === 401 && isOpen && session.getToken() !== null) void session.request('me');
    if (wasAway && !isAway) tellBack();
  };
  const ifOpen =
    <Given extends unknown[]>(door: (...given: Given) => Promise<BoxReply>) =>
    async (...given: Given): Promise<BoxReply> => {
      if (!isOpen) return { outcome: 'no_session' };
      const reply = await door(...given);
      if (!given.some(isWithdrawn)) noteAnswer(reply);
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
      clock.clearTimeout(rest);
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

/** Whoever gives up a request learns nothing of the server. */
const isWithdrawn = (given: unknown) => given instanceof AbortSignal && given.aborted;
