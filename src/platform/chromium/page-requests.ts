import { readFile } from 'node:fs/promises';
import type { Protocol } from 'devtools-protocol';
import type { Log } from '../log.ts';
import type { NavigationKind, PageOptions } from '../page.ts';
import type { ProtocolSession } from './devtools-connection.ts';
import type { PageFiles } from './page-files.ts';

type PausedRequest = Protocol.Fetch.RequestPausedEvent;

/**
 * No allow-popups: `window.open` gives null, and a link with a target of its own opens nothing. No allow-downloads: a
 * script would save files without a question.
 */
const SANDBOX = 'sandbox allow-scripts allow-same-origin allow-forms allow-modals';

/** What would open a question of the browser's own, reach a device or start a service: a page has what its guard lists. */
const FEATURES = [
  ...['camera', 'microphone', 'display-capture', 'captured-surface-control', 'speaker-selection'],
  ...['on-device-speech-recognition', 'clipboard-read', 'clipboard-write', 'local-fonts', 'window-management'],
  ...['usb', 'hid', 'serial', 'bluetooth', 'midi', 'gamepad', 'xr-spatial-tracking', 'screen-wake-lock'],
  ...['geolocation', 'accelerometer', 'gyroscope', 'magnetometer', 'idle-detection', 'compute-pressure'],
  ...[
    'payment',
    'identity-credentials-get',
    'otp-credentials',
    'digital-credentials-get',
    'digital-credentials-create',
  ],
  ...['publickey-credentials-get', 'publickey-credentials-create', 'storage-access', 'encrypted-media', 'web-share'],
  ...['local-network-access', 'local-network', 'loopback-network', 'deferred-fetch', 'browsing-topics'],
  ...['language-model', 'language-detector', 'translator', 'summarizer', 'writer', 'rewriter'],
];

interface PageRequestsNeeds {
  readonly options: PageOptions;
  readonly files: PageFiles;
  /** Answers /favicon.ico, which Chromium shows as the window's icon. */
  readonly icon?: string;
  /** About the whole browser: it alone sees the requests of every frame and worker. */
  readonly browser: ProtocolSession;
  readonly topFrameId: string;
  /** The platform itself has asked for this document. */
  readonly isOwnLoad: (address: string) => boolean;
  readonly log: Log;
}

/** A worker of the page may ask for what is painted into it, for nothing else; the page itself may not. */
const WORKER_POLICY = "default-src 'none'; script-src 'self'; connect-src 'self'";
const PAINTED = '/painted/';

interface Answer {
  readonly status: number;
  readonly contentType: string;
  readonly body: Buffer;
  readonly location?: string | null;
}

/** Stands between a page and the network: every request is answered from the page's folder or refused. */
export async function answerRequests(needs: PageRequestsNeeds): Promise<void> {
  const { options, browser, topFrameId, isOwnLoad, log } = needs;
  const { guard, origin } = options;
  const permissionsPolicy = FEATURES.filter((feature) => !guard.permissions.includes(feature))
    .map((feature) => `${feature}=()`)
    .join(', ');

  const isAllowed = ({ request, resourceType, frameId, redirectedRequestId }: PausedRequest): boolean => {
    if (resourceType === 'Document' && !isOwnLoad(request.url)) {
      const mainFrame = frameId === topFrameId;
      const kind: NavigationKind = redirectedRequestId ? 'redirect' : mainFrame ? 'navigation' : 'frame';
      if (!guard.allowsNavigation({ kind, address: request.url, mainFrame })) return false;
    }
    if (new URL(request.url).origin === origin && request.method === 'GET') return true;
    guard.onRefused?.(resourceType, request.url);
    return false;
  };

  const answerPainted = options.painted && createPaintedAnswers(browser, options.painted);

  const answer = async (paused: PausedRequest): Promise<void> => {
    const { requestId, request, resourceType, frameId } = paused;
    // Its workers went with the document before it.
    if (resourceType === 'Document' && frameId === topFrameId) answerPainted?.forget();
    if (request.url.startsWith('devtools:')) {
      // The developer tools are a page of the browser's own.
      await browser.send('Fetch.continueRequest', { requestId });
      return;
    }
    if (!isAllowed(paused)) {
      // Any other reason replaces the document that asked by an error page.
      const errorReason = resourceType === 'Document' ? 'Aborted' : 'BlockedByClient';
      await browser.send('Fetch.failRequest', { requestId, errorReason });
      return;
    }
    if (answerPainted && new URL(request.url).pathname.startsWith(PAINTED)) {
      await answerPainted.answer(requestId, new URL(request.url));
      return;
    }
    const { status, contentType, body, location } = await find(request, needs);
    // The protocol has no name of its own for the script of a worker.
    const ofWorker = answerPainted && resourceType === 'Other' && /javascript/.test(contentType);
    const policy = ofWorker ? WORKER_POLICY : options.contentSecurityPolicy;
    // Chromium asks for /favicon.ico by itself.
    if (status === 404 && resourceType !== 'Other') {
      log('The page asks for a file that is not there', { address: request.url });
    }
    await browser.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: [
        { name: 'Content-Type', value: contentType },
        { name: 'Content-Security-Policy', value: `${policy}; ${SANDBOX}` },
        { name: 'Permissions-Policy', value: permissionsPolicy },
        { name: 'X-Content-Type-Options', value: 'nosniff' },
        ...(location ? [{ name: 'Location', value: location }] : []),
      ],
      body: body.toString('base64'),
    });
  };

  browser.on('Fetch.requestPaused', (paused) => {
    answer(paused).catch((error: Error) => {
      log('A request of the page has failed', { address: paused.request.url, error: error.message });
      browser.send('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Failed' }).catch(() => {});
    });
  });
  await browser.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
}

/** Each request is held until there is a frame for it: a worker draws one after another without ever asking in vain. */
function createPaintedAnswers(browser: ProtocolSession, painted: NonNullable<PageOptions['painted']>) {
  const waiting = new Map<string, AbortController>();
  browser.onClosed(forget);

  function forget(): void {
    for (const wait of waiting.values()) wait.abort();
    waiting.clear();
  }

  return {
    forget,
    async answer(requestId: string, { pathname, searchParams }: URL): Promise<void> {
      const name = decodeURIComponent(pathname.slice(PAINTED.length));
      // Only a new worker asks again before it got an answer.
      waiting.get(name)?.abort();
      const wait = new AbortController();
      waiting.set(name, wait);
      const frame = await painted(name, Number(searchParams.get('after')) || 0, wait.signal);
      if (waiting.get(name) === wait) waiting.delete(name);
      const headers = { 'Content-Type': frame?.contentType ?? 'text/plain', 'Frame-Number': `${frame?.number ?? 0}` };
      await browser
        .send('Fetch.fulfillRequest', {
          requestId,
          responseCode: frame ? 200 : 204,
          responseHeaders: Object.entries({ ...headers, 'Cache-Control': 'no-store' }).map(([key, value]) => ({
            name: key,
            value,
          })),
          ...(frame && { body: frame.base64 }),
        })
        // A held request outlives the worker that asked.
        .catch(() => {});
    },
  };
}

async function find(
  { url, headers }: PausedRequest['request'],
  { options, files, icon }: PageRequestsNeeds,
): Promise<Answer> {
  const { pathname, search } = new URL(url);
  if (icon && pathname === '/favicon.ico') return { status: 200, contentType: 'image/png', body: await readFile(icon) };
  if (options.developmentOrigin) {
    // By what is accepted it decides whether a style sheet is one, or a script that adds it.
    return askDevelopmentServer(options.developmentOrigin + pathname + search, headers.Accept ?? '*/*');
  }
  const file = await files.read(options.folder, pathname);
  return file ? { status: 200, ...file } : { status: 404, contentType: 'text/plain', body: Buffer.from('Not found') };
}

async function askDevelopmentServer(address: string, accept: string): Promise<Answer> {
  const response = await fetch(address, { redirect: 'manual', headers: { accept } });
  return {
    status: response.status,
    contentType: response.headers.get('content-type') ?? 'application/octet-stream',
    location: response.headers.get('location'),
    body: Buffer.from(await response.arrayBuffer()),
  };
}
