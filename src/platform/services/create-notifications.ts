/*
 * Shows a notification through the system where it offers a function for that, and otherwise
 * through the first open page whose document has the permission. Both ways end in a boolean: a
 * rejected system call or a failed evaluation counts as not shown.
 */
import type { Page } from '../page.ts';
import type { NotificationSender, System } from '../system/system.ts';
import type { Notification, Notifications } from './notifications.ts';

interface NotificationsDeps extends NotificationSender {
  readonly system: Pick<System, 'showNotification'>;
  /** Asked where Chromium's notifications are the system's own. */
  readonly openPages: () => Page[];
}

export function createNotifications({ system, openPages, ...sender }: NotificationsDeps): Notifications {
  return {
    async show(notification) {
      if (!system.showNotification) return showByPage(openPages(), notification);
      return system.showNotification(notification, sender).then(
        () => true,
        () => false,
      );
    },
  };
}

/** By the first page that has the permission. */
async function showByPage(pages: readonly Page[], { title, body, onClick }: Notification): Promise<boolean> {
  // JSON text serves as JavaScript literals, so quotes and line breaks in the title or body stay
  // inside the strings of the evaluated expression.
  const [titleText, options] = [title, { body }].map((value) => JSON.stringify(value));
  for (const page of pages) {
    const shown = await page
      .evaluate(
        `Notification.permission === 'granted' && Boolean(globalThis.notice = new Notification(${titleText}, ${options}))`,
      )
      .catch(() => false);
    if (!shown) continue;
    const clicked = page.evaluate(
      'new Promise((settle) => { notice.onclick = () => settle(true); notice.onclose = () => settle(false); })',
    );
    // Not awaited: `show` resolves once the notification exists, and a failure while waiting for
    // the click is dropped.
    clicked.then((yes) => yes && onClick?.()).catch(() => {});
    return true;
  }
  return false;
}
