/*
 * Runs one browser process from start to end and keeps the set of pages that live in it. Its start
 * waits for the earlier run in the profile, then brings up a proxy and the browser; the outcome is
 * one shared promise on which pages, adopted windows and shutdown hang. Pages can therefore be
 * asked for before the browser runs. Requests and downloads find their page through the same set,
 * which a page leaves once it is gone. When the connection closes, the owner hears of the loss
 * before the pages do.
 */
import { randomUUID } from 'node:crypto';
import type { PageTarget } from '../chromium/frame-processes.ts';
import type { Log } from '../log.ts';
import { followTheme, type ShownTheme } from './follow-theme.ts';
import type { WebNetwork } from './network/web-network.ts';
import { startWebProxy } from './network/web-proxy.ts';
import { BLANK, createSiteWindows, type SiteWindows } from './site-windows.ts';
import { takeDownloads } from './web-downloads.ts';
import { type PersonsScreen, webEnvironment, webFlags } from './web-flags.ts';
import { type ChromiumWebPage, createWebPage } from './web-page.ts';
import type { WebBrowserOptions, WebPage } from './web-pages.ts';
import { type PageSurroundings, startWebProcess } from './web-process.ts';
import { guardRequests, type RequestWatch } from './web-requests.ts';

interface WebRunNeeds {
  readonly options: WebBrowserOptions;
  readonly screen: () => Promise<PersonsScreen>;
  readonly network: WebNetwork;
  readonly theme: ShownTheme;
  readonly downloadFolder: string;
  /** Another run in the same profile has ended. */
  readonly free: Promise<unknown>;
  /** Its process is lost, though not everything of it may have ended. */
  readonly onLost: () => void;
  readonly log: Log;
}

/** One life of a browser's process, with the pages that live and end with it. */
export interface WebRun {
  readonly surroundings: Promise<PageSurroundings>;
  /** Settles when nothing of it is left; never fails. */
  readonly ended: Promise<void>;
  openPage(): WebPage;
  end(): Promise<void>;
}

export function startWebRun({
  options,
  screen,
  network,
  theme,
  downloadFolder,
  free,
  onLost,
  log,
}: WebRunNeeds): WebRun {
  const { profile, languages, guard } = options;
  const pages = new Set<ChromiumWebPage>();
  // Set by end() before the browser is asked to stop, so that pages detached during the shutdown
  // are reported as gone but not as closed.
  let ending = false;
  let requests: RequestWatch | null = null;
  // Not one more promise around it: whoever doesn't wait for it needn't hear that the browser has gone.
  const reviewRequests = () => requests?.review() ?? Promise.resolve();
  const pageOf = (frameId: string) => [...pages].find((page) => page.owns(frameId)) ?? null;
  // The page opened first wins when two are on their way to the same address, since a Set keeps
  // the order of insertion.
  const pageOnItsWayTo = (address: string) => [...pages].find((page) => page.isOnItsWayTo(address)) ?? null;

  const addPage = (target: Promise<PageTarget>, hasBegun = false) => {
    const page = createWebPage({
      target,
      hasBegun,
      surroundings,
      guard,
      reviewRequests,
      enter(process) {
        siteWindows.enter(page, process);
        followTheme(process, theme);
      },
      log,
    });
    pages.add(page);
    page.onGone(() => {
      pages.delete(page);
      void reviewRequests();
    });
    return page;
  };
  const siteWindows: SiteWindows = createSiteWindows({
    guard,
    pageOf,
    adopt(target, address) {
      void surroundings.then(({ process }) => process.putBehind(target));
      return addPage(Promise.resolve(target), address !== BLANK);
    },
  });

  const start = async (): Promise<PageSurroundings> => {
    await free;
    const frontPage = `https://${randomUUID()}.invalid/`;
    const { mayConnect, onConnectionRefused: onRefused } = guard;
    const [look, proxy] = await Promise.all([screen(), startWebProxy({ network, mayConnect, onRefused })]);
    try {
      const process = await startWebProcess({
        profile,
        flags: webFlags({ ...look, languages, proxyPort: proxy.port }),
        environment: await webEnvironment(profile),
        frontPage,
        // Must send its commands with no await before them: startWebProcess calls it and in the
        // same turn switches on auto-attach and opens the front page, counting on the order of
        // sending.
        prepare: async ({ browser }) => {
          browser.on('Target.detachedFromTarget', ({ targetId }) => {
            for (const page of pages) if (page.targetId === targetId) page.raise({ kind: 'gone', closed: !ending });
          });
          browser.onClosed(() => {
            // Whoever hears of the lost pages may open new ones at once.
            onLost();
            // A copy, as a loop over the Set itself would also reach pages added while it runs.
            for (const page of [...pages]) page.raise({ kind: 'gone', closed: false });
          });
          requests = guardRequests({ browser, guard, pageOf, pageOnItsWayTo, proxy, frontPage, log });
          await Promise.all([
            requests.review(),
            takeDownloads({ browser, folder: downloadFolder, guard, pageOf }),
            // All others are refused by that.
            browser.send('Browser.grantPermissions', { permissions: ['clipboardSanitizedWrite'] }),
          ]);
        },
        onSiteTarget: siteWindows.take,
        log,
      });
      return { process, proxy };
    } catch (error) {
      // Nothing else ends the proxy after a failed start: the clean-up in `ended` reaches it only
      // when the start succeeded.
      proxy.end();
      throw error;
    }
  };

  const surroundings = start();
  // The proxy outlives the process and ends with it, whether that exits well or badly.
  const ended = surroundings
    .then(({ process, proxy }) => process.exit.finally(proxy.end))
    .then(
      () => {},
      () => {}, // Each page tells that it never was.
    );
  return {
    surroundings,
    ended,
    openPage: () => addPage(surroundings.then(({ process }) => process.openTarget())),
    // Called during the start, it waits for that to finish and then ends the browser; a failed
    // start leaves nothing to end.
    async end() {
      ending = true;
      await surroundings.then(({ process }) => process.end()).catch(() => {});
      await ended;
    },
  };
}
