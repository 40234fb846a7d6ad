/*
 * Runs an asynchronous action and turns its failure into a refusal, so the caller gets an answer
 * instead of a rejection.
 */
import { messageOf } from '../../shared/message-of.ts';
import { type Refusal, refusal } from '../../shared/result.ts';
import type { Logger } from '../log/logger.ts';

/** The person reads the reason, the log keeps the cause. */
export async function refuseOnFailure<Answer>(
  logger: Logger,
  failure: { readonly warning: string; readonly reason: string },
  act: () => Promise<Answer>,
): Promise<Answer | Refusal> {
  try {
    // Without the await, a rejection would pass by the catch.
    return await act();
  } catch (error) {
    logger.warn(`${failure.warning}: ${messageOf(error)}`);
    return refusal(failure.reason);
  }
}
