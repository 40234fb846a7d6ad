/*
 * Runs the app in a browser against a fake bridge, covering sign-in, an unreachable server,
 * signing out and an engine that fails to start. Each test opens the app with a starting state,
 * then changes fields of `main` to alter what the next request gets.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { main } from '../fake-bridge.ts';
import { messageField, openApp } from '../open-app.tsx';

/**
 * A locator looks the field up anew at each use, so one constant serves every test.
 */
const email = page.getByLabelText('Почта');

afterEach(() => {
  // Runs after a failed test too, so fake intervals don't leak into the next one.
  vi.useRealTimers();
});

test('a wrong password is told, and only the password has to be typed again', async () => {
  await openApp({ signIn: { ok: false, code: 'invalid_credentials' } });
  // The keys below go to whatever has focus, so the test waits for the field to get it.
  await expect.element(email).toHaveFocus();
  await userEvent.keyboard('anna@example.org{Tab}wrong{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Неверная почта или пароль');
  await expect.element(email).toHaveValue('anna@example.org');

  main.signIn = { ok: true };
  // Nothing is clicked or cleared first: this works only if the failure has left the old password
  // selected, so that `right` replaces `wrong`.
  await userEvent.keyboard('right{Enter}');
  await expect.element(messageField).toHaveFocus();
  expect(main.credentials).toEqual({ email: 'anna@example.org', password: 'right' });
});

test('a server that is down is named, and asked again until it answers', async () => {
  // Only intervals are faked; the timeouts that `expect.element` may need for its retries go on in
  // real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  await openApp({ server: { reachable: false } });
  const alert = page.getByRole('alert');
  await expect.element(alert).toHaveTextContent('Сервер orvanta.example.org не отвечает.');

  // Set before the clock moves, so that the check due within those ten seconds already finds the
  // server up.
  main.server = { reachable: true, verdict: 'match', notice: null };
  vi.advanceTimersByTime(10_000);
  await expect.element(alert).not.toBeInTheDocument();
  await expect.element(page.getByRole('img', { name: 'отвечает', exact: true })).toBeVisible();
});

test('signing out brings the sign-in screen back', async () => {
  await openApp({ signedIn: true });
  await userEvent.click(page.getByRole('button', { name: 'orvanta.example.org' }));
  await userEvent.click(page.getByRole('menuitem', { name: 'Выйти из аккаунта' }));
  await expect.element(page.getByRole('heading', { name: 'Вход в Orvanta' })).toBeVisible();
  await expect.element(email).toHaveFocus();
});

test('an engine that does not start can be started again', async () => {
  await openApp({ signedIn: true, engine: 'idle' });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Ассистент не запустился.');
  main.engine = 'ready';
  await userEvent.click(page.getByRole('button', { name: 'Повторить' }));
  await expect.element(messageField).toHaveFocus();
});
