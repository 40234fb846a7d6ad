import { messageOf } from '../shared/message-of.ts';
import { type Refusal, refusal } from '../shared/result.ts';

/** The main process answers with refusals; this makes one of a call that failed outright. */
export function refusalOf(error: unknown): Refusal {
  return refusal(messageOf(error));
}
