import { CALLED_HOST_HEADER, isPracticeHost, serviceAt } from '../../tool-service/services.ts';
import type { ToolService } from '../../tool-service/tool-service.ts';

const MOST_BYTES = 16 * 1024 * 1024;
/** For requests that have no limit of their own. */
const TIMEOUT_MS = 15_000;

export class ResponseTooLarge extends Error {}

/** Reaches every address, and the practice services by their names. */
export function createOutsideFetch({ origin }: Pick<ToolService, 'origin'>): typeof fetch {
  return async (input, given) => {
    const init = { ...given, signal: given?.signal ?? AbortSignal.timeout(TIMEOUT_MS) };
    const url = new URL(input instanceof Request ? input.url : input);
    const { hostname } = url;
    if (!isPracticeHost(hostname)) return limited(await fetch(input, init));
    if (!serviceAt(hostname)) throw new TypeError('fetch failed', { cause: new Error(`${hostname} isn't known`) });
    const headers = new Headers(init.headers);
    headers.set(CALLED_HOST_HEADER, hostname);
    return limited(await fetch(new URL(url.pathname + url.search, await origin()), { ...init, headers }));
  };
}

/** The same answer, which fails once it has become too large to be one. */
function limited(response: Response): Response {
  if (!response.body) return response;
  let bytes = 0;
  const counter = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, controller) {
      bytes += piece.length;
      if (bytes > MOST_BYTES) controller.error(new ResponseTooLarge());
      else controller.enqueue(piece);
    },
  });
  const { status, statusText, headers } = response;
  return new Response(response.body.pipeThrough(counter), { status, statusText, headers });
}
