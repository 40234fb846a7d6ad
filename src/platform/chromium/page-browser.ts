import { constants } from 'node:os';
import { OLDEST_CHROMIUM, OldBrowser, type PageGone } from '../application/application.ts';
import type { BrowserFlagOptions } from './browser-flags.ts';
import { type BrowserExit, type BrowserProcess, startBrowser } from './browser-process.ts';
import type { ProtocolConnection, ProtocolSession } from './devtools-connection.ts';

export interface OpenedPage {
  readonly browser: BrowserProcess;
  readonly session: ProtocolSession;
  /** Also the id of the page's top frame. */
  readonly targetId: string;
}

export type PageFailure = Omit<PageGone, 'page'>;

/** A browser with one page, which live and end together. */
export interface PageBrowser {
  /** Settles once its process runs. */
  readonly started: Promise<unknown>;
  readonly opened: Promise<OpenedPage>;
  /** The page's process or the whole browser has ended, and nobody wanted it; else it never settles. */
  readonly failed: Promise<PageFailure>;
  /** Settles when nothing of them is left on this machine; never fails. */
  readonly ended: Promise<void>;
  end(): void;
}

/** The flags are asked for after the caller's own turn. */
export function openPageBrowser(flags: () => BrowserFlagOptions): PageBrowser {
  let wanted = false;
  let wasThere = false;
  let fail: (failure: PageFailure) => void = () => {};
  const failed = new Promise<PageFailure>((settle) => {
    fail = settle;
  });
  const end = () => {
    wanted = true;
    started.then((browser) => browser.end()).catch(() => {});
  };
  const started = Promise.resolve().then(() => startBrowser(flags()));
  const opened = started.then(async (browser) => {
    const { connection } = browser;
    // Asked first: an old one may not understand the rest.
    const [, page] = await Promise.all([refuseOld(connection.browser), onlyPage(connection)]);
    // A browser without a display outlives its last window.
    page.session.onClosed(() => void browser.end());
    connection.browser.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      if (targetId === page.targetId) fail({ reason: reasonOf(status), exitCode: errorCode });
    });
    wasThere = true;
    await connection.browser.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
    return { browser, ...page };
  });
  opened.catch((cause: unknown) => {
    if (!(cause instanceof OldBrowser)) return;
    fail({ reason: 'crashed', exitCode: 1, cause });
    end();
  });
  const ended = started
    .then((browser) => browser.exit)
    // One that can't even be started is as lost as one that has crashed.
    .then(
      (exit) => failureOf(exit, wasThere),
      (cause: unknown): PageFailure => ({ reason: 'crashed', exitCode: 1, cause }),
    )
    .then((failure) => {
      if (failure && !wanted) fail(failure);
    });
  return {
    started,
    opened,
    failed,
    ended,
    end,
  };
}

async function refuseOld(browser: ProtocolSession): Promise<void> {
  const { product } = await browser.send('Browser.getVersion');
  if (Number(/\d+/.exec(product)?.[0] ?? OLDEST_CHROMIUM) < OLDEST_CHROMIUM) throw new OldBrowser(product);
}

/** The page that the browser opens by itself; any later one is closed at once. */
async function onlyPage({ browser, session }: ProtocolConnection): Promise<Omit<OpenedPage, 'browser'>> {
  const first = new Promise<Omit<OpenedPage, 'browser'>>((resolve, reject) => {
    browser.onClosed(() => reject(new Error('Chromium ended before its page was there')));
    let known: string | null = null;
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, type, url } }) => {
      known ??= targetId;
      if (known === targetId) resolve({ targetId, session: session(sessionId) });
      else if (type === 'page' && !url.startsWith('devtools:')) {
        browser.send('Target.closeTarget', { targetId }).catch(() => {});
      }
    });
  });
  const attach = browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter: [{ type: 'page' }],
  });
  const [page] = await Promise.all([first, attach]);
  return page;
}

function reasonOf(status: string): PageFailure['reason'] {
  if (status === 'oom') return 'out-of-memory';
  return status === 'killed' ? 'killed' : 'crashed';
}

function failureOf({ code, signal, lastWords }: BrowserExit, wasThere: boolean): PageFailure | null {
  const cause = new Error(lastWords);
  // Nobody can have closed a window that was never there.
  if (!signal) return code || !wasThere ? { reason: 'crashed', exitCode: code ?? 0, cause } : null;
  const reason = signal === 'SIGKILL' || signal === 'SIGTERM' ? 'killed' : 'crashed';
  return { reason, exitCode: constants.signals[signal], cause };
}
