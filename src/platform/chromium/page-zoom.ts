import { createHash } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { zoomFactor } from '../zoom-factor.ts';
import type { ProtocolConnection, ProtocolSession } from './devtools-connection.ts';

/**
 * Chromium's protocol has no zoom, and the keys that zoom know fixed steps and show a bubble. Its settings take any
 * factor, and open themselves to an extension whose id is named at the start.
 */
const KEY = Buffer.from('platform zoom').toString('base64');
const PAGE = 'zoom.html';
const MANIFEST = { manifest_version: 3, name: 'Zoom', version: '1', key: KEY, permissions: ['settingsPrivate'] };

export const ZOOM_FLAGS = ['--enable-unsafe-extension-debugging', `--allowlisted-extension-id=${extensionId(KEY)}`];

/** Who zooms once zooms again: the settings stay open for so long. */
const KEPT_OPEN_MS = 30_000;

interface ZoomedBrowser {
  /** The folder it works in. */
  readonly profile: string;
  readonly connection: ProtocolConnection;
}

interface OpenSettings {
  readonly page: ProtocolSession;
  close(): Promise<void>;
}

/** Gives what zooms all pages of the browser; level 0 is the natural size, each step a factor of 1.2. */
export function createZoom(browser: ZoomedBrowser): (level: number) => Promise<void> {
  let settings: Promise<OpenSettings> | null = null;
  let closing: NodeJS.Timeout | undefined;

  const close = async () => {
    const open = settings;
    settings = null;
    await (await open)?.close();
  };
  return async (level) => {
    clearTimeout(closing);
    settings ??= openSettings(browser).catch((error: unknown) => {
      settings = null;
      throw error;
    });
    try {
      const { page } = await settings;
      const { exceptionDetails } = await page.send('Runtime.evaluate', {
        expression: `new Promise((done) => chrome.settingsPrivate.setDefaultZoom(${zoomFactor(level)}, done))`,
        awaitPromise: true,
      });
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    } finally {
      // A browser that has ended meanwhile has closed them itself.
      closing = setTimeout(() => void close().catch(() => {}), KEPT_OPEN_MS).unref();
    }
  };
}

async function openSettings({ connection: { browser, session }, profile }: ZoomedBrowser): Promise<OpenSettings> {
  const folder = join(profile, 'Zoom');
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeFile(join(folder, 'manifest.json'), JSON.stringify(MANIFEST));
  await writeFile(join(folder, PAGE), '<!doctype html>');
  const { id } = await browser.send('Extensions.loadUnpacked', { path: folder });
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', hidden: true });
  const close = async () => {
    await browser.send('Target.closeTarget', { targetId });
    await browser.send('Extensions.uninstall', { id });
  };
  try {
    const page = session((await browser.send('Target.attachToTarget', { targetId, flatten: true })).sessionId);
    await page.send('Page.navigate', { url: `chrome-extension://${id}/${PAGE}` });
    return { page, close };
  } catch (error) {
    // The failure itself is the one to tell.
    await close().catch(() => {});
    throw error;
  }
}

/** Chromium names an extension after its key: the digits of the hash's start as the letters a to p. */
function extensionId(key: string): string {
  const digits = createHash('sha256').update(Buffer.from(key, 'base64')).digest('hex').slice(0, 32);
  return [...digits].map((digit) => String.fromCharCode(97 + Number.parseInt(digit, 16))).join('');
}
