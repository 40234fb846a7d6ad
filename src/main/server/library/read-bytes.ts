import { readJson } from '../box-fetch.ts';

/** A success as bytes. Everything else is JSON that says what went wrong. */
export async function readBytes(answer: Response): Promise<unknown> {
  return answer.status === 200 ? new Uint8Array(await answer.arrayBuffer()) : readJson(answer);
}
