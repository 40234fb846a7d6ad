/*
 * Gives failed connections the names that Chromium has for them, so that the network code throws
 * one kind of error whatever went wrong beneath.
 */
import { networkInterfaces } from 'node:os';

/** No connection may go there. */
export const ADDRESS_CLOSED = 'ERR_BLOCKED_BY_CLIENT';

/** Why there is no connection, by Chromium's name for it. */
export class ConnectionFault extends Error {
  readonly reason: string;

  constructor(reason: string) {
    super(reason);
    this.reason = reason;
  }
}

const REASONS: Readonly<Record<string, string>> = {
  ECONNREFUSED: 'ERR_CONNECTION_REFUSED',
  ECONNRESET: 'ERR_CONNECTION_RESET',
  EPIPE: 'ERR_CONNECTION_CLOSED',
  ETIMEDOUT: 'ERR_CONNECTION_TIMED_OUT',
  EHOSTUNREACH: 'ERR_ADDRESS_UNREACHABLE',
  ENETUNREACH: 'ERR_ADDRESS_UNREACHABLE',
  EADDRNOTAVAIL: 'ERR_ADDRESS_UNREACHABLE',
};

/**
 * A fault that already has its name passes unchanged, and a code outside the table becomes the
 * general 'ERR_CONNECTION_FAILED'.
 */
export function faultOf(error: unknown): ConnectionFault {
  if (error instanceof ConnectionFault) return error;
  const { code = '' } = error as NodeJS.ErrnoException;
  return new ConnectionFault(REASONS[code] ?? 'ERR_CONNECTION_FAILED');
}

export function unknownName(): ConnectionFault {
  // Loopback addresses are internal and don't count: with those alone the machine is taken to be
  // offline.
  const connected = Object.values(networkInterfaces()).some((addresses) =>
    addresses?.some(({ internal }) => !internal),
  );
  return new ConnectionFault(connected ? 'ERR_NAME_NOT_RESOLVED' : 'ERR_INTERNET_DISCONNECTED');
}
