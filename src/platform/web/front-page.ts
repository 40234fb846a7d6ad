import type { PageTarget } from '../chromium/frame-processes.ts';
import { createWebClipboard, type WebClipboard } from './hands/web-clipboard.ts';

/**
 * A page of the platform's own in front of all others. Chromium tells the front page of a browser that it is seen,
 * whatever the program says, and lends the clipboard to a page with the focus alone. No site may know its address.
 */
export function openFrontPage(target: PageTarget, address: string): WebClipboard {
  // The first site needn't wait for it.
  const opened = load(target, address);
  opened.catch(() => {}); // The browser has ended.
  return {
    write: (content) => opened.then((clipboard) => clipboard.write(content)),
    copyPicture: (url) => opened.then((clipboard) => clipboard.copyPicture(url)),
    tell: (listener) => void opened.then((clipboard) => clipboard.tell(listener)).catch(() => {}),
  };
}

async function load({ session, connection }: PageTarget, address: string): Promise<WebClipboard> {
  const loaded = new Promise<void>((resolve) => {
    session.on('Page.loadEventFired', () => resolve());
    session.onClosed(resolve);
  });
  await Promise.all([session.send('Page.enable'), session.send('Runtime.runIfWaitingForDebugger')]);
  await Promise.all([
    session.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
    session.send('Page.navigate', { url: address }),
  ]);
  await loaded;
  return createWebClipboard({ session, browser: connection.browser, origin: new URL(address).origin });
}
