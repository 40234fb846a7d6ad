import { useEffect, useState } from 'react';
import type { BrowserThread } from '../../../shared/browser-thread.ts';
import { bridge } from '../../page-bridge.ts';
import type { BrowserHandover } from '../steps/browser-step.ts';

interface BrowserLive {
  /** What a page waits for the person to do. */
  readonly handover: BrowserHandover;
}

const NO_BROWSER_LIVE: BrowserLive = { handover: null };

const threadLive = ({ tabs }: BrowserThread): BrowserLive =>
  tabs.find(({ handover }) => handover !== null) ?? NO_BROWSER_LIVE;

/** What the browser of a chat waits for; null follows none. */
export function useBrowserLive(sessionID: string | null): BrowserLive {
  const [known, setKnown] = useState({ sessionID, live: NO_BROWSER_LIVE });
  useEffect(() => {
    if (sessionID === null) return;
    const { browser } = bridge();
    let isOutdated = false;
    const take = (thread: BrowserThread) => setKnown({ sessionID, live: threadLive(thread) });
    const stop = browser.onThreadChanged((change) => {
      if (change.sessionID !== sessionID) return;
      isOutdated = true;
      take(change.thread);
    });
    browser.thread(sessionID).then(
      (thread) => isOutdated || take(thread),
      () => {},
    );
    return () => {
      isOutdated = true;
      stop();
    };
  }, [sessionID]);
  return known.sessionID === sessionID ? known.live : NO_BROWSER_LIVE;
}
