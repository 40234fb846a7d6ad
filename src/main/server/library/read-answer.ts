import type { z } from 'zod';
import { asJsonObject } from '../../../contract/json-object.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { type BoxJsonAnswer, readJson } from '../box-fetch.ts';

/** `unreachable` stands for every answer that says nothing about what was asked for. */
export type ReadResult<Value> = Result<Value, 'not_found' | 'unreachable'>;

export function readAnswer<Value>(answer: BoxJsonAnswer, schema: z.ZodType<Value>, expected = 200): ReadResult<Value> {
  if (answer.outcome !== 'response') return refusal('unreachable');
  if (isMissing(answer)) return refusal('not_found');
  const { status, body } = answer;
  const read = schema.safeParse(body);
  return status === expected && read.success ? success(read.data) : refusal('unreachable');
}

/** The server has nothing of that name. A proxy on the way answers 404 too, without saying so. */
export function isMissing({ status, body }: { readonly status: number; readonly body: unknown }): boolean {
  return status === 404 && asJsonObject(body).error === 'not_found';
}

/** A success as bytes. Everything else is JSON that says what went wrong. */
export async function readBytes(answer: Response): Promise<unknown> {
  return answer.status === 200 ? new Uint8Array(await answer.arrayBuffer()) : readJson(answer);
}
