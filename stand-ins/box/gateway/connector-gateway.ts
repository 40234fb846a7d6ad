import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { isInitializeRequest } from '@modelcontextprotocol/sdk/types.js';
import { z } from 'zod';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes, Stream } from '../../local-server.ts';
import { newSecret } from '../accounts/sessions.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply } from '../checked-routes.ts';
import { createGatewayServer } from './gateway-server.ts';
import { publishedTools } from './published-tools.ts';

/** Engines that were killed leave theirs behind. */
const MOST_CONVERSATIONS = 200;

interface Conversation {
  readonly personId: string;
  readonly transport: StreamableHTTPServerTransport;
  tellChange(tools: string): Promise<void>;
}

export interface ConnectorGateway {
  readonly routes: Routes;
  /** Something may have changed: whoever then has an outdated list of tools is told so. */
  tellChanges(): void;
}

/** Gives each engine the connected services of its person, whatever session token the person has by then. */
export function createConnectorGateway(parts: BoxParts): ConnectorGateway {
  const conversations = new Map<string, Conversation>();

  async function begin(personId: string): Promise<StreamableHTTPServerTransport> {
    const { server, tellChange } = createGatewayServer(parts, personId);
    const transport: StreamableHTTPServerTransport = new StreamableHTTPServerTransport({
      sessionIdGenerator: newSecret,
      enableJsonResponse: true,
      onsessioninitialized(id) {
        conversations.set(id, { personId, transport, tellChange });
        const [oldest] = conversations;
        if (conversations.size > MOST_CONVERSATIONS && oldest) void oldest[1].transport.close();
      },
    });
    await server.connect(transport);
    server.onclose = () => void conversations.delete(transport.sessionId ?? '');
    return transport;
  }

  const route = parts.routes.forPeople({ body: z.unknown() }, async ({ person, request, body }) => {
    const id = request.headers['mcp-session-id'];
    const known = conversations.get(String(id));
    if (id && known?.personId !== person.id) return notFound;
    const transport = known?.transport ?? (isInitializeRequest(body) ? await begin(person.id) : null);
    if (!transport) return notFound;
    const answer: Stream = (response) => {
      transport.handleRequest(request, response, body).catch((error: unknown) => {
        console.error('The connector gateway failed:', error);
        response.destroy();
      });
    };
    return new ReadyReply(answer);
  });

  return {
    routes: Object.fromEntries(['GET', 'POST', 'DELETE'].map((method) => [`${method} /${WIRE_VERSION}/mcp`, route])),
    tellChanges() {
      // Read once for each person: this stands behind every request, and engines that were killed are still listed.
      const lists = new Map<string, string>();
      const tell = async ({ personId, tellChange }: Conversation) => {
        const tools = lists.get(personId) ?? JSON.stringify(publishedTools(parts, personId));
        lists.set(personId, tools);
        await tellChange(tools);
      };
      for (const conversation of conversations.values()) {
        tell(conversation).catch((error: unknown) => console.error('The connector gateway failed:', error));
      }
    },
  };
}

/** On this the other side begins anew. */
const notFound = new ReadyReply({
  status: 404,
  body: { jsonrpc: '2.0', id: null, error: { code: -32001, message: 'Session not found' } },
});
