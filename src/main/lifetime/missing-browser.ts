import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Desktop } from '../../platform/desktop.ts';
import { type PageForBrowser, sendPage } from '../loopback/send-page.ts';

const HEADING = 'Orvanta не может запуститься';
const NEEDED = 'Нужен Chromium, Google Chrome или Microsoft Edge, а на этом компьютере их нет.';
const PAGE: PageForBrowser = {
  status: 200,
  heading: HEADING,
  text: `${NEEDED} Установите один из них, например из магазина приложений, и запустите Orvanta снова.`,
};
/** A browser that the system starts first may take its time. */
const PATIENCE_MS = 30_000;

/**
 * Orvanta's windows are Chromium's. Without it, whoever has started the program from a menu hears of it from the system,
 * and from a page in a browser of another kind. Never fails: one of the two may be missing, too.
 */
export async function tellOfMissingBrowser(desktop: Pick<Desktop, 'notifications' | 'opener'>): Promise<void> {
  const notice = { title: HEADING, body: `${NEEDED} Установите один из них и запустите Orvanta снова.` };
  await Promise.allSettled([desktop.notifications.show(notice), showPage(desktop.opener)]);
}

/** Some browsers may read no file of another program, so the page comes from here. */
async function showPage(opener: Desktop['opener']): Promise<void> {
  const server = createServer((_, response) => sendPage(response, PAGE));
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
