import { expect, test } from 'vitest';
import { EMPTY_BROWSER_THREAD } from '../../shared/browser-thread.ts';
import { refusal, success } from '../../shared/result.ts';
import type { App } from '../app.ts';
import type { AgentSites } from '../browser/agent-sites.ts';
import { BrowserUnavailable, TabLimitReached } from '../browser/browser-refusals.ts';
import type { BrowserTabs } from '../browser/browser-tabs.ts';
import { answerRequests } from './answer-requests.ts';
import { browserRows } from './browser-channels.ts';

const OPEN_FAILED = refusal('Не удалось открыть страницу. Попробуйте ещё раз.');
const NOT_SAVED = refusal('Не удалось запомнить решение о сайте. Ассистент спросит о нём снова.');
const tab = { sessionID: 's1', tabId: 't1' };

function createApp(tabs: Partial<BrowserTabs>, others: object = {}) {
  const warnings: string[] = [];
  const opened: string[] = [];
  const app = {
    browserTabs: tabs,
    agentSites: null,
    logger: { warn: (message: string) => void warnings.push(message) },
    openOutside: (address: string) => address.startsWith('https:') && opened.push(address) > 0,
    seating: { currentAccountId: () => Promise.reject(new BrowserUnavailable('signed-out')) },
    ...others,
  };
  return { handlers: answerRequests(app as unknown as App, browserRows, 'thrown'), warnings, opened };
}

test('a change without a chat is refused without a word in the log', async () => {
  const { handlers, warnings } = createApp({});
  expect(await handlers.browserNewTab('s'.repeat(257))).toEqual(OPEN_FAILED);
  expect(await handlers.browserOpenPresetSites({ sessionID: '', sites: [] })).toEqual(OPEN_FAILED);
  expect(warnings).toEqual([]);
});

test.each<[Error, string, string?]>([
  [new TabLimitReached(), 'В этом чате слишком много вкладок. Закройте ненужные и откройте страницу снова.'],
  [
    new BrowserUnavailable('offline'),
    'Нет связи с сервером Orvanta. Откройте страницу, когда связь вернётся.',
    'Нет связи с сервером Orvanta. Выйти из сайтов получится, когда связь вернётся.',
  ],
  [
    new BrowserUnavailable('signed-out'),
    'Войдите в Orvanta, чтобы открыть страницу.',
    'Войдите в Orvanta, чтобы выйти из сайтов.',
  ],
  [new Error('broken'), OPEN_FAILED.reason],
])('%s reaches the person as a sentence', async (error, opening, signingOut) => {
  const fail = () => Promise.reject(error);
  const { handlers, warnings } = createApp({ open: fail, reopenClosed: fail, signOutOfSites: fail, thread: fail });
  expect(await handlers.browserOpen({ sessionID: 's1', url: 'example.com' })).toEqual(refusal(opening));
  expect(await handlers.browserReopenClosed('s1')).toEqual(refusal(opening));
  expect(await handlers.browserSignOutOfSites()).toEqual(
    refusal(signingOut ?? 'Не удалось выйти из сайтов. Попробуйте ещё раз.'),
  );
  expect(await handlers.browserThread('s1')).toBeNull();
  expect(warnings.at(-1)).toBe(`Browser tabs are unavailable: ${error.message}`);
});

test('a short name is opened with a search to fall back on', async () => {
  const calls: unknown[][] = [];
  const { handlers } = createApp({
    async open(...given) {
      calls.push(given);
      return EMPTY_BROWSER_THREAD;
    },
  });
  expect(await handlers.browserOpen({ sessionID: 's1', url: 'wiki', tabId: 't1' })).toEqual(
    success(EMPTY_BROWSER_THREAD),
  );
  await handlers.browserOpen({ sessionID: 's1', url: 'example.com' });
  expect(calls).toEqual([
    ['s1', 'http://wiki/', { tabId: 't1', ifUnresolved: 'https://yandex.ru/search/?text=wiki' }],
    ['s1', 'https://example.com/', {}],
  ]);
});

test('links go to the system, and a refused one is noted', async () => {
  const { handlers, warnings, opened } = createApp({
    outsideAddress: (_, tabId) => (tabId === 't1' ? 'https://example.com/' : null),
  });
  await handlers.browserOpenOutside(tab);
  await handlers.browserOpenOutside({ ...tab, tabId: 't2' });
  await handlers.browserOpenLinkOutside('https://example.org/');
  await handlers.browserOpenLinkOutside(7);
  expect(warnings).toEqual([]);
  await handlers.browserOpenLinkOutside('file:///etc/passwd');
  expect(opened).toEqual(['https://example.com/', 'https://example.org/']);
  expect(warnings).toEqual(['Refused to open a chat link outside']);
});

test('the list of agent sites is that of whoever is signed in now', async () => {
  let sites = ['https://before.example'];
  const agentSites: Partial<AgentSites> = {
    list: () => sites,
    allow: (site) => site === 'https://example.com',
  };
  const signedOut = createApp({}, { agentSites });
  expect(await signedOut.handlers.browserAgentSites()).toEqual(refusal('Войдите в Orvanta, чтобы открыть страницу.'));
  const seating = {
    async currentAccountId() {
      sites = ['https://example.com'];
    },
  };
  const { handlers } = createApp({}, { agentSites, seating });
  expect(await handlers.browserAgentSites()).toEqual(success(['https://example.com']));
  expect(await handlers.browserAllowAgentSite('https://example.com')).toEqual(success(null));
  expect(await handlers.browserAllowAgentSite('ftp://example.com')).toEqual(NOT_SAVED);
  expect(await handlers.browserAllowAgentSite(7)).toEqual(NOT_SAVED);
});
