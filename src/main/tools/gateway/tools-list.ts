import { CONTENT_TYPE_JSON } from '../../../contract/box-requests.ts';
import { asJsonObject, isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import type { WholeAnswer } from './gateway-client.ts';

const TOOLS_LIST_METHOD = 'tools/list';

/** The `result` of an answer to `tools/list`, with whatever else it holds. */
export interface ToolsList extends JsonObject {
  readonly tools: readonly unknown[];
}

/** The id of a request for the first page of the tools, or null for every other message. */
export function toolsListRequestId(body: Buffer): string | number | null {
  // Most messages are tool calls, and may be long.
  if (!body.includes(TOOLS_LIST_METHOD)) return null;
  const { method, params, id } = jsonObjectIn(body.toString()) ?? {};
  if (method !== TOOLS_LIST_METHOD || 'cursor' in asJsonObject(params)) return null;
  return typeof id === 'string' || typeof id === 'number' ? id : null;
}

export function toolsListResult({ status, headers, body }: WholeAnswer): ToolsList | null {
  if (status !== 200 || !headers['content-type']?.includes(CONTENT_TYPE_JSON)) return null;
  const result = jsonObjectIn(body.toString())?.result;
  return isToolsList(result) ? result : null;
}

function isToolsList(result: unknown): result is ToolsList {
  return isJsonObject(result) && Array.isArray(result.tools);
}
