/*
 * Turns a reply from the server into a verdict on an edit: delivered, kept for another try, or
 * refused with a code. A reply to a single edit is read directly; a reply to a bulk edit becomes a
 * function that gives the verdict for a chat. A bulk reply that isn't a 200 is read by the
 * single-edit rules, and its one verdict holds for the whole request.
 */
import { type ThreadMutationRefusalCode, threadBulkPatchResultSchema } from '../../../contract/threads.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { Logger } from '../../log/logger.ts';
import { isPassingRefusal } from '../passing-refusal.ts';
import { refusalCode } from './refusal-code.ts';

/** What the server's answer means for an edit. */
export type DeliveryVerdict =
  | { readonly kind: 'delivered' }
  /** It may go through later. */
  | { readonly kind: 'kept' }
  | { readonly kind: 'refused'; readonly code: ThreadMutationRefusalCode };

const DELIVERED: DeliveryVerdict = { kind: 'delivered' };
const KEPT: DeliveryVerdict = { kind: 'kept' };

export function readDelivery(edited: string, answer: BoxReply, logger: Logger): DeliveryVerdict {
  // Without a response nobody knows whether the edit arrived, so it stays and may be sent twice.
  if (answer.outcome !== 'response') return KEPT;
  const { status, body } = answer;
  // No other success status counts: a 204 that isn't a passing refusal ends as refused.
  if (status === 200) return DELIVERED;
  if (status === 401) logger.warn(`Thread edit of ${edited} got 401; kept until signed in`);
  if (isPassingRefusal(status)) return KEPT;
  return { kind: 'refused', code: refusalCode(body, status) };
}

/** The verdict on each chat of a request that edits many. */
export function readBulkDelivery(answer: BoxReply, logger: Logger): (threadId: string) => DeliveryVerdict {
  if (answer.outcome !== 'response' || answer.status !== 200) {
    const verdict = readDelivery('bulk', answer, logger);
    return () => verdict;
  }
  // A body that doesn't match the schema gives no results, so the edits of that request are kept
  // rather than lost.
  const { results = [] } = threadBulkPatchResultSchema.safeParse(answer.body).data ?? {};
  const verdicts = new Map(
    results.map(({ id, outcome }) => [
      id,
      outcome === 'ok' ? DELIVERED : ({ kind: 'refused', code: outcome } as const),
    ]),
  );
  return (threadId) => verdicts.get(threadId) ?? KEPT;
}
