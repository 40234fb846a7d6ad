import { Agent, type IncomingMessage, request } from 'node:http';

/** Less than any server keeps an idle connection: a request never meets one that is just being closed. */
const IDLE_CONNECTION_MS = 1000;
const REDIRECTS: ReadonlySet<number | undefined> = new Set([301, 302, 303, 307, 308]);
const agent = new Agent({ keepAlive: true, timeout: IDLE_CONNECTION_MS });

export interface OpenAnswerInit {
  readonly method: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body?: string;
  readonly signal: AbortSignal;
}

/**
 * Sends a request and gives the answer as soon as it begins. It has no time limit but the signal, where `fetch` has one
 * of its own that no caller can change.
 */
export function openAnswer(url: URL, { method, headers, body, signal }: OpenAnswerInit): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const length = body === undefined ? {} : { 'content-length': String(Buffer.byteLength(body)) };
    const sent = request(url, { agent, method, headers: { ...headers, ...length }, signal }, (answer) => {
      if (!REDIRECTS.has(answer.statusCode)) return resolve(answer);
      answer.destroy();
      reject(new Error(`Engine answered with a redirect (${answer.statusCode})`));
    });
    // Also once the answer has begun: its reader learns of the failure from the answer.
    sent.on('error', reject);
    sent.end(body);
  });
}
