import type { ConnectionPlace } from './connections.ts';
import { createServiceSession, type ServiceSession } from './service-session.ts';

/** Services forget a session, too, that nobody has used for long. */
const IDLE_MS = 30 * 60 * 1000;

/** One session for all calls that a person makes of a service. */
export interface KeptSessions {
  /** `access` tells one way in from another: whoever connects anew may do so as somebody else, and begins anew. */
  sessionFor(place: ConnectionPlace, access: string): ServiceSession;
  endAll(): Promise<void>;
}

interface Kept {
  readonly access: string;
  readonly session: ServiceSession;
  readonly idle: NodeJS.Timeout;
}

export function createKeptSessions(fetch: typeof globalThis.fetch): KeptSessions {
  const sessions = new Map<string, Kept>();
  return {
    sessionFor({ connectorId, personId }, access) {
      const key = `${connectorId} ${personId}`;
      const kept = sessions.get(key);
      if (kept?.access === access) {
        kept.idle.refresh();
        return kept.session;
      }
      clearTimeout(kept?.idle);
      void kept?.session.endAfterCalls();
      const session = createServiceSession(fetch);
      const idle = setTimeout(() => {
        sessions.delete(key);
        void session.end();
      }, IDLE_MS).unref();
      sessions.set(key, { access, session, idle });
      return session;
    },
    async endAll() {
      const all = [...sessions.values()];
      sessions.clear();
      for (const { idle } of all) clearTimeout(idle);
      await Promise.all(all.map(({ session }) => session.end()));
    },
  };
}
