import { request } from 'node:http';
import type { JsonObject } from '../../contract/json-object.ts';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import type { EngineClient } from '../engine-conversations.ts';
import type { PluginSettings } from '../plugin-settings.ts';

export const NO_ANSWER = 'Orvanta did not answer. Check whether this call took effect before you repeat it.';

interface ApplicationRequest {
  readonly url: string;
  /** Posted as JSON; without one, the address is only read. */
  readonly body?: JsonObject;
  readonly signal?: AbortSignal;
}

interface ApplicationAnswer {
  readonly status: number;
  readonly ok: boolean;
  /** The body as it comes, to be read to its end; empty when the answer isn't ok. */
  readonly text: AsyncIterable<string>;
}

/** Not with `fetch`: it gives up after five minutes of silence, and a call may wait longer for the person. */
export function askApplication(
  { secretHeader, secret }: Pick<PluginSettings, 'secretHeader' | 'secret'>,
  { url, body, signal }: ApplicationRequest,
): Promise<ApplicationAnswer> {
  return new Promise((resolve, reject) => {
    const sent = request(
      url,
      {
        method: body ? 'POST' : 'GET',
        headers: { [secretHeader]: secret, ...(body && { 'content-type': 'application/json' }) },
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

/** What the calls of the tools need besides their arguments. */
export interface ToolHost {
  readonly client: EngineClient;
  readonly settings: PluginSettings;
}

interface RouteCall {
  readonly url: string;
  readonly tool: string;
  readonly body: JsonObject;
  readonly abort: AbortSignal;
  /** What the model reads for some statuses in place of their number. */
  readonly explain?: Readonly<Partial<Record<number, string>>>;
}

export interface RouteAnswer extends JsonObject {
  readonly output: string;
  readonly metadata?: JsonObject;
}

/** One call of a tool that the application answers; a refusal fails it with the words meant for the model. */
export async function callRoute({ settings }: ToolHost, call: RouteCall): Promise<RouteAnswer> {
  const { url, tool, body, abort: signal, explain } = call;
  const answer = await askApplication(settings, { url, body, signal });
  if (!answer.ok) throw new Error(explain?.[answer.status] ?? `Orvanta answered ${answer.status} to ${tool}`);
  const reply = jsonObjectIn(await wholeText(answer));
  if (typeof reply?.error === 'string') throw new Error(reply.error);
  if (!hasOutput(reply)) throw new Error(`Orvanta gave no answer to ${tool}`);
  return reply;
}

const hasOutput = (reply: JsonObject | null): reply is RouteAnswer => typeof reply?.output === 'string';

/** What the engine keeps of an answer. */
export const outputAndMetadata = ({ output, metadata }: RouteAnswer) => ({ output, ...(metadata && { metadata }) });
