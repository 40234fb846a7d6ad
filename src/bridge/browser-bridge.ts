import type { Bounds } from '../shared/browser-thread.ts';
import { type ChannelMethods, isText } from './channel-methods.ts';
import { each, ifGiven, orNull, record, text } from './coercions.ts';

/** `zoomFactor` is that of the interface page, 1 at the natural size. */
export function createBrowserBridge({ request, subscription }: ChannelMethods, zoomFactor: () => number) {
  const tabRef = { sessionID: text, tabId: text };

  /** The page measures in its own pixels, and the main process places in those of the window. */
  const inWindowPixels = (bounds: Bounds): Bounds => {
    const factor = zoomFactor();
    if (!Number.isFinite(factor) || factor <= 0 || factor === 1) return bounds;
    const { x, y, width, height } = bounds;
    return { x: x * factor, y: y * factor, width: width * factor, height: height * factor };
  };

  return {
    thread: request('browserThread', text),
    onThreadChanged: subscription('browserThreadChanged'),
    open: request('browserOpen', record({ sessionID: text, url: text, tabId: ifGiven(text) })),
    newTab: request('browserNewTab', text),
    reopenClosed: request('browserReopenClosed', text),
    openPresetSites: request('browserOpenPresetSites', record({ sessionID: text, sites: each(text) })),
    select: request('browserSelect', record(tabRef)),
    close: request('browserClose', record(tabRef)),
    place: request('browserPlace', record({ sessionID: orNull(text), bounds: orNull(inWindowPixels) })),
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
    turnEnded: request('browserTurnEnded', text),
  };
}
