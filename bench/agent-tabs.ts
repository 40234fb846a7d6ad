import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openTestTabs } from '../src/main/browser/agent/test-tabs.ts';
import { createBrowserReads } from '../src/main/browser/browser-reads.ts';
import { runBrowserTool } from '../src/main/browser-tools/run-browser-tool.ts';
import type { Site } from '../stand-ins/site/site.ts';

const BOUNDS = { x: 0, y: 0, width: 1200, height: 900 };
const LOGGER = { info() {}, warn() {}, error() {} };

/** A browser with the agent's tools, without a window around it; needs the build's plugins. */
export function openAgentTabs(site: Site) {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-bench-'));
  const { tabs, close } = openTestTabs({ dataFolder: folder, logger: LOGGER });
  const reads = createBrowserReads({ file: join(folder, 'reads.json'), onChange() {}, logger: LOGGER });

  return {
    tabs,
    /** Brings the chat's page before the person; null hides all. */
    show: (chat: string | null) => tabs.place(chat, chat === null ? null : BOUNDS),
    /** Opens a page of the site in a chat of its own, and gives its tab. */
    async visit(path: string): Promise<string> {
      tabs.place(path, BOUNDS);
      const arrived = site.arrival(path.replace(/\?.*/, ''));
      const thread = await tabs.open(path, site.origin + path, {});
      await arrived;
      const tab = thread.activeTabId ?? '';
      // Chromium drops what is done to a page that it has never painted.
      await tabs.nextFrame(tab, 1, AbortSignal.timeout(1000));
      return tab;
    },
    async call(chat: string, tool: string, args: object): Promise<string> {
      const begun = new Set<() => void>();
      const active = (await tabs.thread(chat))?.activeTabId ?? null;
      const { output } = await runBrowserTool({
        ...{ sessionID: chat, tool, args: { ...args }, consented: [], tabs: tabs.agent, reads },
        known: { active, pages: new Map() },
        isSiteAllowed: () => true,
        signal: new AbortController().signal,
        workIn: (tabId) => begun.add(tabs.agent.agentAtWork(chat, tabId)),
        timeLine: () => '',
      });
      for (const end of begun) end();
      return output;
    },
    async close(): Promise<void> {
      await close();
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
