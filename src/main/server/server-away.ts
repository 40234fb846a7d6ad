import type { BoxReply } from '../../shared/box-reply.ts';
import { isPassingRefusal } from './box-fetch.ts';

/** How long a start waits for a server while what it would say is also known here. */
const START_PATIENCE_MS = 5000;

/** Whether nothing can be learnt from the server now. One that refuses the session does answer. */
export function isServerAway(reply: BoxReply): boolean {
  if (reply.outcome !== 'response') return reply.outcome === 'unreachable';
  return reply.status !== 401 && isPassingRefusal(reply.status);
}

/** The answer to a request, unless it takes long: then the server counts as away. */
export function answerSoon(reply: Promise<BoxReply>): Promise<BoxReply> {
  const late = new Promise<BoxReply>((resolve) => {
    setTimeout(() => resolve({ outcome: 'unreachable' }), START_PATIENCE_MS).unref();
  });
  return Promise.race([reply, late]);
}
