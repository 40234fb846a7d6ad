import type { Protocol } from 'devtools-protocol';
import type { ProtocolSession } from '../chromium/devtools-connection.ts';
import type { Log } from '../log.ts';
import type { WebProxy } from './network/web-proxy.ts';
import type { ChromiumWebPage } from './web-page.ts';
import type { WebGuard } from './web-pages.ts';

/**
 * What is paused: all that carries data while the guard judges it, else next to nothing. Each pause costs 2 ms and brings
 * along the whole body twice, by which Chromium ends when there are some 100 MB of it.
 */
const DATA = ['Document', 'XHR', 'Fetch', 'Ping', 'Other'] as const;
/** Chromium asks for the proxy's password only where a request is paused. It does so once, and then knows it. */
const UNTIL_PROXY_IS_KNOWN = ['Document'] as const;
const NOTHING = [] as const;

const EMPTY = Buffer.from('<!doctype html>').toString('base64');

interface WebRequestsNeeds {
  readonly browser: ProtocolSession;
  readonly guard: Pick<WebGuard, 'refusalOf' | 'judgesData'>;
  readonly pageOf: (frameId: string) => ChromiumWebPage | null;
  /** The address without its last part, the place within the document. */
  readonly pageOnItsWayTo: (address: string) => ChromiumWebPage | null;
  readonly proxy: Pick<WebProxy, 'user' | 'password' | 'isKnown' | 'onKnown'>;
  /** The address of the front page, which is empty and never leaves the machine. */
  readonly frontPage: string;
  readonly log: Log;
}

export interface RequestWatch {
  /** Settles once the browser asks the guard about every kind of request that it now wants to judge. */
  review(): Promise<unknown>;
}

/**
 * Pauses what pages and their workers send until the guard has let it go. Must stand before the first worker starts:
 * Chromium widens it later for those that run, but puts none in their way.
 */
export function guardRequests({
  browser,
  guard,
  pageOf,
  pageOnItsWayTo,
  proxy,
  frontPage,
  log,
}: WebRequestsNeeds): RequestWatch {
  const answer = async ({ requestId, request, resourceType, frameId }: Protocol.Fetch.RequestPausedEvent) => {
    if (request.url.startsWith(frontPage)) {
      const responseHeaders = [{ name: 'Content-Type', value: 'text/html' }];
      await browser.send('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders, body: EMPTY });
      return;
    }
    const address = request.url + (request.urlFragment ?? '');
    const sending = pageOf(frameId);
    // A site's service worker may ask for a document in the place of the page that wants it.
    const page = sending ?? pageOnItsWayTo(request.url);
    const mainFrame = sending ? resourceType === 'Document' && sending.targetId === frameId : page !== null;
    // Chromium leaves small letters in the names that it doesn't know for its own, such as "patch".
    const method = request.method.toUpperCase();
    const { Origin: origin, Referer: whole = '' } = request.headers;
    // To another site a page names its origin at most, which could be taken for the address of its first page.
    const sender = URL.parse(whole)?.origin === new URL(request.url).origin ? whole : origin;
    const refusal = await guard.refusalOf({ address, method, type: resourceType, mainFrame, page, sender });
    if (!refusal) {
      await browser.send('Fetch.continueRequest', { requestId });
      return;
    }
    // For any other reason the document that is there would be replaced by an error page.
    const errorReason = resourceType === 'Document' ? 'Aborted' : 'BlockedByClient';
    await browser.send('Fetch.failRequest', { requestId, errorReason });
    if (mainFrame && refusal !== 'stopped') page?.raise({ kind: 'refused', address, refusal });
  };

  browser.on('Fetch.requestPaused', (paused) => {
    answer(paused).catch((error: Error) => {
      // The page went while it waited, or the guard has failed: then nothing leaves.
      browser.send('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Failed' }).then(
        () => log('A request of a web page could not be judged', { error: error.message }),
        () => {},
      );
    });
  });
  browser.on('Fetch.authRequired', ({ requestId, authChallenge }) => {
    const authChallengeResponse =
      authChallenge.source === 'Proxy'
        ? { response: 'ProvideCredentials' as const, username: proxy.user, password: proxy.password }
        : // The site shows a page of its own.
          { response: 'CancelAuth' as const };
    browser.send('Fetch.continueWithAuth', { requestId, authChallengeResponse }).catch(() => {});
  });

  const typesNow = () => (guard.judgesData() ? DATA : proxy.isKnown ? NOTHING : UNTIL_PROXY_IS_KNOWN);
  const watch = () => {
    const patterns = types.map((resourceType) => ({ urlPattern: '*', resourceType }));
    const watched = browser.send('Fetch.enable', {
      handleAuthRequests: true,
      // Without any, Chromium would never see the workers that run before the guard judges.
      patterns: [{ urlPattern: `${frontPage}*` }, ...patterns],
    });
    watched.catch(() => {}); // Whoever waits for it hears that the browser has gone.
    return watched;
  };
  let types: readonly Protocol.Network.ResourceType[] = typesNow();
  let watched = watch();
  const review = () => {
    const next = typesNow();
    if (next !== types) {
      types = next;
      watched = watch();
    }
    return watched;
  };
  proxy.onKnown(() => void review());
  return { review };
}
