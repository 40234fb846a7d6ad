import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, vi } from 'vitest';
import { convertDocument } from '../../../stand-ins/box/documents/convert-document.ts';
import { startSite } from '../../../stand-ins/site/start-site.ts';
import { refusal, success } from '../../shared/result.ts';
import { openTestTabs } from '../browser/agent/test-tabs.ts';
import { createBrowserReads } from '../browser/browser-reads.ts';
import { temporaryFolder } from '../engine/test-engine.ts';
import { createTestLog } from '../server/test-log.ts';
import { type BrowserReply, createBrowserRoute } from './browser-route.ts';
import { personOn } from './test-person.ts';
import { ToldTabs } from './told-tabs.ts';

const BOUNDS = { x: 0, y: 0, width: 900, height: 700 };

/** The tools of the browser as the engine's plugin calls them, with a real browser and the practice site. */
export async function startBrowserTools() {
  const allowed = new Set<string>();
  const { lines, logger } = createTestLog();
  const answerDialog = vi.fn(async () => ({ accepted: true, silence: false }));
  const chooseFiles = vi.fn(async () => null);
  const site = await startSite();
  const dataFolder = temporaryFolder();
  const browser = openTestTabs({
    dataFolder,
    askPerson: { onPage: answerDialog, forFiles: chooseFiles, whereToSave: async () => {} },
    async convertPdf(bytes) {
      const text = await convertDocument('page.pdf', bytes);
      return typeof text === 'string' ? refusal(text) : success(text.markdown);
    },
    logger,
  });
  const { tabs } = browser;
  const reads = createBrowserReads({ file: join(dataFolder, 'reads.json'), onChange() {}, logger });
  const { handle } = createBrowserRoute({
    ...{ tabs: tabs.agent, reads, told: new ToldTabs(), logger },
    isSiteAllowed: (origin) => allowed.has(origin),
  });
  const server = createServer((request, response) => {
    handle(request, response).catch((error: unknown) => response.writeHead(503).end(String(error)));
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const route = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  const post = (body: unknown, signal?: AbortSignal) =>
    fetch(route, {
      method: 'POST',
      body: typeof body === 'string' ? body : JSON.stringify(body),
      signal: signal ?? null,
    });
  /** As the engine's plugin does. */
  async function call(sessionID: string, tool: string, args: object = {}, more: object = {}): Promise<BrowserReply> {
    const answer = await post({ sessionID, tool, args, ...more });
    expect(answer.status).toBe(200);
    return (await answer.json()) as BrowserReply;
  }

  return {
    ...personOn({ site, tabs }),
    ...{ site, tabs, route, allowed, lines, answerDialog, chooseFiles, post, call },
    textOf: async (...asked: Parameters<typeof call>) => (await call(...asked)).output,
    /** Opens a page that the person has chosen and sees. The model knows of its tab, not of the page. */
    async visit(sessionID: string, path: string): Promise<void> {
      tabs.place(sessionID, BOUNDS);
      const arrived = site.arrival(path);
      await tabs.open(sessionID, site.origin + path, {});
      await arrived;
      await vi.waitFor(async () => expect((await tabs.thread(sessionID))?.tabs.at(-1)?.loading).toBe(false), 10_000);
      await call(sessionID, 'tabs');
    },
    async close() {
      await browser.close();
      server.closeAllConnections();
      server.close();
      await site.close();
    },
  };
}
