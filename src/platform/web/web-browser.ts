import { rm } from 'node:fs/promises';
import type { Log } from '../log.ts';
import type { WebNetwork } from './network/web-network.ts';
import { readWebFile } from './read-web-file.ts';
import type { PersonsScreen } from './web-flags.ts';
import type { WebBrowser, WebBrowserOptions } from './web-pages.ts';
import { startWebRun, type WebRun } from './web-run.ts';

export interface WebBrowserNeeds {
  readonly screen: () => Promise<PersonsScreen>;
  readonly network: WebNetwork;
  readonly downloadFolder: string;
  readonly log: Log;
}

export function openWebBrowser(options: WebBrowserOptions, needs: WebBrowserNeeds): WebBrowser {
  const { profile, languages, guard } = options;
  const { downloadFolder, log } = needs;
  let run: WebRun | null = null;
  /** The profile takes one process at a time. */
  let free: Promise<unknown> = Promise.resolve();

  const current = (): WebRun => {
    if (run) return run;
    const onLost = () => {
      if (run === started) run = null;
    };
    const started = startWebRun({ ...needs, options, free, onLost });
    run = started;
    free = started.ended;
    // It may never have begun.
    void started.ended.then(onLost);
    return started;
  };
  const end = async () => {
    const [ending, ended] = [run, free];
    run = null;
    await ending?.end();
    await ended;
  };

  return {
    openPage: () => current().openPage(),
    async read(address, limits) {
      const reader = run;
      // No process is worth a file alone.
      if (!reader) return null;
      try {
        return await readWebFile(address, { ...limits, languages, guard, ...(await reader.surroundings) });
      } catch (error) {
        log('A file of a site could not be read', { error: (error as Error).message });
        return null;
      }
    },
    async forgetSites() {
      const removed = end().then(() => rm(profile, { recursive: true, force: true, maxRetries: 5 }));
      free = removed.catch(() => {});
      await removed;
    },
    async end() {
      await end();
      await rm(downloadFolder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
    },
  };
}
