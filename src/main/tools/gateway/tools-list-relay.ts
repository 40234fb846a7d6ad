import type { ServerResponse } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import type { Logger } from '../../log/logger.ts';
import { answerJson } from '../endpoint/answer-json.ts';
import { describeRefusal, type GatewayClient, type GatewayRefusal, type GatewayRequest } from './gateway-client.ts';
import type { ListChangeNotices } from './list-change-notices.ts';
import { type ToolsList, toolsListResult } from './tools-list.ts';

const TOOLS_LIST_DEADLINE_MS = 1000;
const LATE_TOOLS_LIST_CEILING_MS = 120_000;

export interface ToolsListRelayDeps {
  readonly client: GatewayClient;
  readonly notices: ListChangeNotices;
  readonly toolsListDeadlineMs?: number | undefined;
  onToolsList?(tools: readonly unknown[]): void;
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

      const late = await asked;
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
