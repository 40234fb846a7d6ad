import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { type BrowserProcess, startChromium } from '../chromium/browser-process.ts';
import { seizeProfile } from '../chromium/browser-profile.ts';
import type { ProtocolConnection, ProtocolSession } from '../chromium/devtools-connection.ts';
import type { PageTarget } from '../chromium/frame-processes.ts';
import type { Log } from '../log.ts';
import { openFrontPage } from './front-page.ts';
import type { WebClipboard } from './hands/web-clipboard.ts';
import type { WebProxy } from './network/web-proxy.ts';

/** Beyond this, a browser that was asked to end has written its cookies or never will. */
const PATIENCE_AT_END_MS = 8000;
/** Even a busy machine has drawn an empty page by then. */
const DRAWS_WITHIN_MS = 10_000;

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
  /** Opens a second conversation about a page. */
  attachAgain(target: PageTarget): Promise<PageTarget>;
  /** Brings it behind the front page, where Chromium tells it the truth about being seen. */
  putBehind(target: PageTarget): void;
  /**
   * Ends a site's drawing that never ends: until then it holds up that of all pages, also when its own is closed. False
   * when there is none.
   */
  freeDrawing(): Promise<boolean>;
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
  readonly log: Log;
}

/** Chromium without a window, with no page but the front one. */
export async function startWebProcess(needs: WebProcessNeeds): Promise<WebProcess> {
  const { profile, flags, environment, frontPage, prepare, onSiteTarget, log } = needs;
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
  /** News of its pages would be taken for news of new ones in the first conversation. */
  let again: Promise<ProtocolSession> | null = null;
  const converseAgain = async () => {
    const { sessionId } = await connection.browser.send('Target.attachToBrowserTarget');
    return connection.session(sessionId);
  };
  let freeing: Promise<boolean> | null = null;
  const freeDrawing = async ({ session }: PageTarget) => {
    const drawn = session.send('Page.captureScreenshot', { format: 'jpeg' }).catch(() => {});
    if ((await Promise.race([drawn, wait(DRAWS_WITHIN_MS, 'late', { ref: false })])) !== 'late') return false;
    log('Pages could not be drawn any more: the process that draws them is started anew');
    await connection.browser.send('Browser.crashGpuProcess');
    return true;
  };
  const windowOf = ({ targetId }: PageTarget) => connection.browser.send('Browser.getWindowForTarget', { targetId });

  connection.browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const { targetId, type, url, openerId = null } = targetInfo;
    if (type !== 'page') return;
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
      async attachAgain({ targetId }) {
        again ??= converseAgain();
        const { sessionId } = await (await again).send('Target.attachToTarget', { targetId, flatten: true });
        return { targetId, session: connection.session(sessionId), connection };
      },
      putBehind(target) {
        Promise.all([windowOf(target), windowOf(front)])
          .then(([{ windowId }, frontWindow]) =>
            windowId === frontWindow.windowId
              ? connection.browser.send('Target.activateTarget', { targetId: front.targetId })
              : connection.browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } }),
          )
          .catch(() => {}); // It has closed again.
      },
      freeDrawing() {
        freeing ??= freeDrawing(front)
          .catch(() => false) // The browser has ended.
          .finally(() => {
            freeing = null;
          });
        return freeing;
      },
      end: browser.end,
    };
  } catch (error) {
    void browser.end();
    throw error;
  }
}
