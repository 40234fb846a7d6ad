import type { ServerResponse } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import { CONTENT_TYPE_JSON } from '../../../contract/box-requests.ts';
import { asJsonObject, isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import type { Logger } from '../../log/logger.ts';
import { answerJson } from '../../loopback/loopback-endpoint.ts';
import { isPassingRefusal } from '../../server/box-fetch.ts';
import type { EventSplice } from './event-splice.ts';
import {
  describeRefusal,
  type GatewayClient,
  type GatewayRefusal,
  type GatewayRequest,
  type WholeAnswer,
} from './gateway-client.ts';

const TOOLS_LIST_METHOD = 'tools/list';
const TOOLS_LIST_CHANGED = { jsonrpc: '2.0', method: 'notifications/tools/list_changed' };
const TOOLS_LIST_DEADLINE_MS = 1000;
const LATE_TOOLS_LIST_CEILING_MS = 120_000;

interface ToolsListRelayDeps {
  readonly client: GatewayClient;
  readonly notices: ListChangeNotices;
  readonly toolsListDeadlineMs?: number | undefined;
  onToolsList?(tools: readonly unknown[]): void;
  onServed?(isServed: boolean): void;
  refuse(response: ServerResponse, refusal: GatewayRefusal): void;
  readonly log?: Logger | undefined;
}

/**
 * The engine can't begin a turn before it has the tools. When the server is slow, it gets the last list that it knew, and is
 * told afterwards if that list has changed.
 */
export function createToolsListRelay(deps: ToolsListRelayDeps) {
  const { client, notices, toolsListDeadlineMs: deadlineMs = TOOLS_LIST_DEADLINE_MS, onToolsList, refuse, log } = deps;
  const underway = new Set<AbortController>();
  /** Holds for its own session only: another may be another person's. */
  let lastKnown: { readonly token: string; readonly list: ToolsList } | null = null;

  const askForList = async (request: GatewayRequest) => {
    const stop = new AbortController();
    const tooLate = new Error(`No whole answer within ${LATE_TOOLS_LIST_CEILING_MS} ms`);
    const ceiling = setTimeout(() => stop.abort(tooLate), LATE_TOOLS_LIST_CEILING_MS).unref();
    underway.add(stop);
    const answer = await client.askWhole(request, stop.signal);
    underway.delete(stop);
    clearTimeout(ceiling);
    if ('reason' in answer) return answer;
    const list = toolsListResult(answer);
    if (list) lastKnown = { token: request.token, list };
    return { ...answer, list };
  };

  return {
    async relay(request: GatewayRequest, id: string | number, response: ServerResponse): Promise<void> {
      const startedMs = performance.now();
      const asked = askForList(request);
      const inTime = await Promise.race([asked, pause(deadlineMs, null, { ref: false })]);
      if (inTime) {
        if ('reason' in inTime) return refuse(response, inTime);
        deps.onServed?.(!isPassingRefusal(inTime.status));
        if (inTime.list) onToolsList?.(inTime.list.tools);
        response.writeHead(inTime.status, inTime.headers).end(inTime.body);
        return;
      }

      const known = lastKnown?.token === request.token ? lastKnown.list : null;
      const served = known ?? { tools: [] };
      log?.warn('Connector gateway tools/list missed its deadline; answered without the box', {
        deadlineMs,
        served: known ? 'last_known' : 'empty',
        tools: served.tools.length,
      });
      answerJson(response, 200, { jsonrpc: '2.0', id, result: served });
      onToolsList?.(served.tools);
      // The answer may stay out for minutes, and until then the engine has no connectors.
      if (!known) deps.onServed?.(false);

      const late = await asked;
      deps.onServed?.('list' in late && late.list !== null);
      const ms = Math.round(performance.now() - startedMs);
      if ('reason' in late) {
        log?.warn('Connector gateway tools/list failed after its deadline', { reason: describeRefusal(late), ms });
      } else if (!late.list) {
        const { status } = late;
        log?.warn('Connector gateway tools/list arrived after its deadline unreadable', { status, ms });
      } else {
        const { tools } = late.list;
        const changed = JSON.stringify(tools) !== JSON.stringify(served.tools);
        log?.info('Connector gateway tools/list arrived after its deadline', { ms, tools: tools.length, changed });
        if (changed) notices.announce();
      }
    },
    dispose(): void {
      for (const stop of underway) stop.abort(new Error('The endpoint was closed'));
    },
  };
}

/** The `result` of an answer to `tools/list`, with whatever else it holds. */
interface ToolsList extends JsonObject {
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

function toolsListResult({ status, headers, body }: WholeAnswer): ToolsList | null {
  if (status !== 200 || !headers['content-type']?.includes(CONTENT_TYPE_JSON)) return null;
  const result = jsonObjectIn(body.toString())?.result;
  return isToolsList(result) ? result : null;
}

function isToolsList(result: unknown): result is ToolsList {
  return isJsonObject(result) && Array.isArray(result.tools);
}

/** Tells the engine to ask for the tools again: on every event stream it holds open, or else on the next one. */
export class ListChangeNotices {
  readonly #streams = new Set<EventSplice>();
  #owed = false;

  addStream(stream: EventSplice): void {
    this.#streams.add(stream);
    if (this.#owed) this.announce();
  }

  removeStream(stream: EventSplice): void {
    this.#streams.delete(stream);
  }

  announce(): void {
    const taken = [...this.#streams].map((stream) => stream.insert(TOOLS_LIST_CHANGED));
    this.#owed = !taken.includes(true);
  }
}
