import {
  THREAD_MUTATION_REFUSAL_STATUS,
  type ThreadMutationRefusalCode,
  threadMutationRefusalCodes,
  threadMutationRefusalSchema,
} from '../../../contract/threads.ts';

/** Why the server refused: by its own word, or else by the status. */
export function refusalCode(body: unknown, status: number): ThreadMutationRefusalCode {
  const refusal = threadMutationRefusalSchema.safeParse(body);
  if (refusal.success) return refusal.data.error;
  const hasStatus = (code: ThreadMutationRefusalCode) => THREAD_MUTATION_REFUSAL_STATUS[code] === status;
  return threadMutationRefusalCodes.find(hasStatus) ?? 'invalid_request';
}
