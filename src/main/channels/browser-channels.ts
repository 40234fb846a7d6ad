import { type BrowserThread, EMPTY_BROWSER_THREAD } from '../../shared/browser-thread.ts';
import { messageOf } from '../../shared/message-of.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import type { App } from '../app.ts';
import {
  readAgentModeRequest,
  readAllowSiteRequest,
  readId,
  readNavigateRequest,
  readOpenRequest,
  readPlaceRequest,
  readPresetSitesRequest,
  readTabRequest,
} from '../browser/browser-requests.ts';
import type { BrowserTabs } from '../shell/neighbours.ts';
import { accountOperations } from './account-operation.ts';
import { AGENT_SITE_NOT_SAVED, BROWSER_OPEN_FAILED, browserRefusal, signOutRefusal } from './browser-refusals.ts';
import type { GroupHandlers } from './register-channels.ts';

const TABS_UNAVAILABLE = 'Browser tabs are unavailable';

/** A failure of the browser never fails a request: the person reads a sentence, or sees a browser without tabs. */
export function browserHandlers(
  app: Pick<App, 'accounts' | 'agentSites' | 'browserTabs' | 'logger' | 'openOutside' | 'seating'>,
): GroupHandlers<'browser'> {
  const account = accountOperations(app);

  /** `otherwise` answers a request that can't be read, and stands in for a browser that is absent or fails. */
  const asking =
    <Request, Value>(
      read: (payload: unknown) => Request | null,
      failure: string,
      otherwise: Value,
      run: (tabs: BrowserTabs, request: Request) => Value | Promise<Value>,
    ) =>
    async (payload: unknown): Promise<Value> => {
      const request = read(payload);
      if (request === null || !app.browserTabs) return otherwise;
      try {
        return await run(app.browserTabs, request);
      } catch (error) {
        app.logger.warn(`${failure}: ${messageOf(error)}`);
        return otherwise;
      }
    };

  const telling = <Request>(
    read: (payload: unknown) => Request | null,
    failure: string,
    run: (tabs: BrowserTabs, request: Request) => void | Promise<void>,
  ) =>
    asking(read, failure, null, async (tabs, request) => {
      await run(tabs, request);
      return null;
    });

  async function attempt<Value>(
    failure: string,
    run: () => Promise<Value>,
    sentence = browserRefusal,
  ): Promise<Result<Value>> {
    try {
      return success(await run());
    } catch (error) {
      app.logger.warn(`${failure}: ${messageOf(error)}`);
      return refusal(sentence(error));
    }
  }

  async function changeTabs(
    sessionID: string | null,
    failure: string,
    change: (tabs: BrowserTabs, sessionID: string) => Promise<BrowserThread>,
  ): Promise<Result<BrowserThread>> {
    if (sessionID === null) return refusal(BROWSER_OPEN_FAILED);
    return attempt(failure, async () => change(currentTabs(), sessionID));
  }

  function currentTabs(): BrowserTabs {
    if (!app.browserTabs) throw new Error('Browser tabs are not initialized');
    return app.browserTabs;
  }

  const decideOnAgentSite = (site: unknown, decision: 'allow' | 'forget') =>
    typeof site === 'string' && app.agentSites?.[decision](site) ? success(null) : refusal(AGENT_SITE_NOT_SAVED);

  return {
    async browserOpen(payload) {
      const request = readOpenRequest(payload);
      if (!request.ok) return request;
      const { sessionID, url, ...options } = request.value;
      return attempt('Browser tab did not open', async () => currentTabs().open(sessionID, url, options));
    },
    browserNewTab: (payload) =>
      changeTabs(readId(payload), 'Browser tab was not added', (tabs, sessionID) => tabs.newTab(sessionID)),
    browserReopenClosed: (payload) =>
      changeTabs(readId(payload), 'Closed browser tab was not reopened', (tabs, sessionID) =>
        tabs.reopenClosed(sessionID),
      ),
    browserOpenPresetSites(payload) {
      const { sessionID, sites } = readPresetSitesRequest(payload) ?? { sessionID: null, sites: [] };
      return changeTabs(sessionID, 'Preset sites were not opened', (tabs, chat) => tabs.openPresetSites(chat, sites));
    },
    browserSelect: asking(readTabRequest, TABS_UNAVAILABLE, EMPTY_BROWSER_THREAD, (tabs, { sessionID, tabId }) =>
      tabs.select(sessionID, tabId),
    ),
    browserClose: asking(readTabRequest, TABS_UNAVAILABLE, EMPTY_BROWSER_THREAD, (tabs, { sessionID, tabId }) =>
      tabs.closeTab(sessionID, tabId),
    ),
    browserThread: asking(readId, TABS_UNAVAILABLE, EMPTY_BROWSER_THREAD, (tabs, sessionID) => tabs.thread(sessionID)),

    browserPlace: telling(readPlaceRequest, 'Browser panel was not placed', (tabs, { sessionID, bounds }) =>
      tabs.place(sessionID, bounds),
    ),
    browserSnapshot: asking(readId, 'Browser tab was not pictured', null, (tabs, sessionID) =>
      tabs.snapshot(sessionID),
    ),
    browserNavigate: telling(readNavigateRequest, 'Browser tab did not navigate', (tabs, request) =>
      tabs.navigate(request.sessionID, request.tabId, request.action),
    ),
    browserTrustCertificate: telling(
      readTabRequest,
      'Browser tab certificate was not accepted',
      (tabs, { sessionID, tabId }) => tabs.trustCertificate(sessionID, tabId),
    ),
    browserOpenOutside: telling(readTabRequest, 'Browser tab was not opened outside', (tabs, { sessionID, tabId }) => {
      const address = tabs.outsideAddress(sessionID, tabId);
      if (address !== null) app.openOutside(address);
    }),
    browserOpenLinkOutside(link) {
      if (typeof link === 'string' && !app.openOutside(link)) app.logger.warn('Refused to open a chat link outside');
      return null;
    },
    browserRecentSites: asking(
      // Without a chat, the sites of all chats.
      (payload) => ({ sessionID: readId(payload) }),
      'Recent sites are unavailable',
      [],
      (tabs, { sessionID }) => tabs.recentSites(sessionID),
    ),
    browserSignOutOfSites: () =>
      attempt(
        'Browser did not sign out of sites',
        async () => {
          await currentTabs().signOutOfSites();
          return null;
        },
        signOutRefusal,
      ),

    browserReads: account('browserReads', 'snapshot'),
    async browserAllowSite(payload) {
      const { sessionID, site } = readAllowSiteRequest(payload);
      if (sessionID !== null && site !== null) await account('browserReads', 'allowSite')(sessionID, site);
      return null;
    },
    browserAgentSites: () =>
      attempt('Sites allowed to the browser agent are unavailable', async () => {
        // Whoever learns the account opens its list.
        if (!app.agentSites?.opened) await app.seating.currentAccountId();
        if (!app.agentSites) throw new Error('Agent sites are not initialized');
        return app.agentSites.list();
      }),
    browserAllowAgentSite: (site) => decideOnAgentSite(site, 'allow'),
    browserForgetAgentSite: (site) => decideOnAgentSite(site, 'forget'),
    browserAgentMode: telling(readAgentModeRequest, 'Agent mode was not set', (tabs, { sessionID, mode }) =>
      tabs.setAgentMode(sessionID, mode),
    ),
    browserTurnEnded: telling(readId, 'Browser tabs were not told that a turn ended', (tabs, sessionID) =>
      tabs.turnEnded(sessionID),
    ),
  };
}
