import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Desktop } from '../desktop.ts';
import type { HiddenPageOptions, Page, PageOptions } from '../page.ts';
import type { Window, WindowOptions } from '../window.ts';
import { createPage, type PageServices, type PreparedBrowser } from './chromium-page.ts';
import { openWindow } from './chromium-window.ts';
import { openPageBrowser } from './page-browser.ts';
import { createPageFiles } from './page-files.ts';

export interface WindowsNeeds extends PageServices {
  /** Holds what the pages store, one folder for each window open at the same time. */
  readonly profileFolder: string;
  readonly headless: boolean;
  readonly debuggingPort: boolean;
}

export interface Windows {
  readonly prepareWindow: Desktop['prepareWindow'];
  openWindow(options: WindowOptions): Window;
  openHiddenPage(options: HiddenPageOptions): Page;
  closeAll(): Promise<void>;
}

export function createWindows(needs: WindowsNeeds): Windows {
  const files = createPageFiles();
  /** Profile folders in use, and how their use ends. */
  const profiles = new Map<string, { readonly end: () => void; readonly ended: Promise<void> }>();
  let prepared: { readonly profile: string; readonly browser: PreparedBrowser } | null = null;

  /** A window finds again what its page has stored: the first of an origin always gets the same folder. */
  const freeProfile = (name: string) => {
    let profile = join(needs.profileFolder, name);
    for (let number = 2; profiles.has(profile); number += 1) profile = join(needs.profileFolder, `${name}-${number}`);
    return profile;
  };
  const keep = (profile: string, end: () => void, ended: Promise<void>) => {
    const use = { end, ended };
    profiles.set(profile, use);
    // By then the folder may be in use again.
    void ended.then(() => profiles.get(profile) === use && profiles.delete(profile));
  };
  /** Null when another page was prepared for, or what was prepared is gone. */
  const takePrepared = (name: string) => {
    const taken = prepared?.profile === join(needs.profileFolder, name) ? prepared : null;
    if (taken) prepared = null;
    return taken;
  };

  const keepFiles = ({ folder, developmentOrigin }: PageOptions) => {
    if (developmentOrigin) return;
    files.keep(folder).catch((error: Error) => {
      needs.log('The files of a page could not be kept in memory', { folder, error: error.message });
    });
  };

  return {
    async prepareWindow(origin, { zoomLevel, ...window }) {
      const { program, headless, debuggingPort } = needs;
      const profile = freeProfile(new URL(origin).hostname);
      const flags = { ...window, name: program.name, zoomLevel, profile, headless, debuggingPort };
      const browser = { ...openPageBrowser(() => flags), zoomLevel };
      prepared = { profile, browser };
      keep(profile, browser.end, browser.ended);
      void browser.ended.then(() => {
        if (prepared?.browser === browser) prepared = null;
      });
      // Whoever opens the window hears why there is none.
      await browser.started.catch(() => {});
    },
    openWindow(options) {
      const { hostname } = new URL(options.page.origin);
      const ready = options.keepsNothing ? null : takePrepared(hostname);
      const profile = options.keepsNothing
        ? mkdtempSync(join(needs.program.paths.temporary, `${hostname}-`))
        : (ready?.profile ?? freeProfile(hostname));
      const window = openWindow(options, { ...needs, files, profile, prepared: ready?.browser });
      const cleared = options.keepsNothing
        ? window.ended.then(() => rm(profile, { recursive: true, force: true, maxRetries: 3 })).catch(() => {})
        : window.ended;
      keep(profile, window.page.destroy, cleared);
      // Heard before all others: whoever opens the next window in place of this one gets its folder.
      if (!options.keepsNothing) {
        window.onClosed(() => profiles.delete(profile));
        window.page.onLoaded(() => keepFiles(options.page));
      }
      return window;
    },
    openHiddenPage({ width = 1280, height = 800, ...options }) {
      const profile = freeProfile(`${new URL(options.origin).hostname}-hidden`);
      const page = createPage({
        ...needs,
        files,
        options,
        flags: { title: '', background: '#ffffff', width, height, profile, headless: true, debuggingPort: false },
        mayClose: () => true,
        onWindowReport() {},
      });
      keep(profile, page.destroy, page.ended);
      return page;
    },
    async closeAll() {
      const open = [...profiles.values()];
      for (const { end } of open) end();
      await Promise.all(open.map(({ ended }) => ended));
    },
  };
}
