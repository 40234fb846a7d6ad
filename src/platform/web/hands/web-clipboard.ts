import { setTimeout as wait } from 'node:timers/promises';
import type { ProtocolSession } from '../../chromium/devtools-connection.ts';
import type { Copied } from '../../messages/web-view.ts';
import clipboard from '../../page/web/own-clipboard.ts?script';

/** The clipboard of a browser without a window, which other programs don't see. */
export interface WebClipboard {
  /** Does nothing when Chromium refuses. */
  write(content: Copied): Promise<void>;
  /** As a site would do it: it is told as any other copy. Takes a data URL. */
  copyPicture(url: string): Promise<void>;
  /** Whoever asked last hears of the next copies. */
  tell(listener: (copied: Copied) => void): void;
}

interface WebClipboardNeeds {
  /** Of a page of the platform's own. */
  readonly session: ProtocolSession;
  readonly browser: ProtocolSession;
  /** That page's. */
  readonly origin: string;
  /** Settles when it is there and has the focus. */
  readonly load: () => Promise<unknown>;
}

/** A process that dies as soon as it starts would else be started without end. */
const NEW_PROCESS_AFTER_MS = 500;

const BINDING = 'tellCopied';
const WATCH = `globalThis.own = ${clipboard};
globalThis.writeClipboard = own.watchClipboard((copied) => ${BINDING}(JSON.stringify(copied)));`;

export function createWebClipboard({ session, browser, origin, load }: WebClipboardNeeds): WebClipboard {
  let listener: (copied: Copied) => void = () => {};
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === BINDING) listener(JSON.parse(payload) as Copied);
  });
  const begin = async () => {
    await load();
    await Promise.all([
      browser.send('Browser.grantPermissions', {
        origin,
        permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite'],
      }),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: BINDING }),
      session.send('Runtime.evaluate', { expression: WATCH }),
    ]);
  };
  let ready: Promise<void>;
  const follow = (beginning: Promise<void>) => {
    ready = beginning;
    ready.catch(() => {}); // The browser has ended.
  };
  follow(begin());
  session.on('Inspector.targetCrashed', () => follow(wait(NEW_PROCESS_AFTER_MS, null, { ref: false }).then(begin)));

  const run = async (expression: string) => {
    try {
      await ready;
      await session.send('Runtime.evaluate', { expression, awaitPromise: true, userGesture: true });
    } catch {
      // The browser has ended, or the content is longer than it takes.
    }
  };

  return {
    write: ({ text, html, image }) => run(`writeClipboard(${JSON.stringify({ text, html, image })})`),
    copyPicture: (url) => run(`own.copyPicture(${JSON.stringify(url)})`),
    tell(next) {
      listener = next;
    },
  };
}
