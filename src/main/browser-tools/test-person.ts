import { expect } from 'vitest';
import type { Site } from '../../../stand-ins/site/site.ts';
import type { BrowserTabs } from '../browser/browser-tabs.ts';

interface PageGlobals {
  readonly document: {
    readonly title: string;
    readonly body: { insertAdjacentHTML(...of: string[]): void };
    querySelector(selector: string): PageElement | null;
  };
}
interface PageElement {
  readonly value: string;
  scrollIntoView(options: { block: string; behavior: string }): void;
  getBoundingClientRect(): { left: number; top: number; width: number; height: number };
}

const KEYS = { alt: false, control: false, meta: false, shift: false };

/** What the person does in their tabs, and what is in the pages. */
export function personOn({ site, tabs }: { readonly site: Site; readonly tabs: BrowserTabs }) {
  const activeTab = async (chat: string) => (await tabs.thread(chat))?.activeTabId ?? '';

  async function press(chat: string, x: number, y: number) {
    const at = { kind: 'pointer', x, y, button: 0, clicks: 1, ...KEYS } as const;
    tabs.input(chat, await activeTab(chat), [
      { ...at, type: 'move', buttons: 0 },
      { ...at, type: 'down', buttons: 1 },
      { ...at, type: 'up', buttons: 0 },
    ]);
  }

  return {
    activeTab,
    press,
    async scroll(chat: string) {
      const at = { kind: 'wheel', x: 50, y: 50, deltaX: 0, deltaY: 50, ...KEYS } as const;
      tabs.input(chat, await activeTab(chat), [at]);
    },
    async pressOn(chat: string, path: string, selector: string) {
      const place = await site.ask(
        path,
        (wanted) => {
          const element = (globalThis as unknown as PageGlobals).document.querySelector(wanted);
          element?.scrollIntoView({ block: 'center', behavior: 'instant' });
          const { left, top, width, height } = element!.getBoundingClientRect();
          return [left + width / 2, top + height / 2] as const;
        },
        selector,
      );
      await press(chat, ...place);
    },
    /** They go on to another page of the site, in the same tab. */
    async goOn(chat: string, path: string) {
      const arrived = site.arrival(path);
      await tabs.open(chat, site.origin + path, { tabId: await activeTab(chat) });
      await arrived;
      await expect.poll(async () => (await tabs.thread(chat))?.tabs.find(({ loading }) => loading)).toBeUndefined();
    },
    titleOf: (path: string) => site.ask(path, () => (globalThis as unknown as PageGlobals).document.title),
    fieldValue: (path: string, selector: string) =>
      site.ask(
        path,
        (wanted) => (globalThis as unknown as PageGlobals).document.querySelector(wanted)?.value,
        selector,
      ),
    /** Puts something at the top of a page. */
    insert: (path: string, html: string) =>
      site.ask(
        path,
        (given) => (globalThis as unknown as PageGlobals).document.body.insertAdjacentHTML('afterbegin', given),
        html,
      ),
    sent: (address: string) => site.asked.filter((asked) => asked === `POST ${address}`).length,
  };
}
