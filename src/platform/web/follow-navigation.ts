import { setTimeout as wait } from 'node:timers/promises';
import type { PageTarget } from '../chromium/frame-processes.ts';
import { withoutFragment } from '../chromium/page-navigation.ts';
import type { DocumentRequest } from './document-requests.ts';
import { ADDRESS_CLOSED } from './network/connection-fault.ts';
import type { WebProxy } from './network/web-proxy.ts';
import type { WebPageEvent, WebPageState } from './web-pages.ts';

interface NavigationNeeds {
  readonly target: PageTarget;
  readonly proxy: Pick<WebProxy, 'reasonOfFailure'>;
  /** The last one. */
  readonly request: () => DocumentRequest | null;
  readonly change: (part: Partial<WebPageState>) => void;
  readonly tellLoading: (loads: boolean) => void;
  /** Another entry may be the present one. */
  readonly onEntry: () => void;
  readonly raise: (event: WebPageEvent) => void;
}

const ABORTED = 'ERR_ABORTED';

/**
 * Tells where the main frame of a page is, where it goes, and why it didn't arrive. What it gives back has the address
 * that the frame waits for, without the place within the document.
 */
export function followNavigation(needs: NavigationNeeds): () => string | null {
  const { target, proxy, request, change, tellLoading, onEntry, raise } = needs;
  const { session, targetId } = target;
  let destination: string | null = null;
  const isMain = ({ frameId }: { readonly frameId: string }) => frameId === targetId;

  const fail = async (address: string) => {
    const error = proxy.reasonOfFailure(address) ?? request()?.error ?? (await readErrorPage(target));
    if (error === ADDRESS_CLOSED) raise({ kind: 'refused', address, refusal: 'closed' });
    else if (error !== ABORTED) raise({ kind: 'failed', address, error });
  };

  session.on('Page.frameStartedLoading', (event) => isMain(event) && tellLoading(true));
  session.on('Page.frameStoppedLoading', (event) => {
    if (!isMain(event)) return;
    destination = null;
    tellLoading(false);
  });
  session.on('Page.frameStartedNavigating', (event) => {
    const withinDocument = /sameDocument/i.test(event.navigationType);
    if (!isMain(event) || withinDocument) return;
    destination = withoutFragment(event.url);
    raise({ kind: 'leaving', address: event.url });
  });
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id !== targetId || isEmptyStart(frame.url + (frame.urlFragment ?? ''))) return;
    const address = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '');
    destination = null;
    change({ address, title: '', icon: null });
    onEntry();
    if (frame.unreachableUrl) {
      fail(address).catch(() => {}); // The page has gone on.
      return;
    }
    const asked = request();
    const method = asked && withoutFragment(asked.address) === frame.url ? asked.method : 'GET';
    raise({ kind: 'arrived', address, withinDocument: false, method });
  });
  session.on('Page.navigatedWithinDocument', (event) => {
    if (!isMain(event)) return;
    change({ address: event.url });
    onEntry();
    raise({ kind: 'arrived', address: event.url, withinDocument: true, method: 'GET' });
  });
  return () => destination;
}

/** The empty document that each of our pages begins with is no place to go back to. */
export const isEmptyStart = (address: string) => address.startsWith('about:blank#');

const SWAP_LIMIT_MS = 3000;

/** While one document takes the place of another, Chromium refuses what concerns the whole page. */
export async function betweenDocuments<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  for (const until = Date.now() + SWAP_LIMIT_MS; ; await wait(20)) {
    try {
      return await ask();
    } catch (error) {
      if (!(error as Error).message.includes('Not attached to an active page') || Date.now() > until) throw error;
    }
  }
}

/** Not every failure is heard of as it happens; the page that Chromium shows in the document's place tells it, too. */
async function readErrorPage({ session }: PageTarget): Promise<string> {
  const { result } = await session.send('Runtime.evaluate', { expression: ERROR_CODE, awaitPromise: true });
  const text = String(result.value);
  return text.startsWith('ERR_') ? text : 'ERR_HTTP_RESPONSE_CODE_FAILURE';
}

const ERROR_CODE = `new Promise((resolve) => {
  const read = () => resolve(document.querySelector('.error-code')?.textContent ?? '');
  if (document.readyState === 'complete') read();
  else addEventListener('load', read);
})`;
