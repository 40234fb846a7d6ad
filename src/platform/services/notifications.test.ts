/*
 * Runs `createNotifications` against a fake page that evaluates expressions in the test's own
 * global scope, where a stub takes the place of the browser's `Notification`. One test clicks two
 * notifications shown together, the other checks how refusals by page and by system reach the
 * caller.
 */
import { runInThisContext } from 'node:vm';
import { afterEach, expect, test, vi } from 'vitest';
import type { Page } from '../page.ts';
import { createNotifications } from './notifications.ts';

interface Shown {
  onshow(): void;
  onclick(): void;
}

afterEach(() => vi.unstubAllGlobals());

const openPage = (permission: string) => {
  const shown: Shown[] = [];
  // The expression shares `globalThis` with the test, so it sees the stubbed class, and globals it
  // sets last from one call to the next.
  const page: Partial<Page> = { evaluate: async (expression) => runInThisContext(expression) };
  class PageNotification {
    static readonly permission = permission;
    constructor() {
      const notification = this as unknown as Shown;
      shown.push(notification);
      // Comes a microtask later, because the handlers are assigned only after the constructor has
      // returned.
      queueMicrotask(() => notification.onshow());
    }
  }
  vi.stubGlobal('Notification', PageNotification);
  return { shown, openPages: () => [page as Page] };
};

test('of two notifications shown at one moment by a page each has its own click', async () => {
  const { shown, openPages } = openPage('granted');
  const notifications = createNotifications({ system: { showNotification: null }, openPages, name: 'Test' });
  const clicked: string[] = [];
  const show = (title: string) => notifications.show({ title, body: '', onClick: () => clicked.push(title) });
  // The two calls overlap, so a global name shared by both notifications would mix up their
  // handlers.
  await Promise.all([show('first'), show('second')]);
  for (const notification of shown) notification.onclick();
  // Polled, since a click passes through promises before it reaches `onClick`.
  await expect.poll(() => clicked).toEqual(['first', 'second']);
});

test('tells why a notification was not shown', async () => {
  const { openPages } = openPage('denied');
  const notice = { title: '', body: '' };
  const byPage = createNotifications({ system: { showNotification: null }, openPages, name: 'Test' });
  await expect(byPage.show(notice)).rejects.toThrow('No page');
  const refuse = () => Promise.reject(new Error('There is no bus'));
  const bySystem = createNotifications({ system: { showNotification: refuse }, openPages, name: 'Test' });
  await expect(bySystem.show(notice)).rejects.toThrow('There is no bus');
});
