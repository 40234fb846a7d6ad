/**
 * Fetches a web page as text and follows redirects by hand, so that `allow` can be asked before
 * another host is contacted. `fetchPage` loops over `open`, which gives either the finished page
 * or the next address; `readPage` checks status and type, reads within the size limit and decodes.
 * The time limit starts afresh for each address, while `abort` ends whichever request is running.
 */
const TIME_LIMIT_MS = 30_000;
const MAX_PAGE_BYTES = 5 * 1024 * 1024;
const MAX_REDIRECTS = 5;

export interface Page {
  readonly address: URL;
  readonly type: string;
  readonly text: string;
}

/** `allow` is asked again when the address leads on to another site. */
export async function fetchPage(
  url: string,
  allow: (address: URL) => Promise<void>,
  abort: AbortSignal,
): Promise<Page> {
  let address = webAddress(url);
  await allow(address);
  // Zero to five inclusive makes six requests at most: the first one and five redirects. A sixth
  // redirect ends in the error below.
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects += 1) {
    const found = await open(address, abort);
    if (!(found instanceof URL)) return found;
    // `host` includes a port that isn't the default, so a move to port 8080 asks again, while one
    // from http to https on the same name doesn't.
    if (found.host !== address.host) await allow(found);
    address = found;
  }
  throw new Error(`${url} only leads from one address to the next. Try another page.`);
}

function webAddress(text: string): URL {
  const address = URL.canParse(text) ? new URL(text) : null;
  if (address?.protocol === 'https:' || address?.protocol === 'http:') return address;
  throw new Error(`${text} is no web address. Give a full one that begins with https:// or http://.`);
}

/** The page, or the address that it leads on to. */
async function open(address: URL, abort: AbortSignal): Promise<Page | URL> {
  const limit = new AbortController();
  // Node may collect an `AbortSignal.timeout` that is joined with others: this one is held by its timer.
  const timer = setTimeout(() => limit.abort(), TIME_LIMIT_MS);
  const signal = AbortSignal.any([abort, limit.signal]);
  try {
    const response = await fetch(address, { redirect: 'manual', signal, headers: { accept: 'text/html, text/*' } });
    const next = response.headers.get('location');
    // The `await` matters: without it the timer would be cleared and the `catch` left behind
    // before the body is read.
    if (response.status < 300 || response.status > 399 || !next) return await readPage(address, response);
    await response.body?.cancel();
    // `next` may be relative: "/b" is resolved against the current address. `webAddress` then
    // refuses a redirect to any scheme but http and https.
    return webAddress(new URL(next, address).href);
  } catch (error) {
    // The order tells the causes apart: first the caller's abort, then the time limit, then the
    // `TypeError` with which `fetch` reports a network failure. Refusals from `readPage` pass as
    // they are.
    abort.throwIfAborted();
    if (signal.aborted) throw new Error(`${address.host} timed out. Try another page.`);
    if (!(error instanceof TypeError)) throw error;
    throw new Error(`${address.host} could not be reached. Check the address or try another page.`, { cause: error });
  } finally {
    clearTimeout(timer);
  }
}

async function readPage(address: URL, response: Response): Promise<Page> {
  const type = response.headers.get('content-type') ?? 'text/plain';
  const refusal = refusalOf(response, type);
  if (refusal) {
    await response.body?.cancel();
    throw new Error(`${address.host} ${refusal}`);
  }
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of response.body ?? []) {
    pieces.push(piece);
    size += piece.length;
    // Checked while reading, so an endless body is dropped soon after the limit; leaving the loop
    // also cancels the stream.
    if (size > MAX_PAGE_BYTES) throw new Error(`${address.host} gave a page that is too large. Try a narrower one.`);
  }
  return { address, type, text: decode(Buffer.concat(pieces), type) };
}

function refusalOf({ ok, status }: Response, type: string): string | null {
  if (!ok) return `answered with status ${status}. Check the address or try another page.`;
  // Lets "text/html" and "application/xhtml+xml" through, but not "image/png" or
  // "application/pdf".
  if (/^(text\/|application\/([\w.+-]*\+)?(json|xml)\b)/.test(type)) return null;
  return `gave a file of the type ${type}, which is no page. Tell the person if they need it.`;
}

function decode(bytes: Buffer, type: string): string {
  const charset = /charset="?([\w-]+)/i;
  // The header wins; otherwise the first 1024 bytes are searched, as a page may name its charset
  // in a meta tag. Latin-1 turns every byte into one character, so this search can't fail on an
  // unknown encoding.
  const named = charset.exec(type)?.[1] ?? charset.exec(bytes.subarray(0, 1024).toString('latin1'))?.[1] ?? 'utf-8';
  try {
    // Throws for a label that it doesn't know; the bytes are then read as UTF-8.
    return new TextDecoder(named).decode(bytes);
  } catch {
    return bytes.toString();
  }
}
