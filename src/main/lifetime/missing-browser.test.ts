/*
 * Checks that both ways of telling about a missing browser carry the same text, and that the call
 * resolves when both fail. The stubs take the place of the system's notifications and of the
 * browser.
 */
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { tellOfMissingBrowser } from './missing-browser.ts';

test('without Chromium the system notifies, and a browser of another kind shows what to install', async () => {
  const { notifications, opener } = createFakeDesktop();
  const notices: string[] = [];
  let page = '';
  await tellOfMissingBrowser({
    notifications: { ...notifications, show: async ({ body }) => void notices.push(body) },
    opener: {
      ...opener,
      openAddress: async (address) => {
        // The page is read while the server still listens. Once this response closes, the wait for
        // a visitor ends without its time limit.
        page = await (await fetch(address)).text();
      },
    },
  });
  for (const text of [...notices, page]) expect(text).toContain('Нужен Chromium, Google Chrome или Microsoft Edge');
  expect(notices).toHaveLength(1);
});

test('where nothing can tell it, nothing waits', async () => {
  const fail = () => Promise.reject(new Error('Nobody is there'));
  const { opener } = createFakeDesktop();
  await tellOfMissingBrowser({ notifications: { show: fail }, opener: { ...opener, openAddress: fail } });
});
