import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Desktop } from '../../platform/desktop.ts';
import { sendPage } from '../loopback/send-page.ts';
import type { Trouble } from './start-trouble.ts';

/** A browser that the system starts first may take its time. */
const PATIENCE_MS = 30_000;

/**
 * Orvanta's windows are Chromium's. Where they don't open, whoever has started the program from a menu hears of it from
 * the system, and from a page in their own browser. Never fails: one of the two may be missing, too.
 */
export async function tellWithoutWindow(
  { notifications, opener }: Pick<Desktop, 'notifications' | 'opener'>,
  trouble: Trouble,
): Promise<void> {
  await Promise.allSettled([
    notifications.show({ title: trouble.heading, body: trouble.text }),
    showPage(opener, trouble),
  ]);
}

/** Some browsers may read no file of another program, so the page comes from here. */
async function showPage(opener: Desktop['opener'], trouble: Trouble): Promise<void> {
  const server = createServer((_, response) => sendPage(response, { status: 200, ...trouble }));
  try {
    await new Promise<void>((settle, fail) => {
      server.once('error', fail).listen(0, '127.0.0.1', settle);
    });
    const seen = new Promise((settle) => {
      server.once('request', (_, response) => response.once('close', settle));
      setTimeout(settle, PATIENCE_MS).unref();
    });
    await opener.openAddress(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
    await seen;
  } finally {
    server.close();
  }
}
