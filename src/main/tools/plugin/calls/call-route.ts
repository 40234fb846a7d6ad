import type { JsonObject } from '../../../../contract/json-object.ts';
import { jsonObjectIn } from '../../../../shared/json-object-in.ts';
import type { EngineClient } from '../engine/engine-conversations.ts';
import type { PluginSettings } from '../plugin-settings.ts';
import { askApplication, wholeText } from './ask-application.ts';

/** What the calls of the tools need besides their arguments. */
export interface ToolHost {
  readonly client: EngineClient;
  readonly settings: PluginSettings;
}

export interface RouteCall {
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
export async function callRoute({ settings: { secret } }: ToolHost, call: RouteCall): Promise<RouteAnswer> {
  const { url, tool, body, abort: signal, explain } = call;
  const answer = await askApplication({ url, secret, body, signal });
  if (!answer.ok) throw new Error(explain?.[answer.status] ?? `Orvanta answered ${answer.status} to ${tool}`);
  const reply = jsonObjectIn(await wholeText(answer));
  if (typeof reply?.error === 'string') throw new Error(reply.error);
  if (!hasOutput(reply)) throw new Error(`Orvanta gave no answer to ${tool}`);
  return reply;
}

const hasOutput = (reply: JsonObject | null): reply is RouteAnswer => typeof reply?.output === 'string';

/** What the engine keeps of an answer. */
export const outputAndMetadata = ({ output, metadata }: RouteAnswer) => ({ output, ...(metadata && { metadata }) });
