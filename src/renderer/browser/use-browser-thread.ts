import { useEffect, useState } from 'react';
import { type BrowserThread, EMPTY_BROWSER_THREAD } from '../../shared/browser-thread.ts';
import { bridge } from '../page-bridge.ts';

export const BROWSER_OPEN_FAILED = 'Не удалось открыть страницу. Попробуйте ещё раз.';

interface FollowedBrowser {
  readonly thread: BrowserThread;
  /** The tabs are those of the chat. Until somebody has told of them, there are none. */
  readonly known: boolean;
  /** What an operation of the browser has answered. */
  readonly take: (sessionID: string, thread: BrowserThread) => void;
}

/** The browser of a chat as it is now; null follows none. */
export function useFollowedBrowser(sessionID: string | null): FollowedBrowser {
  const [latest, setLatest] = useState<{ sessionID: string; thread: BrowserThread } | null>(null);
  useEffect(() => {
    if (sessionID === null) return;
    const { browser } = bridge();
    let isLeft = false;
    const stop = browser.onThreadChanged((change) => {
      if (change.sessionID === sessionID) setLatest(change);
    });
    browser.thread(sessionID).then(
      (thread) => {
        // What has come meanwhile is newer.
        if (thread && !isLeft) setLatest((known) => (known?.sessionID === sessionID ? known : { sessionID, thread }));
      },
      () => {},
    );
    return () => {
      isLeft = true;
      stop();
    };
  }, [sessionID]);
  const known = latest?.sessionID === sessionID ? latest : null;
  return {
    thread: known?.thread ?? EMPTY_BROWSER_THREAD,
    known: known !== null || sessionID === null,
    take: (taken, thread) => setLatest({ sessionID: taken, thread }),
  };
}

export const useBrowserThread = (sessionID: string | null): BrowserThread => useFollowedBrowser(sessionID).thread;
