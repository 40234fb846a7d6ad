/*
 * Checks that a given trouble reaches the person both as a notice and as a page, and that the call
 * resolves when neither way works.
 */
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { tellWithoutWindow } from './tell-without-window.ts';

test('without a window the system notifies, and the person’s browser shows what to do', async () => {
  const { notifications, opener } = createFakeDesktop();
  const notices: string[] = [];
  let page = '';
  const outside = {
    notifications: { ...notifications, show: async ({ body }: { body: string }) => void notices.push(body) },
    opener: {
      ...opener,
      openAddress: async (address: string) => {
        // Fetching here plays the browser: the server is still listening, and the finished
        // response lets the call return early.
        page = await (await fetch(address)).text();
      },
    },
  };
  await tellWithoutWindow(outside, { heading: 'Окна нет', text: 'Обновите браузер' });
  for (const text of [...notices, page]) expect(text).toContain('Обновите браузер');
  expect(notices).toHaveLength(1);
});

test('where nothing can tell it, nothing waits', async () => {
  // Serves as both the notifier and the opener, so nothing is left that could tell the trouble;
  // the test passes if the call doesn't reject.
  const fail = () => Promise.reject(new Error('Nobody is there'));
  const { opener } = createFakeDesktop();
  await tellWithoutWindow(
    { notifications: { show: fail }, opener: { ...opener, openAddress: fail } },
    { heading: '', text: '' },
  );
});
