import type { Page } from '../page.ts';

export interface Notification {
  readonly title: string;
  readonly body: string;
  readonly onClick?: () => void;
}

export interface Notifications {
  /** Fails where the system shows none. */
  show(notification: Notification): Promise<void>;
}

export interface NotificationSender {
  readonly name: string;
  /** Path of a PNG file. */
  readonly icon?: string;
}

export type ShowNotification = (notification: Notification, sender: NotificationSender) => Promise<void>;

interface NotificationsDeps extends NotificationSender {
  readonly system: { readonly showNotification: ShowNotification | null };
  /** Asked where Chromium's notifications are the system's own. */
  readonly openPages: () => Page[];
}

export function createNotifications({ system, openPages, ...sender }: NotificationsDeps): Notifications {
  return {
    show: (notification) =>
      system.showNotification ? system.showNotification(notification, sender) : showByPage(openPages(), notification),
  };
}

let shown = 0;

/** By the first page that has the permission. */
async function showByPage(pages: readonly Page[], { title, body, onClick }: Notification): Promise<void> {
  const [titleText, options] = [title, { body }].map((value) => JSON.stringify(value));
  const notice = `notice${++shown}`;
  for (const page of pages) {
    const isShown = await page
      .evaluate(
        `Notification.permission === 'granted' && Boolean(globalThis.${notice} = new Notification(${titleText}, ${options}))`,
      )
      .catch(() => false);
    if (!isShown) continue;
    const clicked = page.evaluate(
      `new Promise((settle) => { ${notice}.onclick = () => settle(true); ${notice}.onclose = () => settle(false); })`,
    );
    // The page may go before its notification.
    void clicked.catch(() => false).then((yes) => yes && onClick?.());
    return;
  }
  throw new Error('No page may show notifications');
}
