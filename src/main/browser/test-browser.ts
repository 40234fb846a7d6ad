import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { createFakeWebPages } from '../../platform/fake/fake-web-pages.ts';
import type { WebDownload } from '../../platform/web/web-pages.ts';
import type { BrowserThread } from '../../shared/browser-thread.ts';
import { success } from '../../shared/result.ts';
import { temporaryFolder } from '../engine/test-engine.ts';
import { createTestLog } from '../server/test-log.ts';
import { BrowserUnavailable } from './browser-refusals.ts';
import { createBrowserTabs } from './browser-tabs.ts';

export const BOUNDS = { x: 0, y: 0, width: 800, height: 600 };
export const site = (name: string | number) => `https://${name}.example/`;

/** The browser of a person whose sites answer at once, on a clock that a test moves. */
export function createTestBrowser({ dataFolder = temporaryFolder() } = {}) {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const webPages = createFakeWebPages();
  const { lines, logger } = createTestLog();
  const who = { account: 'anna' as string | null };
  const told = new Map<string, BrowserThread>();
  const saved: WebDownload[] = [];
  const asked: string[] = [];
  const opened: string[] = [];
  const answer = { accepted: true, silence: false };
  const tabs = createBrowserTabs({
    dataFolder,
    async accountId() {
      if (who.account === null) throw new BrowserUnavailable('offline');
      return who.account;
    },
    webPages,
    languages: ['ru'],
    askPerson: {
      async onPage({ site: name, offerSilence }) {
        asked.push(`${name}${offerSilence ? ', again' : ''}`);
        return answer;
      },
      forFiles: async () => ['/file'],
      whereToSave: async (download) => void saved.push(download),
    },
    notices: {
      threadChanged: (sessionID, thread) => void told.set(sessionID, thread),
      view() {},
      agentOpened: (sessionID) => void opened.push(sessionID),
    },
    convertPdf: async (bytes) => success(`${bytes.length} bytes`),
    logger,
  });
  const show = (sessionID: string) => tabs.place(sessionID, BOUNDS);
  const browser = () => webPages.browsers.at(-1)!;
  const pages = () => browser().pages;
  const file = (account = 'anna') => join(dataFolder, 'accounts', account, 'browser-tabs.json');
  const open = async (sessionID: string, ...names: (string | number)[]) => {
    for (const name of names) {
      await tabs.open(sessionID, site(name), {});
      await settled();
    }
    return (await tabs.thread(sessionID))!;
  };
  return {
    dataFolder,
    webPages,
    tabs,
    who,
    told,
    opened,
    saved,
    asked,
    answer,
    lines,
    show,
    browser,
    pages,
    file,
    open,
  };
}

/** What the fake pages do by themselves is done. */
export const settled = () => new Promise(setImmediate);
