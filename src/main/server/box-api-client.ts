import {
  AUTHORIZATION_HEADER,
  bearer,
  REDIRECTS_REFUSED,
  REQUEST_TIMEOUT_MS,
  resolveServerUrl,
} from '../../contract/box-requests.ts';
import type { ServerAddress } from '../../shared/server-address.ts';
import type { Logger } from '../shell/log/logger.ts';

/** What came of a request: trouble on the way is a value, never an exception. */
export type BoxReply =
  | { readonly outcome: 'response'; readonly status: number; readonly body: unknown }
  | { readonly outcome: 'unreachable' }
  | { readonly outcome: 'no_session' };

const NAMED_READS = {
  me: '/v1/me',
  models: '/v1/models',
} as const;

export type NamedRead = keyof typeof NAMED_READS;

export interface BoxApiHooks {
  getToken(): string | null;
  onDiscardToken(): void;
  onPromptLogin(): void;
}

/** Carries every authorised request to the server, so that token, redirects and deadlines are the same for all. */
export class BoxApiClient {
  readonly #address: ServerAddress;
  readonly #logger: Logger;
  readonly #hooks: BoxApiHooks;

  constructor(address: ServerAddress, logger: Logger, hooks: BoxApiHooks) {
    this.#address = address;
    this.#logger = logger;
    this.#hooks = hooks;
  }

  request(name: NamedRead): Promise<BoxReply> {
    const url = resolveServerUrl(this.#address.origin, NAMED_READS[name]);
    return this.#send(url, { method: 'GET' }, REQUEST_TIMEOUT_MS, `Request ${name}`);
  }

  async #send(url: string, request: RequestInit, timeoutMs: number, label: string): Promise<BoxReply> {
    const token = this.#hooks.getToken();
    if (token === null) {
      this.#hooks.onPromptLogin();
      return { outcome: 'no_session' };
    }
    try {
      const answer = await fetch(url, {
        ...request,
        headers: { ...request.headers, [AUTHORIZATION_HEADER]: bearer(token) },
        redirect: REDIRECTS_REFUSED,
        signal: AbortSignal.timeout(timeoutMs),
      });
      // An answer to an earlier session says nothing about the one that has begun since.
      if (answer.status === 401 && this.#hooks.getToken() === token) {
        this.#hooks.onDiscardToken();
        this.#hooks.onPromptLogin();
      }
      return { outcome: 'response', status: answer.status, body: parsedBody(await answer.text()) };
    } catch {
      this.#logger.warn(`${label} did not reach ${this.#address.origin}`);
      return { outcome: 'unreachable' };
    }
  }
}

function parsedBody(text: string): unknown {
  try {
    return text === '' ? null : JSON.parse(text);
  } catch {
    return null;
  }
}
