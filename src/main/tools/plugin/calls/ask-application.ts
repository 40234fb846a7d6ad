import { request } from 'node:http';
import type { JsonObject } from '../../../../contract/json-object.ts';
import { TOKEN_SECRET_HEADER } from '../../endpoint/loopback-endpoint.ts';

const NO_ANSWER = 'Orvanta did not answer. Check whether this call took effect before you repeat it.';

export interface ApplicationRequest {
  readonly url: string;
  readonly secret: string;
  /** Posted as JSON; without one, the address is only read. */
  readonly body?: JsonObject;
  readonly signal?: AbortSignal;
}

export interface ApplicationAnswer {
  readonly status: number;
  readonly ok: boolean;
  /** The body as it comes, to be read to its end; empty when the answer isn't ok. */
  readonly text: AsyncIterable<string>;
}

/** Not with `fetch`: it gives up after five minutes of silence, and a call may wait longer for the person. */
export function askApplication({ url, secret, body, signal }: ApplicationRequest): Promise<ApplicationAnswer> {
  return new Promise((resolve, reject) => {
    const sent = request(
      url,
      {
        method: body ? 'POST' : 'GET',
        headers: { [TOKEN_SECRET_HEADER]: secret, ...(body && { 'content-type': 'application/json' }) },
        ...(signal && { signal }),
      },
      (answer) => {
        const status = answer.statusCode ?? 0;
        const ok = status >= 200 && status < 300;
        if (!ok) answer.resume();
        resolve({ status, ok, text: ok ? readThrough(answer.setEncoding('utf8'), signal) : nothing() });
      },
    );
    sent.on('error', (error) => reject(failureOf(error, signal)));
    sent.end(body && JSON.stringify(body));
  });
}

export async function wholeText({ text }: ApplicationAnswer): Promise<string> {
  let whole = '';
  for await (const piece of text) whole += piece;
  return whole;
}

async function* readThrough(answer: AsyncIterable<string>, signal: AbortSignal | undefined) {
  try {
    yield* answer;
  } catch (error) {
    throw failureOf(error, signal);
  }
}

async function* nothing() {}

/** A stopped call fails with the engine's own reason; anything else reaches the model, and may have cut off an action. */
function failureOf(cause: unknown, signal: AbortSignal | undefined): unknown {
  return signal?.aborted ? signal.reason : new Error(NO_ANSWER, { cause });
}
