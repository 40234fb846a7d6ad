import { connectSessionBus, type SessionBus } from './dbus/session-bus.ts';

/** Connects to the session's bus at the first use and anew when it was lost. */
export function createDesktopBus(): () => Promise<SessionBus> {
  let connection: Promise<SessionBus> | null = null;
  return async () => {
    const known = await connection?.catch(() => null);
    if (known && !known.closed.aborted) return known;
    connection = connectSessionBus();
    return connection;
  };
}
