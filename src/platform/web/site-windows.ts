import type { FrameProcess } from '../chromium/frame-processes.ts';
import type { ChromiumWebPage } from './web-page.ts';
import type { WebGuard } from './web-pages.ts';
import type { SiteTarget } from './web-process.ts';

export const BLANK = 'about:blank';

/** Of each page: a script can ask for any number without a window ever coming of it, by addresses of any length. */
const MOST_OPENINGS = 4;

interface Opening {
  readonly opener: ChromiumWebPage;
  readonly address: string;
  /** A link that was pressed with a key or a button by which browsers keep it behind. */
  readonly background: boolean;
}

interface SiteWindowsNeeds {
  readonly guard: Pick<WebGuard, 'mayOpenWindow'>;
  readonly pageOf: (targetId: string) => ChromiumWebPage | null;
  readonly adopt: (target: SiteTarget, address: string) => ChromiumWebPage;
}

/** New pages that sites and links ask for: Chromium has each of them ready, and holds it back until it is decided on. */
export interface SiteWindows {
  /** What a frame wants to open is told there, a moment before the new page is. */
  enter(opener: ChromiumWebPage, process: FrameProcess): void;
  take(target: SiteTarget): void;
}

export function createSiteWindows({ guard, pageOf, adopt }: SiteWindowsNeeds): SiteWindows {
  let openings: Opening[] = [];

  const note = (opening: Opening) => {
    const others = openings.filter(({ opener }) => opener !== opening.opener && !opener.gone);
    const own = openings.filter(({ opener }) => opener === opening.opener);
    openings = [...others, ...own.slice(1 - MOST_OPENINGS), opening];
  };
  const takeOpening = ({ openerId }: SiteTarget): Opening | null => {
    const opener = openerId === null ? null : pageOf(openerId);
    // A page behind the present one has no opener.
    const found = openings.findLast((opening) => (opener ? opening.opener === opener : openerId === null));
    // What came before it was refused by Chromium itself.
    openings = openings.filter((opening) => opening !== found && opening.opener !== found?.opener);
    return found ?? (opener && { opener, address: BLANK, background: false });
  };

  return {
    enter(opener, { session }) {
      session.on('Page.windowOpen', ({ url, userGesture }) => {
        if (userGesture) note({ opener, address: url || BLANK, background: false });
      });
      session.on('Page.frameRequestedNavigation', ({ url, disposition }) => {
        if (disposition === 'newTab' || disposition === 'newWindow') {
          note({ opener, address: url, background: disposition === 'newTab' });
        }
      });
    },
    take(target) {
      const opening = takeOpening(target);
      if (opening && guard.mayOpenWindow(opening.opener, opening)) {
        const { opener, address, background } = opening;
        if (!background) {
          opener.raise({ kind: 'opened', page: adopt(target, address), address });
          return;
        }
        opener.raise({ kind: 'link', address });
      }
      // Closed while it is held back, it would make the opener's next click hang. Let go, it must not get to its script.
      target.session.send('Fetch.enable', {}).catch(() => {});
      target.session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
      target.connection.browser.send('Target.closeTarget', { targetId: target.targetId }).catch(() => {});
    },
  };
}
