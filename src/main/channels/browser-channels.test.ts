/*
 * Runs browserRows through answerRequests over an app made of just the parts a test needs. The
 * checks look at the answer, at the warnings in the log and at the addresses handed to the system.
 * In 'thrown' mode an ordinary error would make the call reject, so the refusals for failing tabs
 * come from the rows themselves.
 */
import { expect, test, vi } from 'vitest';
import { EMPTY_BROWSER_THREAD } from '../../shared/browser-thread.ts';
import { refusal, success } from '../../shared/result.ts';
import type { AccountBlock } from '../account/account-block.ts';
import { AccountSeat } from '../account/account-seat.ts';
import type { App } from '../app.ts';
import type { AgentSites } from '../browser/agent-sites.ts';
import { BrowserUnavailable, TabLimitReached } from '../browser/browser-refusals.ts';
import type { BrowserTabs } from '../browser/browser-tabs.ts';
import { answerRequests } from './answer-requests.ts';
import { browserRows } from './browser-channels.ts';

const OPEN_FAILED = refusal('Не удалось открыть страницу. Попробуйте ещё раз.');
const tab = { sessionID: 's1', tabId: 't1' };

/**
 * A tab method that isn't given is undefined, so a row that calls it by mistake runs into an
 * error. `others` is spread last and can replace the parts above it.
 */
function createApp(tabs: Partial<BrowserTabs>, others: object = {}) {
  const warnings: string[] = [];
  const opened: string[] = [];
  const app = {
    browserTabs: tabs,
    logger: { warn: (message: string) => void warnings.push(message) },
    // `push` returns the new length, so an https address is noted and answers true; for any other
    // the right side isn't run and the answer is false.
    openOutside: (address: string) => address.startsWith('https:') && opened.push(address) > 0,
    ...others,
  };
  return { handlers: answerRequests(app as unknown as App, browserRows, 'thrown'), warnings, opened };
}

test('a change without a chat is refused without a word in the log', async () => {
  const { handlers, warnings } = createApp({});
  // No tab method exists here. Had the payload got as far as the tabs, the error would have left a
  // warning, so the empty log shows that it was stopped earlier.
  expect(await handlers.browserNewTab('s'.repeat(257))).toEqual(OPEN_FAILED);
  expect(await handlers.browserOpenPresetSites({ sessionID: '', sites: [] })).toEqual(OPEN_FAILED);
  expect(warnings).toEqual([]);
});

// Each row holds the error, the sentence for opening and, where it differs from the general one,
// the sentence for signing out. The tab limit has no third entry because it says nothing about
// signing out.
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
  // Rejects anew at each call; one rejected promise made in advance would count as unhandled until
  // somebody awaited it.
  const fail = () => Promise.reject(error);
  const { handlers, warnings } = createApp({ open: fail, reopenClosed: fail, signOutOfSites: fail, thread: fail });
  expect(await handlers.browserOpen({ sessionID: 's1', url: 'example.com' })).toEqual(refusal(opening));
  expect(await handlers.browserReopenClosed('s1')).toEqual(refusal(opening));
  expect(await handlers.browserSignOutOfSites()).toEqual(
    refusal(signingOut ?? 'Не удалось выйти из сайтов. Попробуйте ещё раз.'),
  );
  // Reading a thread has no sentence for the person: it answers null, and the cause is only in the
  // log.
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
    ['s1', 'https://example.com/', { schemeAdded: true }],
  ]);
});

test('links go to the system, and a refused one is noted', async () => {
  const { handlers, warnings, opened } = createApp({
    // Only t1 has an address. For t2 the answer is null, so nothing is opened and nothing is
    // logged.
    outsideAddress: (_, tabId) => (tabId === 't1' ? 'https://example.com/' : null),
  });
  await handlers.browserOpenOutside(tab);
  await handlers.browserOpenOutside({ ...tab, tabId: 't2' });
  await handlers.browserOpenLinkOutside('https://example.org/');
  await handlers.browserOpenLinkOutside(7);
  // Checked before the file address is tried, to show that neither the missing tab address nor the
  // number 7 leaves a warning.
  expect(warnings).toEqual([]);
  await handlers.browserOpenLinkOutside('file:///etc/passwd');
  expect(opened).toEqual(['https://example.com/', 'https://example.org/']);
  expect(warnings).toEqual(['Refused to open a chat link outside']);
});

test('which chats have read pages only an account tells that is there, and the server is asked for none', async () => {
  const snapshot = { revision: 3, everyThread: false, threads: { s1: [] } };
  // A spy, because the test must show that asking for the reads doesn't itself set off the
  // question of who is signed in.
  const identify = vi.fn(async () => 'anna');
  const account = { userId: 'anna', browserReads: { snapshot: () => snapshot }, resume() {}, suspend() {} };
  // The real AccountSeat, so the error before seating and after parking is the one the program
  // would get.
  const accounts = new AccountSeat({ identify, build: () => account as unknown as AccountBlock });
  const { handlers } = createApp({}, { accounts });
  // The request fails instead of answering an empty snapshot, so "nobody is known" can't be taken
  // for "no chat has read pages".
  await expect(handlers.browserReads()).rejects.toThrow('Nobody knows yet');
  expect(identify).not.toHaveBeenCalled();
  await accounts.seat();
  expect(await handlers.browserReads()).toEqual(snapshot);
  // Somebody else may sign in next.
  accounts.park();
  await expect(handlers.browserReads()).rejects.toThrow('Nobody knows yet');
});

test('a decision on a site is kept by the account, or the person is told that it is not', async () => {
  // `allow` and `forget` report by a boolean whether the decision was kept; false must reach the
  // person as a refusal, not as a success.
  const agentSites: Partial<AgentSites> = {
    list: () => ['https://example.com'],
    allow: (site) => site === 'https://example.com',
    forget: (site) => site === 'https://example.com',
  };
  const { handlers } = createApp({}, { accounts: { ready: async () => ({ agentSites }) } });
  expect(await handlers.browserAgentSites()).toEqual(success(['https://example.com']));
  expect(await handlers.browserAllowAgentSite('https://example.com')).toEqual(success(null));
  expect(await handlers.browserForgetAgentSite('https://example.com')).toEqual(success(null));
  const notAllowed = refusal('Не удалось запомнить решение о сайте. Ассистент спросит о нём снова.');
  // An address the list turns down and a payload that is no text end in the same sentence.
  for (const site of ['ftp://example.com', 7]) {
    expect(await handlers.browserAllowAgentSite(site)).toEqual(notAllowed);
    // The agent goes on there without a question.
    expect(await handlers.browserForgetAgentSite(site)).toEqual(
      refusal('Не удалось убрать сайт из списка. Попробуйте ещё раз.'),
    );
  }
});
