/*
 * Keeps one connection to a remote MCP server and offers the tools it lists as engine tools.
 * `connect` queues a fresh attempt that swaps the shared `connection`; `tools` and `instructions`
 * read whatever is connected at that moment. A call asks for permission, goes to the server and
 * has its result turned into an answer; if the server has lost the session, it connects anew and
 * tries once more. `dispose` aborts a running attempt and waits for it before it closes the
 * client.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport, StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { RequestOptions } from '@modelcontextprotocol/sdk/shared/protocol.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import {
  type CallToolResult,
  type ContentBlock,
  ErrorCode,
  McpError,
  type Tool,
  ToolListChangedNotificationSchema,
} from '@modelcontextprotocol/sdk/types.js';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import type { ConfiguredToolServer } from '../configuration/engine-configuration.ts';
import type { FileContent } from '../conversations/conversation.ts';
import { ENGINE_VERSION } from '../protocol.ts';
import type { EngineTool, ToolAnswer } from '../tools/engine-tool.ts';
import { patientFetch } from './patient-fetch.ts';

/** For greeting a server and reading its list; calls have the configuration's own limit. */
const CONNECT_LIMIT_MS = 20_000;
/** How a server says that it no longer knows this connection. */
const SESSION_LOST = 404;

/**
 * `calls` holds the requests still in flight, so that a replaced client is closed only after they
 * settle.
 */
interface Connection {
  readonly client: Client;
  readonly calls: Set<Promise<unknown>>;
  offered: readonly Tool[];
}

/** One server of the configuration, and what it offers while it can be reached. */
export interface ToolServer {
  tools(): readonly EngineTool[];
  instructions(): string | undefined;
  /** Never fails: a server that can't be reached offers nothing, and the log says so. */
  connect(): Promise<void>;
  dispose(): Promise<void>;
}

export function createToolServer({ name, url, headers, timeoutMs }: ConfiguredToolServer): ToolServer {
  let connection: Connection | null = null;
  // The tail of the queue of attempts: a new one starts when the one before is through, so two
  // never swap `connection` at the same time.
  let connecting = Promise.resolve();
  const ended = new AbortController();
  const limits = { timeout: CONNECT_LIMIT_MS, signal: ended.signal };

  const open = async (): Promise<Connection> => {
    const client = new Client({ name: 'engine', version: ENGINE_VERSION });
    const opened: Connection = { client, calls: new Set(), offered: [] };
    // The handler writes to its own `opened`, so a late notice from a replaced client can't change
    // what the new connection offers.
    client.setNotificationHandler(ToolListChangedNotificationSchema, async () => {
      opened.offered = await listTools(client, limits);
    });
    try {
      const transport = new StreamableHTTPClientTransport(new URL(url), {
        requestInit: { headers },
        fetch: patientFetch,
      });
      await client.connect(transport as Transport, limits);
      opened.offered = await listTools(client, limits);
      // Set only now: an earlier failure is thrown and logged by `connectAnew`, and would
      // otherwise be reported twice.
      client.onerror = (error) => console.warn(`Tool server "${name}": ${error.message}`);
      return opened;
    } catch (error) {
      await leave(client);
      throw error;
    }
  };

  const connectAnew = async () => {
    // The old connection goes on serving until the attempt has succeeded or failed.
    const before = connection;
    try {
      connection = await open();
    } catch (error) {
      connection = null;
      if (!ended.signal.aborted) {
        console.warn(`Tool server "${name}" can't be reached and offers nothing: ${messageOf(error)}`);
      }
    }
    // Calls that still run are heard out.
    if (before) void Promise.allSettled(before.calls).then(() => leave(before.client));
  };
  const connect = () => {
    connecting = connecting.then(connectAnew);
    return connecting;
  };

  const call = async (tool: string, args: JsonObject, signal: AbortSignal): Promise<CallToolResult> => {
    // Held for the whole call, because a reconnect may swap `connection` meanwhile and the promise
    // must leave the same set that it joined.
    const current = connection;
    if (!current) throw new Error('there is no connection');
    const options = { timeout: timeoutMs, signal };
    const result = current.client.callTool({ name: tool, arguments: args }, undefined, options);
    current.calls.add(result);
    try {
      return (await result) as CallToolResult;
    } finally {
      current.calls.delete(result);
    }
  };

  const asEngineTool = ({ name: tool, description = '', inputSchema }: Tool): EngineTool => {
    const id = `${name}_${tool}`;
    return {
      id,
      description,
      parameters: inputSchema,
      async execute(args, { ask, abort }) {
        await ask({ permission: id, patterns: ['*'], always: ['*'], metadata: {} });
        // Permission is asked once for both tries. The second `catch` covers the first try and the
        // repeated one, so a 404 on the repeat ends as a fault and not in a loop.
        const result = await call(tool, args, abort)
          .catch(async (error: unknown) => {
            // A lost session means that the server didn't recognise the connection. After any
            // other failure the work may already be done, so the call isn't repeated by itself.
            if (!(error instanceof StreamableHTTPError) || error.code !== SESSION_LOST) throw error;
            await connect();
            return call(tool, args, abort);
          })
          .catch((error: unknown) => {
            // When the caller gave up, its own abort reason is thrown instead of advice about the
            // server.
            abort.throwIfAborted();
            throw callFault(id, error);
          });
        // Stands outside the catches, so a failure that the tool itself reports keeps its words
        // and gets no advice about repeating.
        return toolAnswer(result);
      },
    };
  };

  return {
    tools: () => connection?.offered.map(asEngineTool) ?? [],
    instructions: () => connection?.client.getInstructions(),
    connect,
    async dispose() {
      ended.abort();
      // A queued attempt may still set `connection`; closing before it ends could leave a client
      // open.
      await connecting;
      if (connection) await leave(connection.client);
      connection = null;
    },
  };
}

/** What it still was about to say is no fault then. */
function leave(client: Client): Promise<void> {
  client.onerror = () => {};
  return client.close();
}

async function listTools(client: Client, limits: RequestOptions): Promise<readonly Tool[]> {
  const tools: Tool[] = [];
  let cursor: string | undefined;
  // The first request carries no cursor; each further one passes on the cursor of the page before,
  // until a page comes without one.
  do {
    const page = await client.listTools(cursor ? { cursor } : {}, limits);
    tools.push(...page.tools);
    cursor = page.nextCursor;
  } while (cursor);
  return tools;
}

/** A connection can also be lost after the call has done its work. */
function callFault(id: string, error: unknown): Error {
  // `RequestTimeout` is an `McpError` too, but the SDK raises it itself when the limit passes. It
  // therefore gets the advice below, as a failed transport does, while other protocol errors pass
  // unchanged.
  const isAnswer = error instanceof McpError && error.code !== ErrorCode.RequestTimeout;
  if (isAnswer) return error;
  const reason =
    error instanceof McpError ? `${id} timed out` : `The server of ${id} could not be reached: ${messageOf(error)}`;
  const advice = 'Before you repeat an action, check whether it happened; otherwise go on without it.';
  return new Error(`${reason}. ${advice}`, { cause: error });
}

/** A result that tells of a failure fails the call, with the server's own words. */
function toolAnswer({ content, structuredContent, isError }: CallToolResult): ToolAnswer {
  const output = content.map(textOf).filter(Boolean).join('\n');
  if (isError) throw new Error(output || 'The tool failed and did not say why.');
  const attachments = content.flatMap(attachmentOf);
  // Text wins over structured content: `{"rate":90}` is written out as JSON only when no block
  // gave any text.
  return {
    output: output || (structuredContent ? JSON.stringify(structuredContent) : ''),
    ...(attachments.length > 0 && { attachments }),
  };
}

function textOf(block: ContentBlock): string {
  if (block.type === 'text') return block.text;
  if (block.type === 'resource') return 'text' in block.resource ? block.resource.text : block.resource.uri;
  return block.type === 'resource_link' ? `${block.name}: ${block.uri}` : '';
}

function attachmentOf(block: ContentBlock): readonly FileContent[] {
  if (block.type !== 'image') return [];
  return [{ type: 'file', mime: block.mimeType, url: `data:${block.mimeType};base64,${block.data}` }];
}
