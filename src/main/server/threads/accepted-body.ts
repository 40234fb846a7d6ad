import type { z } from 'zod';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';

type Answered = Extract<BoxReply, { readonly outcome: 'response' }>;

/** The answer's body, when status and body are what the operation promises. */
export function acceptedBody<Value>(
  answer: Answered,
  status: number,
  shape: z.ZodType<Value>,
): Result<Value, 'server_error'> {
  const read = answer.status === status ? shape.safeParse(answer.body) : null;
  return read?.success ? success(read.data) : refusal('server_error');
}
