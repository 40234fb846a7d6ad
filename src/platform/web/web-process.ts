import { randomUUID } from 'node:crypto';
import { type BrowserProcess, startChromium } from '../chromium/browser-process.ts';
import { seizeProfile } from '../chromium/browser-profile.ts';
import type { ProtocolConnection } from '../chromium/devtools-connection.ts';
import type { PageTarget } from '../chromium/frame-processes.ts';
import { openFrontPage } from './front-page.ts';
import type { WebClipboard } from './hands/web-clipboard.ts';
import type { WebProxy } from './network/web-proxy.ts';

/** Beyond this, a browser that was asked to end has written its cookies or never will. */
const PATIENCE_AT_END_MS = 8000;

/** A page that a site or a link has opened, not the program. */
export interface SiteTarget extends PageTarget {
  readonly openerId: string | null;
}

export interface WebProcess {
  readonly connection: ProtocolConnection;
  readonly clipboard: WebClipboard;
  readonly exit: BrowserProcess['exit'];
  readonly userAgent: string;
  /** What the browser would send there, as the header has it. */
  cookiesFor(address: string): Promise<string>;
  openTarget(): Promise<PageTarget>;
  /** Brings it behind the front page, where Chromium tells it the truth about being seen. */
  putBehind(target: PageTarget): void;
  end(): Promise<unknown>;
}

/** What a page needs beyond itself. */
export interface PageSurroundings {
  readonly process: WebProcess;
  readonly proxy: WebProxy;
}

interface WebProcessNeeds {
  readonly profile: string;
  readonly flags: readonly string[];
  readonly environment: NodeJS.ProcessEnv;
  readonly frontPage: string;
  /** Sets up what must stand before the first page. */
  readonly prepare: (connection: ProtocolConnection) => Promise<unknown>;
  readonly onSiteTarget: (target: SiteTarget) => void;
}

/** Chromium without a window, with no page but the front one. */
export async function startWebProcess(needs: WebProcessNeeds): Promise<WebProcess> {
  const { profile, flags, environment, frontPage, prepare, onSiteTarget } = needs;
  await seizeProfile(profile);
  const browser = startChromium({ profile, flags, environment, patienceAtEndMs: PATIENCE_AT_END_MS });
  // Whoever waits for it hears of it by the connection.
  browser.exit.catch(() => {});
  const { connection } = browser;
  const own = new Map<string, (target: PageTarget) => void>();

  const openTarget = async (background: boolean) => {
    // By its address, which no site can know, Chromium's news of the page is told from that of a site's.
    const url = `about:blank#${randomUUID()}`;
    const opened = new Promise<PageTarget>((resolve) => own.set(url, resolve));
    try {
      await connection.browser.send('Target.createTarget', { url, background });
      return await opened;
    } finally {
      own.delete(url);
    }
  };
  const windowOf = ({ targetId }: PageTarget) => connection.browser.send('Browser.getWindowForTarget', { targetId });

  connection.browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const { targetId, url, openerId = null } = targetInfo;
    const target = { targetId, session: connection.session(sessionId), connection };
    const take = own.get(url);
    if (take) take(target);
    else onSiteTarget({ ...target, openerId });
  });

  try {
    // Chromium takes them in this order, so nothing need be waited for in between.
    const [, , front, { userAgent }] = await Promise.all([
      prepare(connection),
      connection.browser.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }],
      }),
      openTarget(false),
      connection.browser.send('Browser.getVersion'),
    ]);
    return {
      userAgent,
      async cookiesFor(address) {
        const { cookies } = await front.session.send('Network.getCookies', { urls: [address] });
        return cookies.map(({ name, value }) => `${name}=${value}`).join('; ');
      },
      connection,
      clipboard: openFrontPage(front, frontPage),
      exit: browser.exit,
      openTarget: () => openTarget(true),
      putBehind(target) {
        Promise.all([windowOf(target), windowOf(front)])
          .then(([{ windowId }, frontWindow]) =>
            windowId === frontWindow.windowId
              ? connection.browser.send('Target.activateTarget', { targetId: front.targetId })
              : connection.browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } }),
          )
          .catch(() => {}); // It has closed again.
      },
      end: browser.end,
    };
  } catch (error) {
    void browser.end();
    throw error;
  }
}
