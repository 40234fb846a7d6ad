import { CONTENT_TYPE_JSON, REQUEST_TIMEOUT_MS } from '../../contract/box-requests.ts';
import { type BoxAccess, type BoxAnswer, type BoxRequest, boxFetch, readJson } from './box-fetch.ts';

/** A request whose body, if it has one, is JSON. It waits for an ordinary answer unless it says otherwise. */
export interface BoxQuestion extends Omit<BoxRequest, 'body' | 'timeoutMs'> {
  readonly body?: unknown;
  readonly timeoutMs?: number;
}

export type BoxJsonAnswer = BoxAnswer<unknown> | { readonly outcome: 'no_session' };

/** One exchange of JSON with the server. Fails only where `boxFetch` does. */
export async function askBox(access: BoxAccess, question: BoxQuestion): Promise<BoxJsonAnswer> {
  const { body, timeoutMs = REQUEST_TIMEOUT_MS, headers, ...request } = question;
  const carried = body !== undefined && {
    headers: { ...headers, 'content-type': CONTENT_TYPE_JSON },
    body: JSON.stringify(body),
  };
  return boxFetch(access, { ...request, headers, ...carried, timeoutMs }, readJson);
}
