import { once } from 'node:events';
import { type IncomingMessage, request } from 'node:http';
import type { WebProxy } from './network/web-proxy.ts';
import { connectToSite } from './site-socket.ts';
import type { WebFile, WebFileLimits, WebGuard } from './web-pages.ts';
import type { WebProcess } from './web-process.ts';

interface ReadNeeds extends WebFileLimits {
  readonly languages: readonly string[];
  readonly guard: Pick<WebGuard, 'refusalOf'>;
  readonly process: Pick<WebProcess, 'cookiesFor' | 'userAgent'>;
  readonly proxy: Pick<WebProxy, 'connect'>;
}

const MOST_REDIRECTS = 5;
const METHOD = 'GET';

/**
 * Reads a file as a page would, past the browser: Chromium's own way of reading for a program passes by what guards the
 * pages. Each address on the way is asked about.
 */
export async function readWebFile(address: string, needs: ReadNeeds): Promise<WebFile | null> {
  const { timeoutMs, signal: stopped } = needs;
  stopped?.throwIfAborted();
  const end = new AbortController();
  // Node may collect a deadline that AbortSignal.any joins with others; this one is held by its timer.
  const limit = setTimeout(() => end.abort(new Error(`No whole file within ${timeoutMs} ms`)), timeoutMs);
  const signal = stopped ? AbortSignal.any([end.signal, stopped]) : end.signal;
  // Looking names up and connecting know of no signal, and may take longer.
  const tooLate = once(signal, 'abort').then(() => Promise.reject(signal.reason));
  try {
    return await Promise.race([follow(address, needs, signal), tooLate]);
  } finally {
    clearTimeout(limit);
    end.abort();
  }
}

async function follow(address: string, needs: ReadNeeds, signal: AbortSignal): Promise<WebFile | null> {
  let next = new URL(address);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects += 1) {
    const asked = { address: next.href, method: METHOD, type: 'Other', mainFrame: false, page: null };
    if (!/^https?:$/.test(next.protocol) || (await needs.guard.refusalOf(asked))) return null;
    const answer = await ask(next, needs, signal);
    const { statusCode = 0, headers } = answer;
    if (statusCode >= 300 && statusCode < 400 && headers.location) {
      answer.destroy();
      next = new URL(headers.location, next);
      continue;
    }
    const bytes = await readAll(answer, needs.maxBytes);
    answer.destroy();
    return { status: statusCode, contentType: headers['content-type'] ?? '', bytes };
  }
  return null;
}

async function ask(
  address: URL,
  { process, proxy, languages, signedIn }: ReadNeeds,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  const cookie = signedIn && (await process.cookiesFor(address.href));
  // Nothing is waited for after this: a connection that fails while nobody listens to it would end the program.
  const socket = await connectToSite(address, proxy);
  return new Promise((resolve, reject) => {
    const headers = {
      Host: address.host,
      Accept: 'image/*,*/*;q=0.8',
      'Accept-Encoding': 'identity',
      'Accept-Language': languages
        .map((language, index) => (index ? `${language};q=${1 - index / 10}` : language))
        .join(),
      'User-Agent': process.userAgent,
      ...(cookie && { Cookie: cookie }),
    };
    const path = address.pathname + address.search;
    const asking = request({ method: METHOD, path, headers, createConnection: () => socket, signal }, resolve);
    asking.once('error', (error) => {
      socket.destroy();
      reject(error);
    });
    asking.end();
  });
}

/** Null when there is more than that. */
async function readAll(answer: IncomingMessage, maxBytes: number): Promise<Buffer | null> {
  const pieces: Buffer[] = [];
  let length = 0;
  for await (const piece of answer as AsyncIterable<Buffer>) {
    length += piece.length;
    if (length > maxBytes) return null;
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}
