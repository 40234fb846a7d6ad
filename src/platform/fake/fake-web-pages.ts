/*
 * Plays a browser in memory, so that code working with web pages can be tested step by step. The
 * browsers share one set of unknown hosts, failures and files, which a test fills in. A page's
 * load asks the guard first, then looks for a failure, and only then changes its state and tells
 * of the arrival. A page that is gone tells nothing more and drops out of its browser's list.
 */
import { createListeners } from '../listeners.ts';
import type { WebInput } from '../messages/web-view.ts';
import type { PageTools } from '../web/page-tools.ts';
import type {
  WebBrowser,
  WebBrowserOptions,
  WebFile,
  WebPage,
  WebPageEvent,
  WebPageState,
  WebPages,
  WebView,
} from '../web/web-pages.ts';

/** A network without wires: every address is answered by an empty page unless a test says otherwise. */
export interface FakeWebPages extends WebPages {
  readonly browsers: readonly FakeWebBrowser[];
  /** Hosts that nobody knows. */
  readonly unknownHosts: Set<string>;
  /** By address, such as "ERR_CONNECTION_REFUSED". */
  readonly failures: Map<string, string>;
  readonly files: Map<string, WebFile>;
}

export interface FakeWebBrowser extends WebBrowser {
  readonly options: WebBrowserOptions;
  /** Those that are open, the oldest first. */
  readonly pages: readonly FakeWebPage[];
  readonly ended: boolean;
  readonly timesForgotten: number;
  /** The process dies. */
  die(): void;
  /** A page opens another as its script would; null when it may not. */
  openFrom(opener: WebPage, address: string): FakeWebPage | null;
}

export interface FakeWebPage extends WebPage {
  /** Every address that it was asked to load, reloads included. */
  readonly loads: readonly string[];
  readonly view: WebView | null;
  readonly awake: WebView | null;
  /** What tools learn of it; a test says how the page answers. */
  readonly tools: { -readonly [Name in keyof PageTools]: PageTools[Name] };
  readonly inputs: readonly WebInput[];
  raise(event: WebPageEvent): void;
  change(state: Partial<WebPageState>): void;
}

const EMPTY_PAGE: WebPageState = {
  address: 'about:blank',
  origin: 'null',
  title: '',
  icon: null,
  loading: false,
  canGoBack: false,
  canGoForward: false,
};

export function createFakeWebPages(): FakeWebPages {
  const browsers: FakeWebBrowser[] = [];
  // The spread below copies references to these collections, so what a test adds later still
  // reaches browsers that are already open.
  const network = {
    unknownHosts: new Set<string>(),
    failures: new Map<string, string>(),
    files: new Map<string, WebFile>(),
  };
  return {
    ...network,
    browsers,
    // An unknown host resolves with an empty list instead of rejecting; an address that cannot be
    // parsed does reject, as the URL constructor throws.
    async reach(address) {
      const unknown = network.unknownHosts.has(new URL(address).hostname);
      return { addresses: unknown ? [] : ['203.0.113.1'], byProxy: false };
    },
    openBrowser(options) {
      const browser = createFakeWebBrowser(options, network);
      browsers.push(browser);
      return browser;
    },
  };
}

type Network = Pick<FakeWebPages, 'unknownHosts' | 'failures' | 'files'>;

function createFakeWebBrowser(options: WebBrowserOptions, network: Network): FakeWebBrowser {
  let pages: FakeWebPage[] = [];
  let ended = false;
  let timesForgotten = 0;
  const openPage = () => {
    // The callback may name `page` before it is assigned, because it runs only when the page goes,
    // after this statement has finished.
    const page = createFakeWebPage(options, network, () => {
      pages = pages.filter((open) => open !== page);
    });
    pages.push(page);
    return page;
  };
  const die = () => {
    // Raising "gone" leads back through `onGone`, which replaces `pages` while this loop runs, so
    // the loop walks a copy.
    for (const page of [...pages]) page.raise({ kind: 'gone', closed: false });
  };
  return {
    options,
    get pages() {
      return pages;
    },
    get ended() {
      return ended;
    },
    get timesForgotten() {
      return timesForgotten;
    },
    openPage,
    read: async (address) => network.files.get(address) ?? null,
    // Open pages do not survive this: they go the same way as when the process dies, though
    // `ended` stays false.
    async forgetSites() {
      timesForgotten += 1;
      die();
    },
    async end() {
      ended = true;
      die();
    },
    die,
    openFrom(opener, address) {
      // The guard is asked before a page exists, so a refusal leaves no trace in `pages`.
      if (!options.guard.mayOpenWindow(opener, { address, background: false })) return null;
      const page = openPage();
      // Told before loading, so that the opener's listeners can attach to the new page and miss
      // none of its events. One of them may also close it, hence the check that follows. The cast
      // requires an opener made by this fake, since `raise` is not part of WebPage.
      (opener as FakeWebPage).raise({ kind: 'opened', page, address });
      if (!page.gone) page.load(address);
      return page;
    },
  };
}

function createFakeWebPage({ guard }: WebBrowserOptions, network: Network, onGone: () => void): FakeWebPage {
  const events = createListeners<WebPageEvent>();
  const loads: string[] = [];
  const inputs: WebInput[] = [];
  // Pages may share this one object, because `change` replaces the state and does not write into
  // it.
  let state = EMPTY_PAGE;
  let view: WebView | null = null;
  let awake: WebView | null = null;
  let gone = false;
  // One mutable object that `openTools` hands out as it is, so a member replaced by a test is seen
  // by those already holding it. `frames` reads `tools.run` at the time of the call and so returns
  // the replacement too.
  const tools: FakeWebPage['tools'] = {
    run: async () => null,
    frames: async () => [tools.run],
    frameIds: async () => ['main'],
    send: async () => ({}) as never,
    hearsClicks: async () => false,
    openRequests: async () => new Set(),
    input: async () => {},
    beforePerson() {},
    capture: async () => ({
      jpeg: new Uint8Array([0]),
      width: 800,
      height: 600,
      viewport: { width: 800, height: 600 },
    }),
    rest() {},
    holdPicture: () => () => {},
  };

  const raise = (event: WebPageEvent) => {
    if (gone) return;
    if (event.kind === 'gone') {
      // Set before anybody hears of it: a listener to "gone" already finds `page.gone` true and
      // the page missing from the browser's list.
      gone = true;
      onGone();
    }
    events.tell(event);
  };
  const change = (part: Partial<WebPageState>) => {
    state = { ...state, ...part };
    raise({ kind: 'changed' });
  };
  // A successful load tells "leaving", "changed" and "arrived", in that order. A refusal or a
  // failure ends it sooner and leaves the state as it was.
  const load = async (address: string) => {
    loads.push(address);
    const request = { address, method: 'GET', type: 'Document', mainFrame: true, page };
    const refusal = await guard.refusalOf(request);
    // "stopped" ends the load without an event; other refusals are told with their reason.
    if (refusal === 'stopped') return;
    if (refusal) return raise({ kind: 'refused', address, refusal });
    raise({ kind: 'leaving', address });
    // Looked up by the exact text of the address, so a trailing slash makes a difference.
    const error = network.failures.get(address);
    if (error) return raise({ kind: 'failed', address, error });
    // `canGoBack` is worked out from the state before this change: false on the first load, when
    // the address is still about:blank, and true on the next.
    change({ address, title: '', icon: null, canGoBack: state.address !== EMPTY_PAGE.address });
    raise({ kind: 'arrived', address, withinDocument: false, method: 'GET' });
  };
  const page: FakeWebPage = {
    loads,
    inputs,
    get state() {
      return state;
    },
    get view() {
      return view;
    },
    get gone() {
      return gone;
    },
    // The caller does not wait. The address is in `loads` at once, but the events come later,
    // after the guard's answer.
    load: (address) => void load(address),
    reload: () => void load(state.address),
    goBack() {},
    goForward() {},
    show(next) {
      view = next;
    },
    get awake() {
      return awake;
    },
    keepAwake(next) {
      awake = next;
    },
    tools,
    guarded: async () => {},
    openTools: () => tools,
    // Counts on from the number given, so 4 yields frame 5 at once; null says that no more will
    // come.
    nextFrame: async (after) => (gone ? null : { number: after + 1, contentType: 'image/jpeg', base64: 'AA==' }),
    input: (input) => void inputs.push(input),
    capture: async () => ({ number: 1, contentType: 'image/jpeg', base64: 'AA==' }),
    // Leaves quietly: `onGone` runs, but listeners hear no "gone" event, unlike when the process
    // dies.
    close() {
      gone = true;
      onGone();
    },
    onEvent: events.add,
    raise,
    change,
  };
  return page;
}
