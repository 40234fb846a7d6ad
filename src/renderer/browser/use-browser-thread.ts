import { useEffect, useState } from 'react';
import { type BrowserThread, EMPTY_BROWSER_THREAD } from '../../shared/browser-thread.ts';
import { bridge } from '../page-bridge.ts';

/** The browser of a chat as it is now; null follows none. */
export function useBrowserThread(sessionID: string | null): BrowserThread {
  const [known, setKnown] = useState({ sessionID, thread: EMPTY_BROWSER_THREAD });
  useEffect(() => {
    if (sessionID === null) return;
    const { browser } = bridge();
    let isOutdated = false;
    const take = (thread: BrowserThread) => setKnown({ sessionID, thread });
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
  return known.sessionID === sessionID ? known.thread : EMPTY_BROWSER_THREAD;
}
