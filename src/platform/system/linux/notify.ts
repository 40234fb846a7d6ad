/*
 * Shows a notification through the desktop's notification service and, if it can be clicked, waits
 * for the click. The promise settles once the service has accepted the notification; clicks come
 * later, as signals.
 */
import type { Notification } from '../../services/notifications.ts';
import type { NotificationSender } from '../system.ts';
import type { SessionBus } from './dbus/session-bus.ts';

const NOTIFICATIONS = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};
/** This key stands for the notification itself, not for a button on it. */
const CLICK = ['default', ''];
const SYSTEM_DECIDES = -1;

/**
 * The ampersand goes first: after the others, the `&lt;` made from `<` would turn into `&amp;lt;`.
 */
const asMarkup = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

export async function notify(bus: SessionBus, notification: Notification, sender: NotificationSender): Promise<void> {
  const { title, body, onClick } = notification;
  const [abilities] = await bus.call(NOTIFICATIONS, 'GetCapabilities', '', []);
  const text = (abilities as string[]).includes('body-markup') ? asMarkup(body) : body;
  // The order and types must match the signature `susssasa{sv}i` below.
  const shown = [sender.name, 0, sender.icon ?? '', title, text, onClick ? CLICK : [], [], SYSTEM_DECIDES];
  const [number] = await bus.call(NOTIFICATIONS, 'Notify', 'susssasa{sv}i', shown);
  if (!onClick) return;
  // The signals tell of other programs' notifications too, so the number decides whether one is
  // meant.
  const stopClicks = bus.onSignal(NOTIFICATIONS, 'ActionInvoked', ([clicked]) => {
    if (clicked === number) onClick();
  });
  const stopWaiting = bus.onSignal(NOTIFICATIONS, 'NotificationClosed', ([closed]) => {
    if (closed !== number) return;
    stopClicks();
    stopWaiting();
  });
}
