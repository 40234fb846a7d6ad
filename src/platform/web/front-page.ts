import type { PageTarget } from '../chromium/frame-processes.ts';
import { createWebClipboard, type WebClipboard } from './hands/web-clipboard.ts';

/**
 * A page of the platform's own in front of all others. Chromium tells the front page of a browser that it is seen,
 * whatever the program says, and lends the clipboard to a page with the focus alone. No site may know its address. The
 * first site needn't wait for it.
 */
export function openFrontPage({ session, connection }: PageTarget, address: string): WebClipboard {
  const begun = Promise.all([session.send('Page.enable'), session.send('Runtime.runIfWaitingForDebugger')]);
  const load = async () => {
    const loaded = new Promise<void>((resolve) => {
      session.on('Page.loadEventFired', () => resolve());
      session.onClosed(resolve);
    });
    await begun;
    // Without a process it answers nothing else first.
    await session.send('Page.navigate', { url: address });
    await loaded;
    await session.send('Emulation.setFocusEmulationEnabled', { enabled: true });
  };
  return createWebClipboard({ session, browser: connection.browser, origin: new URL(address).origin, load });
}
