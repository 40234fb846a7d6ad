/*
 * Holds the table that answers the browser and spirit requests, mostly by handing them to the
 * app's browser tabs. A payload arrives as `unknown` and goes through a reader first; where the
 * reader gives null or a refusal, the tabs are left alone. Failures then take one of two roads:
 * `asking` and `telling` log a warning and answer with a fixed value, while `attempt` and
 * `changeTabs` log a warning and answer with a refusal that holds a sentence for the person. Rows
 * with `run` work on the account's services, rows with `answer` on the app.
 */
import { z } from 'zod';
import { type BrowserThread, EMPTY_BROWSER_THREAD } from '../../shared/browser-thread.ts';
import { messageOf } from '../../shared/message-of.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import type { App } from '../app.ts';
import { BrowserUnavailable, TabLimitReached } from '../browser/browser-refusals.ts';
import {
  inputRequestSchema,
  readAgentModeRequest,
  readAllowSiteRequest,
  readId,
  readNavigateRequest,
  readOpenRequest,
  readPlaceRequest,
  readPresetSitesRequest,
  readTabRequest,
} from '../browser/browser-requests.ts';
import type { BrowserTabs } from '../browser/browser-tabs.ts';
import type { GroupRows } from './request-row.ts';

/**
 * Has to stand above the table, which passes it to `asking` while the module loads; a `const`
 * further down would not be initialised yet. The helper functions are hoisted and may follow the
 * table.
 */
const TABS_UNAVAILABLE = 'Browser tabs are unavailable';
const AGENT_SITE_NOT_ALLOWED = refusal('Не удалось запомнить решение о сайте. Ассистент спросит о нём снова.');
const AGENT_SITE_NOT_FORGOTTEN = refusal('Не удалось убрать сайт из списка. Попробуйте ещё раз.');

/** A failure of the browser never fails a request: the person reads a sentence, or sees a browser without tabs. */
export const browserRows: GroupRows<'browser' | 'spirit'> = {
  browserOpen: {
    async answer(app, payload) {
      const request = readOpenRequest(payload);
      if (!request.ok) return request;
      // What is left besides the chat and the address goes to `open` as its options, so a field
      // added to the result of `readOpenRequest` arrives there without a change here.
      const { sessionID, url, ...options } = request.value;
      return attempt(app, 'Browser tab did not open', async () => app.browserTabs.open(sessionID, url, options));
    },
  },
  browserNewTab: {
    answer: (app, payload) =>
      changeTabs(app, readId(payload), 'Browser tab was not added', (tabs, sessionID) => tabs.newTab(sessionID)),
  },
  browserReopenClosed: {
    answer: (app, payload) =>
      changeTabs(app, readId(payload), 'Closed browser tab was not reopened', (tabs, sessionID) =>
        tabs.reopenClosed(sessionID),
      ),
  },
  browserOpenPresetSites: {
    answer(app, payload) {
      // An unreadable payload becomes a chat of null, which `changeTabs` turns into its refusal.
      // The empty list only fills the shape then, as the callback is not run.
      const { sessionID, sites } = readPresetSitesRequest(payload) ?? { sessionID: null, sites: [] };
      return changeTabs(app, sessionID, 'Preset sites were not opened', (tabs, chat) =>
        tabs.openPresetSites(chat, sites),
      );
    },
  },
  browserSelect: asking(readTabRequest, TABS_UNAVAILABLE, EMPTY_BROWSER_THREAD, (tabs, { sessionID, tabId }) =>
    tabs.select(sessionID, tabId),
  ),
  browserClose: asking(readTabRequest, TABS_UNAVAILABLE, EMPTY_BROWSER_THREAD, (tabs, { sessionID, tabId }) =>
    tabs.closeTab(sessionID, tabId),
  ),
  browserThread: asking(readId, TABS_UNAVAILABLE, null, (tabs, sessionID) => tabs.thread(sessionID)),

  browserPlace: telling(readPlaceRequest, 'Browser panel was not placed', (tabs, { sessionID, bounds }) =>
    tabs.place(sessionID, bounds),
  ),
  browserInput: {
    takes: inputRequestSchema,
    otherwise: null,
    async answer({ browserTabs, window }, { sessionID, tabId, inputs }) {
      // The window's page is asked for paths only when the batch has a drop; other batches go on
      // without that wait.
      const drops = inputs.some((input) => input.kind === 'files' && input.type === 'drop');
      // The interface can't know where the files lie that were dropped on it.
      const paths = drops ? ((await window.current()?.page.droppedFiles()) ?? []) : [];
      // The paths found for the batch go into each `files` input and replace any `paths` it came
      // with. They are an empty list when there was no drop or no window.
      const known = inputs.map((input) => (input.kind === 'files' ? { ...input, paths } : input));
      browserTabs.input(sessionID, tabId, known);
      return null;
    },
  },
  browserPaste: {
    answer({ window }) {
      // Pastes into the page of the current window, so neither a chat nor a tab is named. Without
      // a window nothing happens and the answer is still null.
      window.current()?.page.edit('paste');
      return null;
    },
  },
  browserSnapshot: asking(readId, 'Browser tab was not pictured', null, (tabs, sessionID) => tabs.snapshot(sessionID)),
  browserNavigate: telling(readNavigateRequest, 'Browser tab did not navigate', (tabs, request) =>
    tabs.navigate(request.sessionID, request.tabId, request.action),
  ),
  browserTrustCertificate: telling(
    readTabRequest,
    'Browser tab certificate was not accepted',
    (tabs, { sessionID, tabId }) => tabs.trustCertificate(sessionID, tabId),
  ),
  browserOpenOutside: telling(
    readTabRequest,
    'Browser tab was not opened outside',
    (tabs, { sessionID, tabId }, { openOutside }) => {
      // Null means there is no address to hand over; the request then ends quietly with the same
      // null answer.
      const address = tabs.outsideAddress(sessionID, tabId);
      if (address !== null) openOutside(address);
    },
  ),
  browserOpenLinkOutside: {
    answer({ openOutside, logger }, link) {
      // Something that is not a string is dropped without a word. A string that `openOutside`
      // turns down is logged, but the warning leaves out the link itself.
      if (typeof link === 'string' && !openOutside(link)) logger.warn('Refused to open a chat link outside');
      return null;
    },
  },
  browserRecentSites: asking(
    // Without a chat, the sites of all chats.
    (payload) => ({ sessionID: readId(payload) }),
    'Recent sites are unavailable',
    [],
    (tabs, { sessionID }) => tabs.recentSites(sessionID),
  ),
  browserSignOutOfSites: {
    // Brings its own sentences, because the default ones of `attempt` speak of opening a page.
    answer: (app) =>
      attempt(
        app,
        'Browser did not sign out of sites',
        async () => {
          await app.browserTabs.signOutOfSites();
          return null;
        },
        signOutRefusal,
      ),
  },

  browserReads: {
    answer({ accounts }) {
      // Only whoever is there already: the page asks every second, and waiting would have the server asked as often.
      const account = accounts.active();
      // Throws instead of giving an empty snapshot, which would read as if no chat had read a
      // page.
      if (!account) throw new Error('Nobody knows yet which chats have read pages');
      return account.browserReads.snapshot();
    },
  },
  browserAllowSite: {
    withoutAccount: null,
    run({ browserReads }, payload) {
      const { sessionID, site } = readAllowSiteRequest(payload);
      // The reader reports the chat and the site separately, and either may be null; a site is
      // allowed only when both are there. The answer is null in both cases.
      if (sessionID !== null && site !== null) browserReads.allowSite(sessionID, site);
      return null;
    },
  },
  browserAgentSites: { run: ({ agentSites }) => success(agentSites.list()) },
  browserAllowAgentSite: {
    takes: z.string(),
    otherwise: AGENT_SITE_NOT_ALLOWED,
    // A site that can't be read and one that `allow` answers with false get the same refusal, so
    // the person reads one sentence for both.
    run: ({ agentSites }, site) => (agentSites.allow(site) ? success(null) : AGENT_SITE_NOT_ALLOWED),
  },
  browserForgetAgentSite: {
    takes: z.string(),
    otherwise: AGENT_SITE_NOT_FORGOTTEN,
    run: ({ agentSites }, site) => (agentSites.forget(site) ? success(null) : AGENT_SITE_NOT_FORGOTTEN),
  },
  browserAgentMode: telling(readAgentModeRequest, 'Agent mode was not set', ({ turns }, { sessionID, mode }) =>
    turns.setMode(sessionID, mode),
  ),

  spiritFrame: { answer: ({ cursorBorder }) => cursorBorder.frame() },
  spiritCross: { answer: ({ cursorBorder }, point) => cursorBorder.intoPage(point) },
};

/** `otherwise` answers a request that can't be read, and stands in for a browser that is absent or fails. */
function asking<Request, Value>(
  read: (payload: unknown) => Request | null,
  failure: string,
  otherwise: Value,
  run: (tabs: BrowserTabs, request: Request, app: App) => Value | Promise<Value>,
) {
  return {
    async answer(app: App, payload: unknown): Promise<Value> {
      const request = read(payload);
      // Only null counts as unreadable. `browserRecentSites` relies on this: it wraps a missing
      // chat as `{ sessionID: null }`, which still gets through to `run`.
      if (request === null) return otherwise;
      try {
        // The `await` keeps a rejected promise inside this `try`. With a bare `return` it would go
        // straight to the caller, past the warning and `otherwise`.
        return await run(app.browserTabs, request, app);
      } catch (error) {
        app.logger.warn(`${failure}: ${messageOf(error)}`);
        return otherwise;
      }
    },
  };
}

/**
 * For requests that have nothing to report. Done, unreadable and failed all come back as null, so
 * a caller can't tell them apart; a failure shows only in the log.
 */
function telling<Request>(
  read: (payload: unknown) => Request | null,
  failure: string,
  run: (tabs: BrowserTabs, request: Request, app: App) => void | Promise<void>,
) {
  return asking(read, failure, null, async (tabs, request, app) => {
    await run(tabs, request, app);
    return null;
  });
}

async function attempt<Value>(
  { logger }: App,
  failure: string,
  run: () => Promise<Value>,
  sentence = browserRefusal,
): Promise<Result<Value>> {
  try {
    // Awaited inside the `try`, so that a throw and a rejection of `run` both end as a logged
    // refusal.
    return success(await run());
  } catch (error) {
    logger.warn(`${failure}: ${messageOf(error)}`);
    // The error's own message stays in the log; the person gets only what `sentence` makes of the
    // error.
    return refusal(sentence(error));
  }
}

async function changeTabs(
  app: App,
  sessionID: string | null,
  failure: string,
  change: (tabs: BrowserTabs, sessionID: string) => Promise<BrowserThread>,
): Promise<Result<BrowserThread>> {
  // Without a chat `change` is not called and nothing is logged; the person reads the general
  // sentence.
  if (sessionID === null) return refusal(BROWSER_OPEN_FAILED);
  return attempt(app, failure, async () => change(app.browserTabs, sessionID));
}

/**
 * Keyed by the reasons of `BrowserUnavailable`, so a table that lacks a sentence for one of them
 * doesn't compile.
 */
type Sentences = Readonly<Record<BrowserUnavailable['reason'], string>>;

/**
 * May stand below the table because it is read only while a request is answered, long after the
 * module has loaded.
 */
const BROWSER_OPEN_FAILED = 'Не удалось открыть страницу. Попробуйте ещё раз.';
const SIGN_OUT_OF_SITES_FAILED = 'Не удалось выйти из сайтов. Попробуйте ещё раз.';
const TOO_MANY_TABS = 'В этом чате слишком много вкладок. Закройте ненужные и откройте страницу снова.';

const OPEN_UNAVAILABLE: Sentences = {
  offline: 'Нет связи с сервером Orvanta. Откройте страницу, когда связь вернётся.',
  'signed-out': 'Войдите в Orvanta, чтобы открыть страницу.',
};

const SIGN_OUT_UNAVAILABLE: Sentences = {
  offline: 'Нет связи с сервером Orvanta. Выйти из сайтов получится, когда связь вернётся.',
  'signed-out': 'Войдите в Orvanta, чтобы выйти из сайтов.',
};

/** What the person reads when the browser could not show a page. */
function browserRefusal(error: unknown): string {
  // An error with reason `offline` gives the sentence about the connection, and a plain `Error`
  // falls through to the general one.
  if (error instanceof TabLimitReached) return TOO_MANY_TABS;
  return error instanceof BrowserUnavailable ? OPEN_UNAVAILABLE[error.reason] : BROWSER_OPEN_FAILED;
}

/**
 * Has no case for the tab limit; such an error would get the general sentence here.
 */
function signOutRefusal(error: unknown): string {
  return error instanceof BrowserUnavailable ? SIGN_OUT_UNAVAILABLE[error.reason] : SIGN_OUT_OF_SITES_FAILED;
}
