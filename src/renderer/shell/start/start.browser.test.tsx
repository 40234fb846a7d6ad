/*
 * Checks in a browser what the start of the page shows when something is wrong: a server whose
 * contract doesn't fit, a shell that refuses to tell its state, an interface that throws while
 * drawing. The first two open the app with prepared bridge answers; the last renders just the
 * boundary and the toaster.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ErrorBoundary } from '../../errors/error-boundary.tsx';
import { toast } from '../../kit/toast-store.ts';
import { Toaster } from '../../kit/toaster.tsx';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';

const info = { appVersion: '1.0.0', engineVersion: '1.0.0', contractNotice: 'Обновите сервер.' };

function Broken(): never {
  throw new Error('no chat');
}

test.each([
  ['box_older', true],
  ['box_newer', false],
] as const)(
  'a server that doesn’t fit is told above the workspace, unless the program is too old: %s',
  async (contractVerdict, told) => {
    await openApp({ signedIn: true, answers: { appInfo: () => ({ ...info, contractVerdict }) } });
    // Waits for the workspace first: before it is there the notice is missing anyway, and a count
    // of 0 would prove nothing.
    await expect.element(messageField).toHaveFocus();
    await expect.poll(() => page.getByText(info.contractNotice).length).toBe(told ? 1 : 0);
  },
);

test('a shell that does not answer is told in place of an endless loading', async () => {
  await openApp({ answers: { authState: () => Promise.reject(new Error('No answer')) } });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Оболочка не отвечает — перезапустите приложение.');
});

test('an interface that can’t be drawn says so, is reported once and hears when the person is back; toasts still show', async () => {
  main.reset();
  // React writes errors caught by a boundary to the console, which would clutter the test's
  // output.
  vi.spyOn(console, 'error').mockReturnValue();
  const onReturn = vi.fn();
  await render(
    <>
      <ErrorBoundary onReturn={onReturn}>
        <Broken />
      </ErrorBoundary>
      <Toaster />
    </>,
  );
  await expect.element(page.getByRole('alert')).toHaveTextContent('Что-то сломалось в интерфейсе.');
  expect(main.received('logRecord')).toMatchObject([{ message: 'Error: no chat', fields: { source: 'react' } }]);
  window.dispatchEvent(new Event('focus'));
  expect(onReturn).toHaveBeenCalled();
  toast({ title: 'Сохранено' });
  await expect.element(page.getByText('Сохранено')).toBeVisible();
});
