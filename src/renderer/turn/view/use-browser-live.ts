import { useBrowserThread } from '../../browser/use-browser-thread.ts';
import type { BrowserHandover } from '../steps/browser-step.ts';

interface BrowserLive {
  /** What a page waits for the person to do. */
  readonly handover: BrowserHandover;
}

/** What the browser of a chat waits for; null follows none. */
export function useBrowserLive(sessionID: string | null): BrowserLive {
  const { tabs } = useBrowserThread(sessionID);
  return tabs.find(({ handover }) => handover !== null) ?? { handover: null };
}
