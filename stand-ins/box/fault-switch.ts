import type { IncomingMessage } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import { type Reply, routeMatcher, type Stream } from '../local-server.ts';

/** What a request meets on its way to its route. */
export type Fault =
  /** This reply in place of the route's. */
  | Reply
  /** The route answers, but late. */
  | { readonly delayMs: number }
  /** No answer, for as long as the asker waits. */
  | 'silence'
  /** The connection ends without an answer. */
  | 'break'
  /** A success whose body isn't JSON. */
  | 'malformed';

export interface FaultSwitch {
  /**
   * From now on requests such as `POST /v1/bug-reports` or `PUT /v1/bug-reports/{id}/bundle` meet the fault, or only the
   * next `times`. The returned function mends it.
   */
  fail(route: string, fault: Fault, times?: number): () => void;
  meet(request: IncomingMessage): Promise<Reply | Stream | null>;
}

export function createFaultSwitch(): FaultSwitch {
  const faults = new Set<{ matches: ReturnType<typeof routeMatcher>; fault: Fault; left: number }>();
  return {
    fail(route, fault, times = Number.POSITIVE_INFINITY) {
      const entry = { matches: routeMatcher(route), fault, left: times };
      faults.add(entry);
      return () => faults.delete(entry);
    },
    async meet(request) {
      const entry = [...faults].find(({ matches, left }) => left > 0 && matches(request));
      if (!entry) return null;
      entry.left -= 1;
      const { fault } = entry;
      if (fault === 'silence') return () => {};
      if (fault === 'break') return (response) => response.destroy();
      if (fault === 'malformed') return { status: 200, raw: '{"' };
      if ('status' in fault) return fault;
      await pause(fault.delayMs);
      return null;
    },
  };
}
