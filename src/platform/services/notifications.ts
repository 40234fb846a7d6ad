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
    async show(notification) {
      if (system.showNotification) return system.showNotification(notification, sender);
      for (const page of openPages()) if (await isShownBy(page, notification)) return;
      throw new Error('No page may show notifications');
    },
  };
}

let shown = 0;

async function isShownBy(page: Page, { title, body, onClick }: Notification): Promise<boolean> {
  const name = `notice${++shown}`;
  // With the same tag, what the next document shows takes the place of this one.
  const content = [title, { body, tag: name }].map((value) => JSON.stringify(value)).join(', ');
  const notice = `(globalThis.${name} ??= new Notification(${content}))`;
  const whichComes = (yes: string, no: string) =>
    `new Promise((settle) => Object.assign(${notice}, { ${yes}: () => settle(true), ${no}: () => settle(false) }))`;

  const isShown = await ask(page, `Notification.permission === 'granted' && ${whichComes('onshow', 'onerror')}`);
  if (!isShown) return false;
  void ask(page, whichComes('onclick', 'onclose')).then((clicked) => clicked && onClick?.());
  return true;
}

const DOCUMENTS_ASKED = 5;

/** A document that is left before it has answered leaves the question to the next one. False when none answers. */
async function ask(page: Page, question: string): Promise<boolean> {
  for (let document = 1; document <= DOCUMENTS_ASKED && !page.destroyed; document += 1) {
    const answer = await page.evaluate(question).catch(() => null);
    if (answer !== null) return answer === true;
  }
  return false;
}
