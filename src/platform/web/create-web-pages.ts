import { setTimeout as wait } from 'node:timers/promises';
import type { Log } from '../log.ts';
import type { Page } from '../page.ts';
import { zoomFactor } from '../zoom-factor.ts';
import type { ShownTheme } from './follow-theme.ts';
import type { WebNetwork } from './network/web-network.ts';
import { openWebBrowser } from './web-browser.ts';
import type { PersonsScreen } from './web-flags.ts';
import type { WebBrowser, WebPages } from './web-pages.ts';

interface WebPagesNeeds {
  /** Those of the program that are there now. */
  readonly openPages: () => readonly Page[];
  readonly network: WebNetwork;
  readonly theme: ShownTheme;
  readonly log: Log;
}

export interface OwnedWebPages extends WebPages {
  closeAll(): Promise<void>;
}

export function createWebPages({ openPages, network, theme, log }: WebPagesNeeds): OwnedWebPages {
  const browsers = new Set<WebBrowser>();
  return {
    reach: network.reach,
    openBrowser(options) {
      const browser = openWebBrowser(options, {
        screen: () => askScreen(openPages),
        network,
        theme,
        log,
      });
      browsers.add(browser);
      return {
        ...browser,
        async end() {
          await browser.end();
          browsers.delete(browser);
        },
      };
    },
    async closeAll() {
      await Promise.all([...browsers].map((browser) => browser.end()));
    },
  };
}

const LOOK = '[devicePixelRatio, navigator.userAgent]';
const LOOK_LIMIT_MS = 1000;

/** As the program's own windows know it: they are shown by the same browser, on the same screen. */
async function askScreen(openPages: () => readonly Page[]): Promise<PersonsScreen> {
  const answers = await Promise.all(
    openPages().map(async (page) => {
      const asked = page.evaluate(LOOK).catch(() => null);
      const answer = (await Promise.race([asked, wait(LOOK_LIMIT_MS, null, { ref: false })])) as
        | [number, string]
        | null;
      if (!answer) return null;
      const [ratio, userAgent] = answer;
      // A scale that is off by a hair would blur every line.
      const scale = Math.round((ratio / zoomFactor(page.zoomLevel)) * 100) / 100;
      return { scale, userAgent: userAgent.replace('Headless', '') };
    }),
  );
  // Those without a window have no screen either, and draw the fewest pixels.
  const [sharpest] = answers.flatMap((answer) => answer ?? []).sort((one, other) => other.scale - one.scale);
  return sharpest ?? { scale: 1, userAgent: '' };
}
