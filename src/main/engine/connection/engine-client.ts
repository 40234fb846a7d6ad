import { text } from 'node:stream/consumers';
import { isJsonObject } from '../../../contract/json-object.ts';
import { ENGINE_BASIC_AUTH_USER } from '../engine-names.ts';
import { EngineEventStream, type EngineEventStreamOptions } from './engine-event-stream.ts';
import { openAnswer } from './open-answer.ts';

const ENGINE_EVENT_PATH = '/global/event';
const ENGINE_HEALTH_PATH = '/global/health';
/** What the engine would do in a folder. */
export const ENGINE_CONFIG_PATH = '/config';
export const ENGINE_SKILL_PATH = '/skill';
export const ENGINE_INSTANCE_DISPOSE_PATH = '/instance/dispose';
/** Followed by the name of a server of tools. */
export const ENGINE_MCP_PATH = '/mcp';

const DEFAULT_REQUEST_TIMEOUT_MS = 30_000;

export interface EngineRequest {
  readonly method: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  readonly path: string;
  readonly query?: Readonly<Record<string, string>>;
  readonly body?: unknown;
  /** Of the whole exchange. */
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

/** The engine may still be at what it was asked. */
export class EngineTimeout extends Error {
  constructor(timeoutMs: number) {
    super(`The engine did not answer within ${timeoutMs} ms`);
    this.name = 'EngineTimeout';
  }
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
    const limit = new AbortController();
    const timer = setTimeout(() => limit.abort(), timeoutMs);
    try {
      const answer = await openAnswer(url, {
        method,
        headers: { authorization: this.#authorization, 'content-type': 'application/json' },
        signal: limit.signal,
        ...(body !== undefined && { body: JSON.stringify(body) }),
      });
      return { status: answer.statusCode ?? 0, body: readBody(await text(answer)) };
    } catch (error) {
      throw limit.signal.aborted ? new EngineTimeout(timeoutMs) : error;
    } finally {
      clearTimeout(timer);
    }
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
    return new EngineEventStream(new URL(this.#origin + ENGINE_EVENT_PATH), this.#authorization, options);
  }
}

function readBody(body: string): unknown {
  if (body === '') return undefined;
  try {
    return JSON.parse(body) ?? undefined;
  } catch {
    return body;
  }
}
