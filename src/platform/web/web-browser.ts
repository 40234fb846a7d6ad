/*
 * Keeps at most one current Chromium run for a profile, and starts it only when a page is asked
 * for. The variable run holds the present one, and free is the promise that the next one is given
 * to wait for; starting a run and removing the profile both replace it. Files are read with the
 * surroundings of the present run.
 */
import { rm } from 'node:fs/promises';
import type { Log } from '../log.ts';
import type { ShownTheme } from './follow-theme.ts';
import type { WebNetwork } from './network/web-network.ts';
import { readWebFile } from './read-web-file.ts';
import type { PersonsScreen } from './web-flags.ts';
import type { WebBrowser, WebBrowserOptions } from './web-pages.ts';
import { startWebRun, type WebRun } from './web-run.ts';

export interface WebBrowserNeeds {
  readonly screen: () => Promise<PersonsScreen>;
  readonly network: WebNetwork;
  readonly theme: ShownTheme;
  readonly log: Log;
}

export function openWebBrowser(options: WebBrowserOptions, needs: WebBrowserNeeds): WebBrowser {
  const { profile, languages, guard } = options;
  const { log } = needs;
  /** Where downloads wait until somebody has taken them. */
  const downloadFolder = `${profile}-downloads`;
  const removeDownloads = () => rm(downloadFolder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  let run: WebRun | null = null;
  /** The profile takes one process at a time. A program that was killed has left its downloads. */
  let free: Promise<unknown> = removeDownloads();

  const current = (): WebRun => {
    if (run) return run;
    const onLost = () => {
      // A run that ends late must not clear a newer one that has taken its place.
      if (run === started) run = null;
    };
    const started = startWebRun({ ...needs, options, downloadFolder, free, onLost });
    run = started;
    free = started.ended;
    // It may never have begun.
    void started.ended.then(onLost);
    return started;
  };
  const end = async () => {
    // Both are taken before the first await: a page opened meanwhile gets a run of its own, and
    // forgetSites can replace free without this waiting for itself.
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
      // Set in the same turn in which end() clears run, so a run started from now on is given the
      // removal to wait for. A failed removal reaches the caller, but doesn't block the next run.
      free = removed.catch(() => {});
      await removed;
    },
    async end() {
      await end();
      await removeDownloads();
    },
  };
}
