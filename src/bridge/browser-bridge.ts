/*
 * Gives the page its methods for the browser and converts places between the page's pixels and the
 * window's at this border. Bounds and input going out are multiplied by the zoom factor, and view
 * news coming in is multiplied by its inverse. The factor is read anew for each conversion, so a
 * changed zoom counts from the next message on.
 */
import type { ViewBox, ViewPoint, WebInput, WebViewNews } from '../platform/messages/web-view.ts';
import type { Bounds } from '../shared/browser-thread.ts';
import { type ChannelMethods, isText } from './channel-methods.ts';
import { each, ifGiven, orNull, record, text } from './coercions.ts';

/** `zoomFactor` is that of the interface page, 1 at the natural size. */
export function createBrowserBridge({ request, subscription }: ChannelMethods, zoomFactor: () => number) {
  const tabRef = { sessionID: text, tabId: text };

  /** The page measures in its own pixels, and the main process in those of the window. */
  const windowPixels = () => {
    const factor = zoomFactor();
    // NaN, infinity, zero and negative factors count as 1, so the inverse taken in `onView` never
    // divides by zero.
    return Number.isFinite(factor) && factor > 0 ? factor : 1;
  };
  // Input without an `x` has no place to convert and passes as it is.
  const inWindow = (input: WebInput): WebInput => ('x' in input ? movedBy(input, windowPixels()) : input);
  const onView = subscription('browserView');

  return {
    thread: request('browserThread', text),
    onThreadChanged: subscription('browserThreadChanged'),
    open: request('browserOpen', record({ sessionID: text, url: text, tabId: ifGiven(text) })),
    newTab: request('browserNewTab', text),
    reopenClosed: request('browserReopenClosed', text),
    openPresetSites: request('browserOpenPresetSites', record({ sessionID: text, sites: each(text) })),
    select: request('browserSelect', record(tabRef)),
    close: request('browserClose', record(tabRef)),
    place: request(
      'browserPlace',
      record({ sessionID: orNull(text), bounds: orNull((bounds) => placed(bounds, windowPixels())) }),
    ),
    input: request('browserInput', record({ ...tabRef, inputs: each(inWindow) })),
    paste: request('browserPaste'),
    // Uses the inverse factor: at zoom 2, an x of 300 in the window becomes 150 in the page.
    onView: (listener: (view: { readonly tabId: string; readonly news: WebViewNews }) => void) =>
      onView(({ tabId, news }) => listener({ tabId, news: newsInPage(news, 1 / windowPixels()) })),
    snapshot: request('browserSnapshot', text),
    navigate: request('browserNavigate', record({ ...tabRef, action: text })),
    trustCertificate: request('browserTrustCertificate', record(tabRef)),
    openOutside: request('browserOpenOutside', record(tabRef)),
    openLinkOutside: request('browserOpenLinkOutside', text),
    recentSites: request('browserRecentSites', orNull(text)),
    signOutOfSites: request('browserSignOutOfSites'),
    onShortcut: subscription('browserShortcut'),

    reads: request('browserReads'),
    onReadsChanged: subscription('browserReadsChanged'),
    allowSite: request('browserAllowSite', record({ sessionID: text, site: text })),
    agentSites: request('browserAgentSites'),
    onAgentSitesChanged: subscription('browserAgentSitesChanged'),
    allowAgentSite: request('browserAllowAgentSite', text),
    forgetAgentSite: request('browserForgetAgentSite', text),
    onAgentOpened: subscription('browserAgentOpened', isText),
    agentMode: request('browserAgentMode', record({ sessionID: text, mode: text })),
  };
}

/**
 * Keeps the other fields, so only the position changes.
 */
const movedBy = <Place extends ViewPoint>(place: Place, factor: number): Place => ({
  ...place,
  x: place.x * factor,
  y: place.y * factor,
});

/**
 * Returns just these four fields; anything else on the box must be added back by the caller, as
 * `placed` does with `scale`.
 */
const scaled = ({ x, y, width, height }: ViewBox, factor: number): ViewBox => ({
  x: x * factor,
  y: y * factor,
  width: width * factor,
  height: height * factor,
});

/**
 * The scale moves against the size, so their product stays the same: width 100 at scale 1.5 and
 * factor 2 becomes width 200 at scale 0.75. A missing scale stays missing.
 */
const placed = (bounds: Bounds, factor: number): Bounds => ({
  ...scaled(bounds, factor),
  ...(bounds.scale !== undefined && { scale: bounds.scale / factor }),
});

function newsInPage(news: WebViewNews, factor: number): WebViewNews {
  if ('x' in news) return movedBy(news, factor);
  // A caret without a box keeps its empty value instead of being scaled.
  if (news.kind === 'caret') return { ...news, box: news.box && scaled(news.box, factor) };
  // News that has no place in it, or a control that is absent, is handed on as the same object.
  if (news.kind !== 'control' || !news.control) return news;
  return { ...news, control: { ...news.control, box: scaled(news.control.box, factor) } };
}
