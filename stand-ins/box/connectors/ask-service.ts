import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport, StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { ListToolsResultSchema, type Tool } from '@modelcontextprotocol/sdk/types.js';
import { type Result, refusal, success } from '../../../src/shared/result.ts';
import { ResponseTooLarge } from './outside-fetch.ts';
import type { ServiceRequest } from './service-request.ts';

const MOST_PAGES = 20;

/** What is done with a service once it has let us in. */
export type Work<Value> = (client: Client) => Promise<Value>;

interface AskOptions {
  readonly fetch: typeof fetch;
  /** For everything together. */
  readonly timeoutMs: number;
}

/** Does some work with an outside service. The reason of a refusal is a code that administrators are shown in words. */
export async function askService<Value>(
  makeRequest: () => ServiceRequest,
  { fetch, timeoutMs }: AskOptions,
  work: Work<Value>,
): Promise<Result<Value>> {
  const deadline = AbortSignal.timeout(timeoutMs);
  const client = new Client({ name: 'orvanta', version: '1.0.0' });
  // A service may begin its answer in time and never end it.
  const tooLate = new Promise<never>((_, reject) =>
    deadline.addEventListener('abort', () => reject(deadline.reason), { once: true }),
  );
  const ask = async () => {
    const { url, headers } = makeRequest();
    const transport = new StreamableHTTPClientTransport(url, {
      requestInit: { headers },
      fetch: (address, init) =>
        fetch(address, { ...init, signal: AbortSignal.any(init?.signal ? [init.signal, deadline] : [deadline]) }),
    });
    await client.connect(transport, { timeout: timeoutMs });
    const value = await work(client);
    if (transport.sessionId) await transport.terminateSession().catch(() => {});
    return value;
  };
  try {
    return success(await Promise.race([ask(), tooLate]));
  } catch (error) {
    return refusal(deadline.aborted ? 'timeout' : failureCode(error));
  } finally {
    await client.close();
  }
}

function failureCode(error: unknown): string {
  if (error instanceof ResponseTooLarge || causeOf(error) instanceof ResponseTooLarge) return 'response_too_large';
  if (error instanceof StreamableHTTPError) {
    const { code = -1 } = error;
    if (code === 401) return 'unauthorized';
    if (code === 403) return 'forbidden';
    // Within its own address a redirect has been followed.
    if (code >= 300 && code < 400) return 'upstream_redirect_offsite';
    return code >= 400 ? `http_${code}` : 'protocol_error';
  }
  return error instanceof TypeError && causeOf(error) ? 'unreachable' : 'protocol_error';
}

const causeOf = (error: unknown) => (error instanceof Error ? error.cause : undefined);

/** Everything that the service offers. */
export async function listTools(client: Client): Promise<readonly Tool[]> {
  const tools: Tool[] = [];
  let cursor: string | undefined;
  for (let page = 0; page < MOST_PAGES; page++) {
    const answer = await client.request(
      { method: 'tools/list', ...(cursor && { params: { cursor } }) },
      ListToolsResultSchema,
    );
    tools.push(...answer.tools);
    cursor = answer.nextCursor;
    if (!cursor) break;
  }
  return tools;
}
