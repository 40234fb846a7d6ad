import { isJsonObject } from '../../../contract/json-object.ts';
import { ENGINE_BASIC_AUTH_USER } from '../engine-names.ts';
import { EngineEventStream, type EngineEventStreamOptions } from './engine-event-stream.ts';

const ENGINE_EVENT_PATH = '/global/event';
const ENGINE_HEALTH_PATH = '/global/health';
const DEFAULT_REQUEST_TIMEOUT_MS = 30_000;

export interface EngineRequest {
  readonly method: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  readonly path: string;
  readonly query?: Readonly<Record<string, string>>;
  readonly body?: unknown;
  readonly timeoutMs?: number;
}

export interface EngineReply {
  readonly status: number;
  /** Undefined for an empty body, the parsed value where it is JSON, else the text as it came. */
  readonly body: unknown;
}

export interface EngineHealth {
  readonly healthy: boolean;
  readonly version: string;
}

/** The only way of talking to one started engine. */
export class EngineClient {
  readonly #origin: string;
  readonly #authorization: string;

  constructor(origin: string, password: string) {
    this.#origin = origin;
    this.#authorization = `Basic ${Buffer.from(`${ENGINE_BASIC_AUTH_USER}:${password}`).toString('base64')}`;
  }

  /** Fails without an answer only: every status is a reply. */
  async request(request: EngineRequest): Promise<EngineReply> {
    const { method, path, query = {}, body, timeoutMs = DEFAULT_REQUEST_TIMEOUT_MS } = request;
    const url = new URL(this.#origin + path);
    for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value);
    const answer = await fetch(url, {
      method,
      headers: { authorization: this.#authorization, 'content-type': 'application/json' },
      redirect: 'error',
      signal: AbortSignal.timeout(timeoutMs),
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });
    return { status: answer.status, body: readBody(await answer.text()) };
  }

  async health(timeoutMs: number): Promise<EngineHealth | null> {
    try {
      const { status, body } = await this.request({ method: 'GET', path: ENGINE_HEALTH_PATH, timeoutMs });
      if (status !== 200 || !isJsonObject(body) || typeof body.version !== 'string') return null;
      return { healthy: body.healthy === true, version: body.version };
    } catch {
      return null;
    }
  }

  subscribeEvents(options: EngineEventStreamOptions): EngineEventStream {
    return new EngineEventStream(this.#origin + ENGINE_EVENT_PATH, this.#authorization, options);
  }
}

function readBody(text: string): unknown {
  if (text === '') return undefined;
  try {
    return JSON.parse(text) ?? undefined;
  } catch {
    return text;
  }
}
