import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import {
  CallToolRequestSchema,
  type CallToolResult,
  ListToolsRequestSchema,
  type Tool,
} from '@modelcontextprotocol/sdk/types.js';
import { asJsonObject } from '../../src/contract/json-object.ts';
import { refusal } from '../../src/shared/result.ts';
import { createFaultSwitch, type FaultSwitch } from '../box/fault-switch.ts';
import { type Call, type LocalServer, type Reply, type Stream, startLocalServer } from '../local-server.ts';
import { bearerOf, isKeyPlace, type KeyRequest, type Rights, rightsOf } from './known-keys.ts';
import type { Caller, PracticeService, RecordsOf, ServiceTool } from './practice-service.ts';
import { type CalledService, calledService } from './services.ts';
import { createSignInServer } from './sign-in-pages.ts';

/**
 * Outside services for the practice server to connect, behind one door of their own. Each wants a key or lets people sign
 * in. "/mcp" takes the key anywhere; "/header/mcp", "/bearer/mcp", "/query/mcp", "/basic/mcp" and "/path/KEY/mcp" take it
 * in that place only, and "/sign-in/mcp" only a token.
 */
export interface ToolService {
  /** Begins to listen when it is first asked for. */
  origin(): Promise<string>;
  /** From now on the tool says something else of itself, or with null is gone. The returned function mends it. */
  changeTool(name: string, description: string | null): () => void;
  /** The tokens of everybody who signed in end now; with `all`, nobody can renew theirs either. */
  endTokens(all?: boolean): void;
  /** Its own troubles, for example `POST /bearer/mcp` or `* /*`. */
  readonly faults: Pick<FaultSwitch, 'fail'>;
  /** Ends all faults, and brings back all tools as they were. */
  mend(): void;
  close(): Promise<void>;
}

export function createToolService(recordsOf: RecordsOf): ToolService {
  const changes = new Map<string, string | null>();
  const faults = createFaultSwitch();
  const origin = async () => {
    running ??= start();
    return (await running).origin;
  };
  const signIn = createSignInServer(recordsOf, origin);
  let running: Promise<LocalServer> | null = null;

  const toolsOf = ({ tools }: PracticeService) =>
    tools.flatMap((tool) => {
      const description = changes.has(tool.name) ? changes.get(tool.name) : tool.description;
      return typeof description === 'string' ? [{ ...tool, description }] : [];
    });

  const admitted = ({ request, query, params }: Call, { host }: CalledService): Admitted | null => {
    const asked: KeyRequest = { headers: request.headers, query, inPath: params.key };
    const place = params.key === undefined ? params.way : 'path';
    const account = signIn.accountOf(bearerOf(asked), host);
    if (account !== null && (place === undefined || place === 'sign-in')) return { account, rights: 'all' };
    const rights = place === undefined || isKeyPlace(place) ? rightsOf(asked, place) : null;
    return rights && { account: 'demo', rights };
  };

  const answer = (call: Call): Reply | Stream => {
    const called = calledService(call.request);
    const { way } = call.params;
    if (!called || (way !== undefined && way !== 'sign-in' && !isKeyPlace(way))) return { status: 404 };
    const caller = admitted(call, called);
    const asked = asJsonObject(call.body);
    if (!caller || (caller.rights === 'until called' && asked.method === 'tools/call')) return refused(call, called);
    const tools = toolsOf(called.service);
    if (caller.rights === 'reading' && !mayRead(tools, asked)) return { status: 403 };
    // Nothing has to be told that nobody has asked for, and every request stands for itself.
    if (call.request.method !== 'POST') return { status: 405, headers: { allow: 'POST' } };
    return (response) => {
      const { server } = createServer(called.service, tools, { recordsOf, account: caller.account });
      const transport = new StreamableHTTPServerTransport({ enableJsonResponse: true });
      server
        .connect(transport)
        .then(() => transport.handleRequest(call.request, response, call.body))
        .catch((error: unknown) => {
          console.error('A practice service failed:', error);
          response.destroy();
        });
    };
  };

  const start = () =>
    startLocalServer({
      port: 0,
      around: faults.meet,
      routes: { ...signIn.routes, '* /mcp': answer, '* /path/{key}/mcp': answer, '* /{way}/mcp': answer },
    });

  return {
    origin,
    changeTool(name, description) {
      changes.set(name, description);
      return () => changes.delete(name);
    },
    endTokens: signIn.endTokens,
    faults,
    mend() {
      faults.mendAll();
      changes.clear();
    },
    async close() {
      await (await running)?.close();
    },
  };
}

interface Admitted {
  readonly account: string;
  readonly rights: Rights;
}

function refused({ params }: Call, { service, origin }: CalledService): Reply {
  const path = params.way ? `/${params.way}/mcp` : '/mcp';
  const metadata = `resource_metadata="${origin}/.well-known/oauth-protected-resource${path}"`;
  return {
    status: 401,
    headers: { 'www-authenticate': service.signIn === 'none' ? 'Bearer' : `Bearer ${metadata}` },
    body: { error: 'unauthorized' },
  };
}

function mayRead(tools: readonly ServiceTool[], { method, params }: Readonly<Record<string, unknown>>): boolean {
  if (method !== 'tools/call') return method !== 'tools/list';
  const { name } = asJsonObject(params);
  return tools.every((tool) => tool.name !== name || tool.group === 'read');
}

/** What the service says of a tool. */
export const listed = ({ name, description, inputSchema, group }: ServiceTool): Tool => ({
  name,
  description,
  inputSchema: { ...inputSchema },
  annotations: { readOnlyHint: group === 'read', destructiveHint: group === 'destructive' },
});

function createServer({ name }: PracticeService, tools: readonly ServiceTool[], caller: Caller) {
  const mcp = new McpServer({ name, version: '1.0.0' }, { capabilities: { tools: {} } });
  mcp.server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: tools.map(listed) }));
  mcp.server.setRequestHandler(CallToolRequestSchema, ({ params }): CallToolResult => {
    const answer = run(
      tools.find((tool) => tool.name === params.name),
      asJsonObject(params.arguments),
      caller,
    );
    const text = answer.ok ? JSON.stringify(answer.value, null, 2) : answer.reason;
    return { content: [{ type: 'text', text }], ...(!answer.ok && { isError: true }) };
  });
  return mcp;
}

function run(tool: ServiceTool | undefined, given: Readonly<Record<string, unknown>>, caller: Caller) {
  if (!tool) return refusal('tool_not_available: the service no longer has this tool.');
  const wanted = Object.keys(tool.inputSchema.properties);
  const missing = wanted.filter((field) => typeof given[field] !== 'string' || given[field].trim() === '');
  if (missing.length > 0) return refusal(`invalid_arguments: ${missing.join(', ')} must be given as text.`);
  return tool.run(Object.fromEntries(wanted.map((field) => [field, String(given[field])])), caller);
}
