import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page, PageOptions } from '../page.ts';
import type { Window, WindowOptions } from '../window.ts';
import { createPage, type PageServices } from './chromium-page.ts';
import { openWindow } from './chromium-window.ts';

export interface WindowsNeeds extends PageServices {
  /** Holds what the pages store, one folder for each window open at the same time. */
  readonly profileFolder: string;
  readonly headless: boolean;
  readonly debuggingPort: boolean;
}

export interface Windows {
  openWindow(options: WindowOptions): Window;
  openHiddenPage(options: PageOptions): Page;
  closeAll(): Promise<void>;
}

export function createWindows(needs: WindowsNeeds): Windows {
  /** Profile folders in use, with what settles at the end of their use. */
  const profiles = new Map<string, { readonly page: Page; readonly ended: Promise<void> }>();

  /** A window finds again what its page has stored: the first of an origin always gets the same folder. */
  const freeProfile = (name: string) => {
    let profile = join(needs.profileFolder, name);
    for (let number = 2; profiles.has(profile); number += 1) profile = join(needs.profileFolder, `${name}-${number}`);
    return profile;
  };
  const keep = (profile: string, page: Page, ended: Promise<void>) => {
    profiles.set(profile, { page, ended });
    void ended.then(() => profiles.delete(profile));
  };

  return {
    openWindow(options) {
      const { hostname } = new URL(options.page.origin);
      const profile = options.keepsNothing
        ? mkdtempSync(join(needs.program.paths.temporary, `${hostname}-`))
        : freeProfile(hostname);
      const window = openWindow(options, { ...needs, profile });
      const cleared = options.keepsNothing
        ? window.ended.then(() => rm(profile, { recursive: true, force: true, maxRetries: 3 })).catch(() => {})
        : window.ended;
      keep(profile, window.page, cleared);
      return window;
    },
    openHiddenPage(options) {
      const profile = freeProfile(`${new URL(options.origin).hostname}-hidden`);
      const page = createPage({
        ...needs,
        options,
        flags: { ...HIDDEN, profile, headless: true, debuggingPort: false },
        mayClose: () => true,
        onWindowReport() {},
      });
      keep(profile, page, page.ended);
      return page;
    },
    async closeAll() {
      const open = [...profiles.values()];
      for (const { page } of open) page.destroy();
      await Promise.all(open.map(({ ended }) => ended));
    },
  };
}

const HIDDEN = { title: '', background: '#ffffff', width: 1280, height: 800 };
