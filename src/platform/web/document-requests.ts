import type { PageTarget } from '../chromium/frame-processes.ts';
import { withoutFragment } from '../chromium/page-navigation.ts';

/** A document that the main frame has asked for. */
export interface DocumentRequest {
  readonly address: string;
  /** In capitals. */
  readonly method: string;
  /** Why it isn't there, as far as Chromium tells. */
  readonly error?: string;
}

export interface DocumentRequests {
  readonly last: DocumentRequest | null;
  /** How often a site was asked for one. */
  readonly count: number;
  /** Called before the frame is sent there; without an address where only Chromium knows it. */
  expect(address?: string): void;
}

/** Large enough for whoever goes back a few steps; each address can be as long as a site likes. */
const MOST_POSTED_KNOWN = 10;
const NO_CONTENTS = { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 0 };

/**
 * Knows which documents the main frame asks sites for, also by redirects, and how. Chromium tells it along with all else
 * that a page loads, which takes a quarter of the time again: so it is heard only until the document is there.
 */
export function followDocumentRequests({ session, targetId }: PageTarget): DocumentRequests {
  let last: DocumentRequest | null = null;
  let count = 0;
  let isHeard = false;
  let isExpected = false;
  /** The id of the document that is on its way. */
  let coming: string | null = null;
  /** Addresses of documents that came of a form: on the way back to them nothing may be asked for. */
  let posted: string[] = [];
  const isMain = ({ frameId }: { readonly frameId?: string }) => frameId === targetId;

  const hear = () => {
    const isWanted = isExpected || coming !== null;
    if (isWanted === isHeard) return;
    isHeard = isWanted;
    const told = isWanted ? session.send('Network.enable', NO_CONTENTS) : session.send('Network.disable');
    told.catch(() => {}); // The page has gone.
  };
  const expect = () => {
    isExpected = true;
    hear();
  };

  session.on('Page.frameRequestedNavigation', (event) => {
    if (!isMain(event) || event.disposition !== 'currentTab') return;
    expect();
    if (event.reason === 'reload') return;
    last = { address: event.url, method: event.reason === 'formSubmissionPost' ? 'POST' : 'GET' };
  });
  session.on('Page.frameStartedNavigating', (event) => {
    if (!isMain(event)) return;
    isExpected = false;
    if (!/sameDocument/i.test(event.navigationType)) coming = event.loaderId;
    if (/^(reload|restore|historyDifferent)/.test(event.navigationType)) {
      last = { address: event.url, method: posted.includes(withoutFragment(event.url)) ? 'POST' : 'GET' };
    }
    hear();
  });
  session.on('Network.requestWillBeSent', (event) => {
    if (!isMain(event) || event.type !== 'Document') return;
    const { url, urlFragment = '', method } = event.request;
    count += 1;
    last = { address: url + urlFragment, method: method.toUpperCase() };
  });
  session.on('Network.loadingFailed', ({ requestId, errorText }) => {
    if (last && requestId === coming) last = { ...last, error: errorText.replace('net::', '') };
  });
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id !== targetId) return;
    if (frame.loaderId === coming) coming = null;
    if (last?.method === 'POST' && withoutFragment(last.address) === frame.url) {
      posted = [...posted.filter((address) => address !== frame.url), frame.url].slice(-MOST_POSTED_KNOWN);
    }
    hear();
  });
  session.on('Page.frameStoppedLoading', (event) => {
    if (!isMain(event)) return;
    coming = null;
    hear();
  });
  // The first document of a window that a site opens is on its way already.
  expect();

  return {
    get last() {
      return last;
    },
    get count() {
      return count;
    },
    expect(address) {
      if (address !== undefined) last = { address, method: 'GET' };
      expect();
    },
  };
}
