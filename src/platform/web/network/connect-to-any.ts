/*
 * Races connections to the addresses of one host, starting them one after another rather than all
 * at once. The first to connect wins and the rest are destroyed. A try that is merely slow stays
 * in the race when the next begins.
 */
import { connect, isIPv6, type Socket } from 'node:net';
import { ConnectionFault, faultOf, unknownName } from './connection-fault.ts';

/** Many networks lose what goes to addresses of the one or the other kind, without a word. */
const NEXT_TRY_AFTER_MS = 250;
const CONNECTING_LIMIT_MS = 30_000;

/** Connects to the first of the addresses that answers, and to none beside them. */
export function connectToAny(addresses: readonly string[], port: number): Promise<Socket> {
  const waiting = taken(addresses);
  const tries = new Set<Socket>();
  return new Promise((settle, fail) => {
    let nextTry: NodeJS.Timeout | undefined;
    const finish = (chosen: Socket | null) => {
      clearTimeout(limit);
      clearTimeout(nextTry);
      for (const socket of tries) if (socket !== chosen) socket.destroy();
    };
    const giveUp = (fault: ConnectionFault) => {
      finish(null);
      fail(fault);
    };
    // One limit for all tries together, not for each.
    const limit = setTimeout(() => giveUp(new ConnectionFault('ERR_CONNECTION_TIMED_OUT')), CONNECTING_LIMIT_MS);
    const tryNext = () => {
      clearTimeout(nextTry);
      const host = waiting.shift();
      if (host === undefined) return;
      const socket = connect({ host, port, noDelay: true, keepAlive: true });
      tries.add(socket);
      const onError = (error: Error) => {
        tries.delete(socket);
        // A failure starts the next address at once. Only when none waits and no other try is open
        // does the whole fail, with the error of the last to fail.
        if (waiting.length > 0) tryNext();
        else if (tries.size === 0) giveUp(faultOf(error));
      };
      socket.once('error', onError);
      socket.once('connect', () => {
        // From here on errors of the socket are for whoever receives it.
        socket.off('error', onError);
        finish(socket);
        settle(socket);
      });
      nextTry = setTimeout(tryNext, NEXT_TRY_AFTER_MS);
    };
    if (waiting.length === 0) giveUp(unknownName());
    else tryNext();
  });
}

/** In their order, but both kinds by turns. */
function taken(addresses: readonly string[]): string[] {
  // The first address sets which kind leads. With IPv6 addresses a, b and IPv4 addresses c, d, e
  // the order is a, c, b, d, and then e, which has no partner left.
  const first = addresses.filter((address) => isIPv6(address) === isIPv6(addresses[0] ?? ''));
  const others = addresses.filter((address) => !first.includes(address));
  return first
    .flatMap((address, place) => [address, ...others.slice(place, place + 1)])
    .concat(others.slice(first.length));
}
