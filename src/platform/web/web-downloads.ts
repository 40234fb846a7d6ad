/*
 * Has Chromium save each download into one folder under its guid, and hands the guard a promise of
 * the finished path. An entry in running joins the events of one download: its beginning adds the
 * entry, and completion, cancelling or the end of the browser removes and settles it. The
 * listeners are there before downloads are switched on, so no beginning is missed.
 */
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProtocolSession } from '../chromium/devtools-connection.ts';
import type { WebGuard, WebPage } from './web-pages.ts';

interface DownloadNeeds {
  readonly browser: ProtocolSession;
  /** Files wait there under names that no site has chosen. */
  readonly folder: string;
  readonly guard: Pick<WebGuard, 'onDownload'>;
  readonly pageOf: (frameId: string) => WebPage | null;
}

interface Running {
  readonly arrived: (path: string) => void;
  readonly failed: (error: Error) => void;
}

export async function takeDownloads({ browser, folder, guard, pageOf }: DownloadNeeds): Promise<void> {
  const running = new Map<string, Running>();
  // The entry goes before it is settled, so a later event for the same guid finds nothing and does
  // nothing.
  const end = (guid: string, settle: (download: Running) => void) => {
    const download = running.get(guid);
    running.delete(guid);
    if (download) settle(download);
  };

  browser.on('Browser.downloadWillBegin', ({ guid, frameId, url, suggestedFilename }) => {
    const path = join(folder, guid);
    const file = new Promise<string>((arrived, failed) => running.set(guid, { arrived, failed }));
    // Whoever was refused it, or has given it up, hears no more of it.
    file.catch(() => {});
    guard.onDownload({
      page: pageOf(frameId),
      address: url,
      name: suggestedFilename,
      file,
      // Removes what was written only after Chromium has answered, as it could still be writing
      // before. A download that has completed loses its finished file too.
      cancel() {
        browser
          .send('Browser.cancelDownload', { guid })
          .catch(() => {}) // It has ended already.
          .then(() => rm(path, { force: true }))
          .catch(() => {}); // It goes with the folder.
      },
    });
  });
  browser.on('Browser.downloadProgress', ({ guid, state }) => {
    if (state === 'completed') end(guid, ({ arrived }) => arrived(join(folder, guid)));
    if (state === 'canceled') end(guid, ({ failed }) => failed(new Error('The download was broken off')));
  });
  browser.onClosed(() => {
    // No more progress comes after this, and whoever awaits a file would wait for ever.
    for (const guid of [...running.keys()]) end(guid, ({ failed }) => failed(new Error('The browser has ended')));
  });
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await browser.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folder,
    eventsEnabled: true,
  });
}
