import { setTimeout as pause } from 'node:timers/promises';
import { z } from 'zod';
import { asJsonObject } from '../../src/contract/json-object.ts';
import { type Question, type Reply, routeMatcher, type Stream } from '../local-server.ts';

const delayMs = z.int().min(0);

/** What a request meets on its way to its route. */
export const faultSchema = z.union([
  /** This reply in place of the route's, for example a refusal or a redirect; late, if it says so. */
  z.strictObject({
    status: z.int().min(200).max(599),
    body: z.unknown().optional(),
    headers: z.record(z.string(), z.string()).exactOptional(),
    delayMs: delayMs.exactOptional(),
  }),
  /** The route answers, but late. */
  z.strictObject({ delayMs }),
  z.enum([
    /** No answer, for as long as the asker waits. */
    'silence',
    /** The connection ends without an answer. */
    'break',
    /** A success whose body isn't JSON. */
    'malformed',
    /** A success without a body. */
    'empty',
    /** The route does its work, but the connection ends in the middle of its answer. */
    'cut',
    /** The same before its answer. */
    'lost',
  ]),
]);
export type Fault = z.infer<typeof faultSchema>;

export interface FaultSwitch {
  /**
   * From now on requests such as `POST /v1/bug-reports`, `PUT /v1/bug-reports/{id}/bundle` or `* /v1/*` meet the fault,
   * or only the next `times`. `POST /v1/mcp#tools/list` means the calls of that method. The returned function mends it.
   */
  fail(route: string, fault: Fault, times?: number): () => void;
  mendAll(): void;
  meet(question: Question, answer: () => Promise<Reply | Stream>): Promise<Reply | Stream>;
}

export function createFaultSwitch(): FaultSwitch {
  const faults = new Set<{ matches(question: Question): boolean; fault: Fault; left: number }>();
  return {
    fail(route, fault, times = Number.POSITIVE_INFINITY) {
      const [place = '', called] = route.split('#');
      const matchesPlace = routeMatcher(place);
      const matches = ({ request, body }: Question) =>
        matchesPlace(request) !== null && (called === undefined || asJsonObject(body).method === called);
      const entry = { matches, fault, left: times };
      faults.add(entry);
      return () => faults.delete(entry);
    },
    mendAll: () => faults.clear(),
    async meet(question, answer) {
      const entry = [...faults].find(({ matches, left }) => left > 0 && matches(question));
      if (!entry) return answer();
      entry.left -= 1;
      const { fault } = entry;
      if (fault === 'silence') return () => {};
      if (fault === 'break') return (response) => response.destroy();
      if (fault === 'malformed') return { status: 200, raw: '{"' };
      if (fault === 'empty') return { status: 200 };
      if (fault === 'cut') return cutInTheMiddle(await answer());
      if (fault === 'lost') {
        await answer();
        return (response) => response.destroy();
      }
      if (fault.delayMs) await pause(fault.delayMs);
      return 'status' in fault ? fault : answer();
    },
  };
}

function cutInTheMiddle(reply: Reply | Stream): Stream {
  if (typeof reply === 'function') return reply;
  const { status, body, raw = JSON.stringify(body) ?? '', headers } = reply;
  const bytes = Buffer.from(raw);
  return (response) => {
    response.writeHead(status, {
      'content-type': 'application/json',
      ...headers,
      // Of an empty answer, too, something is missing.
      'content-length': bytes.length + 1,
    });
    response.write(bytes.subarray(0, bytes.length / 2), () => response.destroy());
  };
}
