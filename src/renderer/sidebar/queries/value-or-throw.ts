import type { Result } from '../../../shared/result.ts';

/** The cache keeps failures apart from data by what is thrown. */
export function valueOrThrow<Value>(answer: Result<Value>): Value {
  if (!answer.ok) throw new Error(answer.reason);
  return answer.value;
}
