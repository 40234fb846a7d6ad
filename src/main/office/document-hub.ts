/*
 * Serves each HTTP request with an MCP server and transport of its own, which are closed with the
 * response. The requests share the tool list, the last known state of Word's switch and the set of
 * servers still open. Listing returns the kept list, while a call passes through the log to the
 * one toolset that answers it. When drivers or switches change, the list is described again, and
 * the open servers are told only if it differs.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Server } from '@modelcontextprotocol/sdk/server/index.js';
import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js';
import { DOCUMENT_PROFILE } from '../../contract/document-driver.ts';
import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';
import type { Route } from '../loopback/loopback-endpoint.ts';
import { SPREADSHEET_TOOLSET } from './excel/spreadsheet-tools.ts';
import type { DocumentRegistry } from './hub/document-registry.ts';
import { refusalAnswer } from './hub/tool-answer.ts';
import type { HubContext, ToolArguments, Toolset } from './hub/toolset.ts';
import { PRESENTATION_TOOLSET } from './powerpoint/presentation-tools.ts';
import { WORD_TOOLSET } from './word/word-tools.ts';

const HUB_NAME = 'orvanta-hub';
/** Not the program's own version. */
const HUB_VERSION = '1.0.0';

/** In the order of the list that the model gets. */
const APP_TOOLSETS: readonly Toolset[] = [SPREADSHEET_TOOLSET, PRESENTATION_TOOLSET];

export interface DocumentHubDeps {
  readonly registry: DocumentRegistry;
  /** Whether Word's tools are offered without a connected Word, too. */
  documentsOn(): Promise<boolean>;
  /** What keeps every driver from connecting. */
  whyUnreachable(): Promise<string | null>;
  /** For programs that are reached otherwise than by a driver. */
  readonly toolsets?: readonly Toolset[];
  readonly logger?: Logger;
}

/** Offers the documents that are open in the person's Office programs to the engine, as an MCP server without sessions. */
export interface DocumentHub extends Route {
  /** The tools for now. */
  offeredTools(): readonly Tool[];
  /** After the person has switched one of the programs on or off. */
  noteSwitch(): Promise<void>;
  readonly registry: DocumentRegistry;
}

export function createDocumentHub(deps: DocumentHubDeps): DocumentHub {
  const { registry, documentsOn, whyUnreachable, toolsets = [], logger } = deps;
  // Servers whose response has not closed yet; a change of the list is told to these.
  const open = new Set<Server>();
  // The last answer of `documentsOn`. It starts as false, so until the first request or switch
  // Word's tools are listed only if a Word is connected.
  let documents = false;

  // Kept, since it takes milliseconds to describe them all, and the window asks at every answer.
  let offered = describeAll();
  function offerAnew(): void {
    const now = describeAll();
    // A second PowerPoint yields the same text and so no notice. The order of the tools counts as
    // a difference, too.
    if (JSON.stringify(now) === JSON.stringify(offered)) return;
    offered = now;
    // One server that cannot send must not keep the others from hearing. An engine that misses the
    // notice gets one with its next stream.
    for (const server of open) void server.sendToolListChanged().catch(() => {});
  }
  registry.onDriversChanged(offerAnew);

  function describeAll(): readonly Tool[] {
    const hasWord = documents || registry.snapshot(DOCUMENT_PROFILE).editors.length > 0;
    return [...(hasWord ? [WORD_TOOLSET] : []), ...APP_TOOLSETS, ...toolsets].flatMap(({ offered }) =>
      offered(registry),
    );
  }

  async function noteSwitch(): Promise<void> {
    // Must be stored before the list is described, since describeAll reads this variable.
    documents = await documentsOn();
    offerAnew();
  }

  async function answer(name: string, args: ToolArguments, signal: AbortSignal): Promise<CallToolResult> {
    const context: HubContext = { registry, signal };
    // Asked first, because what keeps drivers from connecting does not concern these programs.
    const driverless = toolsets.find(({ names }) => names.has(name));
    if (driverless) return driverless.answer(name, args, context);
    // Asked at every call and not remembered, so a call works again as soon as the trouble is
    // gone.
    const trouble = await whyUnreachable();
    if (trouble !== null) {
      return refusalAnswer(
        'editor_not_connected',
        `Word, Excel and PowerPoint cannot connect to Orvanta now (${trouble}), and «Подключиться» does not help. Tell the person why. Your next call tries again.`,
      );
    }
    // A name that no toolset knows also lands at Word's, which refuses it as unknown. This holds
    // even while Word's tools are not offered.
    const toolset = APP_TOOLSETS.find(({ names }) => names.has(name)) ?? WORD_TOOLSET;
    return toolset.answer(name, args, context);
  }

  // `facts` is a function so that it is read after the answer: `ms` then covers the whole call. An
  // answer marked as an error is a warning; a thrown error is logged and passed on.
  async function logged(answering: () => Promise<CallToolResult>, facts: () => JsonObject): Promise<CallToolResult> {
    try {
      const result = await answering();
      if (result.isError) logger?.warn('Document tool failed', { ...facts(), code: failureCode(result) });
      else logger?.info('Document tool answered', facts());
      return result;
    } catch (error) {
      logger?.error('Document tool threw', { ...facts(), error: messageOf(error) });
      throw error;
    }
  }

  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const began = performance.now();
    const ms = () => Math.round(performance.now() - began);
    // Stays null for listings and notice streams, so only an unfinished tool call is worth a
    // warning when the response closes.
    let tool: string | null = null;
    try {
      // Catches a switch that nobody reported through noteSwitch, before this request sees the
      // list.
      if ((await documentsOn()) !== documents) await noteSwitch();
      // Loaded with the first request; later ones get the same module from the cache.
      const { CallToolRequestSchema, ListToolsRequestSchema, Server, StreamableHTTPServerTransport } = await import(
        './mcp-server.ts'
      );
      const server = new Server(
        { name: HUB_NAME, version: HUB_VERSION },
        { capabilities: { tools: { listChanged: true } } },
      );
      // Reads the variable at the time of asking, so a server opened earlier still returns the
      // newest list.
      server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: offered }));
      server.setRequestHandler(CallToolRequestSchema, ({ params: { name, arguments: args = {} } }, { signal }) => {
        tool = name;
        const facts = () => ({ tool: name, ...documentFacts(registry, args), ms: ms() });
        return logged(() => answer(name, args, signal), facts);
      });
      // Without a session id generator the transport keeps no sessions. The JSON setting answers a
      // POST with one plain body instead of an event stream.
      const transport = new StreamableHTTPServerTransport({ enableJsonResponse: true });
      open.add(server);
      // Registered before the request is handled, so that an early hang-up is cleaned up as well.
      // 'close' also follows a complete answer; `writableFinished` tells the two apart. Closing
      // the server aborts the signal of a call still running.
      response.on('close', () => {
        open.delete(server);
        if (tool !== null && !response.writableFinished) {
          logger?.warn('Document tool call closed before the answer', { tool, ms: ms() });
        }
        void server.close();
      });
      await server.connect(transport);
      // Begun before the notice, which needs the stream that a GET opens here. It is awaited only
      // afterwards, and a failure still reaches the catch below.
      const handled = transport.handleRequest(request, response);
      // While the engine had no stream, no notice reached it.
      if (request.method === 'GET') await server.sendToolListChanged();
      await handled;
    } catch (error) {
      logger?.error('Document hub request failed', { tool, error: messageOf(error) });
      throw error;
    }
  }

  return { offeredTools: () => offered, noteSwitch, registry, handle };
}

/** Which document a call is about, without a word of what it says. */
function documentFacts(registry: DocumentRegistry, { documentId }: ToolArguments): JsonObject {
  // Tools such as a status call may name no document; the log entry then has no document fields.
  if (typeof documentId !== 'string') return {};
  const located = registry.locate(documentId);
  // An id that the registry does not know is text of the engine's making, so it is not copied into
  // the log.
  return located ? { documentId, driverId: located.driverId } : { documentId: 'unknown' };
}

/**
 * Reads two shapes of failure. 'unknown_tool: draw is not a document tool.' gives 'unknown_tool';
 * a JSON receipt with status 'partial' and a failed code 'locked' gives 'partial:locked'. Without
 * a failed code the status stands alone.
 */
function failureCode({ content }: CallToolResult): string {
  const text = content[0]?.type === 'text' ? content[0].text : '';
  const code = /^([a-z_]+): /.exec(text)?.[1];
  if (code) return code;
  try {
    const receipt: unknown = JSON.parse(text);
    if (!isJsonObject(receipt) || typeof receipt.status !== 'string') return 'unknown';
    const { status, failed } = receipt;
    return isJsonObject(failed) && typeof failed.code === 'string' ? `${status}:${failed.code}` : status;
  } catch {
    // Text that is neither a coded refusal nor JSON must not turn a logged failure into a thrown
    // one.
    return 'unknown';
  }
}
