import { BROWSER_OPEN_FAILED } from '../../browser/use-browser-thread.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { sessionIdOf } from './active-chat.ts';
import type { OpenChat } from './open-chat.ts';

const NOT_OPENED_HERE = 'Браузер Orvanta не открыл ссылку — открываю в обычном браузере';

/** Where the person gets to from a chat: each is false when it leads nowhere. */
export interface BrowserExits {
  readonly showTab: (tabId: string) => Promise<boolean>;
  readonly openLink: (url: string) => Promise<boolean>;
}

/** `show` brings the browser of the open chat to the front. */
export function createBrowserExits(open: OpenChat, show: () => void): BrowserExits {
  const showIn = (sessionID: string) => {
    // The person may have gone on to another chat.
    if (sessionIdOf(open.state.chat) === sessionID) show();
    return true;
  };
  return {
    async showTab(tabId) {
      const sessionID = sessionIdOf(open.state.chat);
      if (sessionID === null) return false;
      const { browser } = bridge();
      const thread = await browser.thread(sessionID).catch(() => null);
      if (!thread?.tabs.some(({ id }) => id === tabId)) return false;
      await browser.select({ sessionID, tabId }).catch(refusalOf);
      return showIn(sessionID);
    },
    async openLink(url) {
      const sessionID = sessionIdOf(open.state.chat);
      if (sessionID === null) return false;
      const opened = await bridge()
        .browser.open({ sessionID, url })
        .catch(() => ({ ok: false, reason: BROWSER_OPEN_FAILED }) as const);
      if (opened.ok) return showIn(sessionID);
      toast({ title: NOT_OPENED_HERE, description: opened.reason });
      return false;
    },
  };
}
