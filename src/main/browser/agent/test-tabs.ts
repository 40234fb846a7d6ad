/*
 * Runs the real tab code over test web pages, with harmless answers for everything the tabs would
 * ask of the program around them. `given` is spread last, so what a caller passes replaces a
 * default as a whole: its own `askPerson` has to bring all three answers.
 */
import { createTestWebPages } from '../../../platform/web/test-web-pages.ts';
import { refusal } from '../../../shared/result.ts';
import { type BrowserTabs, createBrowserTabs } from '../browser-tabs.ts';

type BrowserTabsDeps = Parameters<typeof createBrowserTabs>[0];

interface TestTabs {
  readonly tabs: BrowserTabs;
  close(): Promise<void>;
}

/** Real pages without a window around them. Their person agrees to whatever a page asks, and chooses no files. */
export function openTestTabs(
  given: Pick<BrowserTabsDeps, 'dataFolder' | 'logger'> & Partial<BrowserTabsDeps>,
): TestTabs {
  const webPages = createTestWebPages();
  const tabs = createBrowserTabs({
    accountId: async () => 'anna',
    webPages,
    languages: ['ru'],
    askPerson: {
      onPage: async () => ({ accepted: true, silence: false }),
      forFiles: async () => null,
      whereToSave: async () => {},
    },
    notices: { threadChanged() {}, view() {}, agentOpened() {} },
    convertPdf: async () => refusal(''),
    ...given,
  });
  return {
    tabs,
    async close() {
      // The tabs let go of their pages before the pages themselves are closed.
      await tabs.closeAll();
      await webPages.closeAll();
    },
  };
}
