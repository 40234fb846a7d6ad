import { createListeners, type Dispose } from '../listeners.ts';
import type { ProtocolSession } from './devtools-connection.ts';
import type { OpenedPage } from './page-browser.ts';

/** Where a page is, and where its program sends it. */
interface PageNavigation {
  readonly address: string;
  /** To be called as soon as the page is there. */
  watch(page: OpenedPage): void;
  /** Where `go` leads from now on. */
  aim(path: string): void;
  go(): void;
  reload(): void;
  /** Whether the program itself has asked for this document; true once for each time it did. */
  isOwnLoad(requested: string): boolean;
  onLoaded(listener: () => void): Dispose;
}

interface PageNavigationNeeds {
  readonly origin: string;
  readonly path: string;
  readonly command: (run: (session: ProtocolSession) => Promise<unknown>) => void;
}

export function createPageNavigation({ origin, path, command }: PageNavigationNeeds): PageNavigation {
  const loaded = createListeners();
  let address = '';
  let wanted = new URL(path, origin).href;
  let ownLoad: string | null = null;

  return {
    get address() {
      return address;
    },
    watch({ session, targetId }) {
      session.on('Page.frameNavigated', ({ frame }) => {
        if (frame.id === targetId) address = frame.url + (frame.urlFragment ?? '');
      });
      session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
        if (frameId === targetId) address = url;
      });
      session.on('Page.loadEventFired', () => {
        if (address.startsWith(origin)) loaded.tell();
      });
      const stopLoaded = loaded.add(() => {
        stopLoaded();
        // Else "back" leads to the page that the browser started with.
        command(() => session.send('Page.resetNavigationHistory'));
      });
    },
    aim(newPath) {
      wanted = new URL(newPath, origin).href;
    },
    go() {
      ownLoad = withoutFragment(wanted);
      command((session) =>
        session.send('Page.navigate', { url: wanted }).finally(() => {
          // Never asked for when only the fragment differs.
          ownLoad = null;
        }),
      );
    },
    reload() {
      ownLoad = withoutFragment(address);
      command((session) => session.send('Page.reload'));
    },
    isOwnLoad(requested) {
      const own = requested === ownLoad;
      if (own) ownLoad = null;
      return own;
    },
    onLoaded: loaded.add,
  };
}

/** As Chromium names an address when it asks for the document. */
export function withoutFragment(address: string): string {
  return address.replace(/#.*/s, '');
}

/** The page that the browser starts with must be there: still on its way, it would take the place of the next one. */
export function firstDocument(session: ProtocolSession): Promise<void> {
  return new Promise((resolve, reject) => {
    const take = ({ frame }: { frame: { url: string } }) => {
      if (!frame.url.startsWith('data:')) return;
      stop();
      resolve();
    };
    const stop = session.on('Page.frameNavigated', take);
    session.send('Page.getFrameTree').then(({ frameTree }) => take(frameTree), reject);
  });
}

interface ClosingGuardNeeds {
  readonly session: ProtocolSession;
  readonly topFrameId: string;
  /** Must answer at once: a moment later Chromium darkens the page and shows a question of its own. */
  readonly mayClose: () => boolean;
}

/** Every document objects to being left; this answers in the person's place. */
export function guardClosing({ session, topFrameId, mayClose }: ClosingGuardNeeds): void {
  // Chromium asks the same question for a closed window and for a new document, but announces only the latter.
  let navigating = false;
  const begin = ({ frameId }: { frameId: string }) => {
    if (frameId === topFrameId) navigating = true;
  };
  const end = ({ frameId }: { frameId: string }) => {
    if (frameId === topFrameId) navigating = false;
  };
  session.on('Page.frameRequestedNavigation', (request) => {
    if (request.disposition === 'currentTab') begin(request);
  });
  session.on('Page.frameStartedNavigating', begin);
  // From here on, a question is about the new document.
  session.on('Page.frameNavigated', ({ frame }) => end({ frameId: frame.id }));
  session.on('Page.navigatedWithinDocument', end);
  session.on('Page.frameStoppedLoading', end);
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    // Any other is a script's own box: while it stands, the page hangs and the window closes unasked.
    const accept = type === 'beforeunload' && (navigating || mayClose());
    // Refused when the page is gone, or when a test's own debugger was quicker.
    session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
  });
}
