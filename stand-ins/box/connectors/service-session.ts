import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport, StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { ListToolsResultSchema, type Tool } from '@modelcontextprotocol/sdk/types.js';
import { type Result, refusal, success } from '../../../src/shared/result.ts';
import { ResponseTooLarge } from './outside-fetch.ts';
import type { ServiceRequest } from './service-request.ts';

const MOST_PAGES = 20;
/** For a farewell, and for finding out how a service talks that takes no requests. */
const FORMALITY_MS = 5000;

/** The service only speaks as services did before sessions. */
class OlderTransport extends Error {}

/** What is done with a service once it has let us in. */
export type Work<Value> = (client: Client) => Promise<Value>;

/** A conversation with an outside service, which may keep something for it from one call to the next. */
export interface ServiceSession {
  /**
   * Begins the session where there is none any more. `makeRequest` is what opens the service now: it may be newer than
   * what has begun the session. The reason of a refusal is a code that administrators are shown in words.
   */
  ask<Value>(makeRequest: () => ServiceRequest, timeoutMs: number, work: Work<Value>): Promise<Result<Value>>;
  /** At once, whatever still runs. */
  end(): Promise<void>;
  /** Once the calls that still run have their answers. */
  endAfterCalls(): Promise<void>;
}

interface Opened {
  readonly client: Client;
  readonly transport: StreamableHTTPClientTransport;
  readonly ready: Promise<void>;
}

export function createServiceSession(fetch: typeof globalThis.fetch): ServiceSession {
  let current: Opened | null = null;
  let headers = new Headers();
  let limitMs = 0;
  const running = new Set<Promise<unknown>>();

  const send: typeof fetch = (address, init = {}) => {
    const given = new Headers(init.headers);
    // Nobody listens between the calls.
    if (init.method === 'GET' && !given.has('last-event-id'))
      return Promise.resolve(new Response(null, { status: 405 }));
    for (const [name, value] of headers) given.set(name, value);
    const limit = new AbortController();
    // Node may collect an `AbortSignal.timeout` that is joined with others: this one is held by its timer.
    setTimeout(() => limit.abort(), init.method === 'DELETE' ? FORMALITY_MS : limitMs).unref();
    const signal = AbortSignal.any([limit.signal, ...(init.signal ? [init.signal] : [])]);
    return fetch(address, { ...init, headers: given, signal });
  };

  function begin({ url }: ServiceRequest): Opened {
    const client = new Client({ name: 'orvanta', version: '1.0.0' });
    const transport = new StreamableHTTPClientTransport(url, { fetch: send });
    return { client, transport, ready: client.connect(transport, { timeout: limitMs }) };
  }

  async function attempt<Value>(request: ServiceRequest, work: Work<Value>): Promise<Value> {
    const known = current;
    const opened = known ?? begin(request);
    current = opened;
    const forget = () => {
      if (current === opened) current = null;
    };
    try {
      await opened.ready;
    } catch (error) {
      forget();
      throw (await speaksOlderTransport(error, request)) ? new OlderTransport() : error;
    }
    try {
      return await work(opened.client);
    } catch (error) {
      const code = error instanceof StreamableHTTPError ? error.code : undefined;
      const mayBeForgotten = known !== null && opened.transport.sessionId !== undefined;
      // Calls beside this one find out by themselves, so the client isn't closed under them.
      if (mayBeForgotten && (code === 404 || code === 400)) forget();
      // Only 404 says for certain that the service hasn't done anything.
      if (mayBeForgotten && code === 404) return attempt(request, work);
      throw error;
    }
  }

  /** Such a service refuses what is sent to it, and begins to talk to whoever only listens. */
  async function speaksOlderTransport(error: unknown, { url, headers: own }: ServiceRequest): Promise<boolean> {
    if (!(error instanceof StreamableHTTPError) || ![400, 404, 405].includes(error.code ?? 0)) return false;
    const asked = new Headers(own);
    asked.set('accept', 'text/event-stream');
    try {
      const answer = await fetch(url, { headers: asked, signal: AbortSignal.timeout(FORMALITY_MS) });
      const isStream = answer.ok && answer.headers.get('content-type')?.startsWith('text/event-stream');
      const reader = answer.body?.getReader();
      const greeting = isStream ? await reader?.read() : undefined;
      await reader?.cancel();
      return /^event: ?endpoint$/m.test(new TextDecoder().decode(greeting?.value));
    } catch {
      return false;
    }
  }

  async function ask<Value>(
    makeRequest: () => ServiceRequest,
    timeoutMs: number,
    work: Work<Value>,
  ): Promise<Result<Value>> {
    const deadline = AbortSignal.timeout(timeoutMs);
    // A service may begin its answer in time and never end it.
    const tooLate = new Promise<never>((_, reject) =>
      deadline.addEventListener('abort', () => reject(deadline.reason), { once: true }),
    );
    const run = async () => {
      const request = makeRequest();
      headers = request.headers;
      limitMs = timeoutMs;
      return attempt(request, work);
    };
    try {
      return success(await Promise.race([run(), tooLate]));
    } catch (error) {
      return refusal(deadline.aborted ? 'timeout' : failureCode(error));
    }
  }

  async function end(): Promise<void> {
    const opened = current;
    current = null;
    await opened?.transport.terminateSession().catch(() => {});
    await opened?.client.close();
  }

  return {
    ask(makeRequest, timeoutMs, work) {
      const answer = ask(makeRequest, timeoutMs, work);
      running.add(answer);
      return answer.finally(() => running.delete(answer));
    },
    end,
    async endAfterCalls() {
      await Promise.all(running);
      await end();
    },
  };
}

function failureCode(error: unknown): string {
  if (error instanceof OlderTransport) return 'transport_not_supported';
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
