import type { BrowserTab } from '../../shared/browser-thread.ts';

/** A tab as the person has it after opening an address. */
export const browserTab = (id: string, tab: Partial<BrowserTab> = {}): BrowserTab => ({
  ...{ id, url: `https://${id}.example.org/`, title: id, favicon: null, icon: null, loading: false },
  ...{ canGoBack: false, canGoForward: false, openedBy: 'person', asleep: false, failure: null },
  ...{ certificateUntrusted: false, blocked: null, agentWorking: false, agentWaits: false, handover: null },
  ...tab,
});
