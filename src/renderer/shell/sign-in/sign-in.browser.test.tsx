/*
 * Drives the whole program in a real browser against a fake main process, mostly through the
 * sign-in screen. Each test opens the app with chosen answers, acts by keyboard and mouse, and
 * reads what is on the page or what the fake has received. Fields of main and variables captured
 * by the answers are changed midway, to let the server or the bridge answer differently from then
 * on. Elements are found by role, label or text, so the Russian wording is part of what is
 * checked.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeAnswers } from '../../../bridge/fake-main-process.ts';
import type { ServerSwitch, SessionState, SignInResult, SignInScreen } from '../../../shared/session-state.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';
import { useOwnStorage } from '../../testing/own-storage.ts';

/**
 * The base state for tests that bring their own; they spread it and override single fields.
 */
const SIGNED_OUT: SessionState = {
  authenticated: false,
  persistenceEnabled: true,
  serverOrigin: 'https://orvanta.example.org',
  serverAddressLocked: false,
};

/**
 * A locator and not an element: it is looked up anew at each use, so it serves all tests.
 */
const email = page.getByLabelText('Почта');

// The test with fake intervals would otherwise leave them to the tests after it.
afterEach(() => {
  vi.useRealTimers();
});

test('a wrong password is told where nothing moves, and only the password has to be typed again', async () => {
  await openApp({
    signIn: { ok: false, code: 'invalid_credentials' },
    answers: { authState: () => ({ ...SIGNED_OUT, persistenceEnabled: false }) },
  });
  await expect.element(email).toHaveFocus();
  // Measured before the first message appears, to be compared once two have been shown.
  const { top } = email.element().getBoundingClientRect();
  const alert = page.getByRole('alert');
  // 'anna' without an @ doesn't pass as an e-mail, so the form stops here and puts the focus back
  // on that field. That is why the next keystrokes complete the address without a click.
  await userEvent.keyboard('anna{Tab}wrong{Enter}');
  await expect.element(alert).toHaveTextContent('Введите почту целиком');
  await userEvent.keyboard('{End}@example.org{Enter}');
  await expect.element(alert).toHaveTextContent('Неверная почта или пароль');
  expect(email.element().getBoundingClientRect().top).toBe(top);
  await expect.element(email).toHaveValue('anna@example.org');

  main.signIn = { ok: true };
  // Typed with no click and nothing deleted: the refused password is still selected, so 'right'
  // replaces 'wrong'. Had only the focus been set, the credentials checked below would hold both.
  await userEvent.keyboard('right{Enter}');
  await expect.element(messageField).toHaveFocus();
  // The server hasn't told the name.
  await expect.element(page.getByRole('button', { name: 'anna@example.org' })).toBeVisible();
  expect(main.credentials).toEqual({ email: 'anna@example.org', password: 'right' });
});

test('the e-mail outlives a restart until the person has signed in, the password doesn’t', async () => {
  await openApp({ answers: { authNotedEmail: () => 'anna@' } });
  await expect.element(email).toHaveValue('anna@');
  await userEvent.keyboard('{End}example.org{Tab}right');
  // Reads the log anew at each call, so polling sees notes that arrive later.
  const told = () => main.received('authNoteEmail');
  await expect.poll(() => told().at(-1)).toBe('anna@example.org');
  await userEvent.keyboard('{Enter}');
  await expect.element(messageField).toBeVisible();
  // An empty note is what wipes the remembered e-mail after success.
  expect(told().at(-1)).toBe('');
  // Looks through all the notes and not just the last, since the password must not turn up in any
  // of them.
  expect(told().join()).not.toContain('right');
});

test('a server that is down is named, and asked again until it answers', async () => {
  // Only the intervals are faked. Timeouts stay real, so that waiting for elements goes on
  // working.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  // The question about the sign-in screen is left without an answer for good, and the password
  // form has to be usable all the same.
  await openApp({
    server: { reachable: false },
    signIn: { ok: false, code: 'server_unreachable' },
    answers: { authSignInScreen: () => new Promise(() => {}) },
  });
  const alert = page.getByRole('alert');
  await expect.element(alert).toHaveTextContent('Сервер orvanta.example.org не отвечает.');
  await userEvent.keyboard('anna@example.org{Tab}right{Enter}');
  // Two alerts stand at once, the form's and the notice's, so each is picked out by its text.
  await expect.element(alert.filter({ hasText: 'Сервер недоступен — проверьте адрес' })).toBeVisible();
  await expect.element(alert.filter({ hasText: 'не отвечает' })).toBeVisible();

  main.server = { reachable: true, verdict: 'match', notice: null };
  // Lets the repeated check come round without ten seconds of real waiting.
  vi.advanceTimersByTime(10_000);
  // Both alerts have to go: the notice because the server answers, and the form's failure because
  // it holds only while the server is down.
  await expect.element(alert).not.toBeInTheDocument();
  // Exact, as 'не отвечает' contains the same word.
  await expect.element(page.getByRole('img', { name: 'отвечает', exact: true })).toBeVisible();
});

test('a server whose certificate is refused isn’t said to be silent', async () => {
  await openApp({
    server: { reachable: false, certificate: 'untrusted' },
    signIn: { ok: false, code: 'certificate_refused' },
  });
  const alert = page.getByRole('alert');
  await expect.element(alert).toHaveTextContent('Компьютер не доверяет сертификату');
  await userEvent.keyboard('anna@example.org{Tab}right{Enter}');
  await expect.element(alert.filter({ hasText: 'не прошёл проверку' })).toBeVisible();
  await userEvent.click(page.getByRole('button', { name: 'orvanta.example.org' }));
  await expect.element(page.getByRole('dialog').getByText('сертификат не принят')).toBeVisible();
  // Searches the whole page, because the state is told in several places: the notice, the dot's
  // neighbour in the picker and the form.
  expect(document.body.textContent).not.toContain('не отвечает');
});

test('a server with a browser sign-in is asked until it says so, and keeps it', async () => {
  // Read afresh by the answer below, so an assignment changes what the next question gets.
  let screen: SignInScreen = 'unknown';
  await openApp({ answers: { authSignInScreen: () => screen } });
  await expect.element(email).toBeVisible();
  screen = 'yandex';
  // Coming back to the window is what makes the program ask again.
  dispatchEvent(new Event('focus'));
  const button = page.getByRole('button', { name: 'Войти через Яндекс ID' });
  await expect.element(button).toBeVisible();

  // From here the fake would answer 'password'. The button must stay even so, through an outage
  // and the recovery after it.
  screen = 'password';
  main.server = { reachable: false };
  dispatchEvent(new Event('focus'));
  await expect.element(page.getByRole('alert')).toBeVisible();
  main.server = { reachable: true, verdict: 'match', notice: null };
  dispatchEvent(new Event('focus'));
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  // The count is awaited first: the button is on the page already, and looking at it before the
  // question has gone out would prove nothing.
  await expect.poll(() => main.received('authSignInScreen').length).toBe(3);
  await expect.element(button).toBeVisible();
});

test('a browser sign-in can be given up without a reproach; one that fails says why', async () => {
  // Replaced by the resolver of the pending sign-in each time one starts, so the test or the
  // cancel button can end it at will.
  let end = (_: SignInResult) => {};
  const answers: FakeAnswers = {
    authSignInScreen: () => 'yandex',
    authSignInWithBrowser: () => new Promise((resolve) => (end = resolve)),
    authCancelBrowserSignIn: () => end({ ok: false, code: 'cancelled' }),
  };
  await openApp({ answers });
  const button = page.getByRole('button', { name: 'Войти через Яндекс ID' });
  await userEvent.click(button);
  const cancel = page.getByRole('button', { name: 'Отменить' });
  // The focus moves to the button that gives up, and back afterwards, so the whole round needs
  // just Enter.
  await expect.element(cancel).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(button).toHaveFocus();
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();

  await userEvent.keyboard('{Enter}');
  await expect.element(cancel).toBeVisible();
  end({ ok: false, code: 'server_unreachable' });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Сервер недоступен — проверьте адрес');
  // One more than the check on opening: a failure that blames the server has it checked again,
  // while giving up does not.
  expect(main.received('authCheckServer')).toHaveLength(2);
});

test('another server is chosen from the keyboard, and what was typed for the sign-in stays', async () => {
  const other = 'https://other.example.org';
  let answer: ServerSwitch = { ok: false, message: 'Это не похоже на адрес.' };
  const answers: FakeAnswers = {
    authRecentServers: () => ['https://orvanta.example.org', other],
    // The new state is pushed before the answer returns, so the origin has already changed when
    // the picker learns of its success. A refusal pushes nothing.
    authSetServerAddress() {
      if (answer.ok) main.push('authStateChanged', { ...SIGNED_OUT, serverOrigin: other });
      return answer;
    },
  };
  await openApp({ answers });
  await expect.element(email).toHaveFocus();
  await userEvent.keyboard('anna@example.org');
  await userEvent.click(page.getByRole('button', { name: 'orvanta.example.org' }));
  await expect.element(page.getByLabelText('Другой сервер')).toHaveFocus();
  await userEvent.keyboard('other{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Это не похоже на адрес.');

  answer = { ok: true, switched: true };
  // This is the row in the list. The same name two lines further down is the button that opens the
  // popover, as the dialog has closed by then.
  await userEvent.click(page.getByRole('button', { name: 'other.example.org' }));
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await expect.element(page.getByRole('button', { name: 'other.example.org' })).toBeVisible();
  await expect.element(email).toHaveValue('anna@example.org');
  // Typed text goes out just as it was entered, while a row sends its full origin.
  expect(main.received('authSetServerAddress')).toEqual(['other', other]);
});

test('a program that knows no server asks for one before anything else', async () => {
  const answers: FakeAnswers = {
    authState: () => ({ ...SIGNED_OUT, serverOrigin: '' }),
    authRecentServers: () => [],
    authSetServerAddress() {
      main.push('authStateChanged', SIGNED_OUT);
      return { ok: true, switched: true };
    },
  };
  await openApp({ answers });
  // Nothing was clicked: with an empty origin the popover opens by itself and its field takes the
  // focus.
  await expect.element(page.getByLabelText('Другой сервер')).toHaveFocus();
  dispatchEvent(new Event('focus'));
  // Even a return to the window must not ask anything of a server that has no address.
  expect([...main.received('authCheckServer'), ...main.received('authSignInScreen')]).toEqual([]);
  await userEvent.keyboard('orvanta.example.org{Enter}');
  await expect.element(email).toBeVisible();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('an address that is fixed can’t be changed, and nobody is sent to change it', async () => {
  await openApp({
    server: { reachable: false },
    answers: { authState: () => ({ ...SIGNED_OUT, serverAddressLocked: true, persistenceEnabled: false }) },
  });
  await expect.element(page.getByText('· Адрес задан администратором')).toBeVisible();
  // Anchored at the end, which shows that the advice to choose another server isn't added.
  await expect.element(page.getByRole('alert')).toHaveTextContent(/не отвечает\.$/);
  // The host is still named, but as plain text and not as a button.
  await expect.element(page.getByRole('button', { name: 'orvanta.example.org' })).not.toBeInTheDocument();
  await expect.element(page.getByText('Вход не запомнится после закрытия приложения')).toBeVisible();
});

test('a program older than its server is brought up to date from here; what fails is told', async () => {
  await openApp({
    server: { reachable: true, verdict: 'box_newer', notice: 'Приложение старее сервера' },
    answers: {
      updateApply: () => ({ ok: false, message: 'Обновление ещё не готово.' }),
    },
  });
  await expect.element(page.getByText('Сервер обновился, а приложение нет. Обновите Orvanta')).toBeVisible();
  // The banner with the update takes the place of the server's own notice.
  await expect.element(page.getByText('Приложение старее сервера')).not.toBeInTheDocument();
  main.push('updateChanged', { phase: 'downloading', version: '2.0.0', percent: 40 });
  await expect.element(page.getByText('Скачивается…')).toBeVisible();
  // Delivery by link labels the button 'Скачать'; another delivery would read 'Обновить'.
  main.push('updateChanged', { phase: 'ready', version: '2.0.0', delivery: 'link', waiting: false });
  await userEvent.click(page.getByRole('button', { name: 'Скачать' }));
  // The refusal from updateApply opens the tooltip without any hovering.
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Обновление ещё не готово.');
});

test('signing out brings the sign-in screen back', async () => {
  useOwnStorage();
  await openApp({ signedIn: true });
  // No name has been told here, so the account button is called after the server.
  await userEvent.click(page.getByRole('button', { name: 'orvanta.example.org' }));
  await userEvent.click(page.getByRole('menuitem', { name: 'Настройки' }));
  await userEvent.click(page.getByRole('button', { name: 'Выйти' }));
  await expect.element(page.getByRole('heading', { name: 'Вход в Orvanta' })).toBeVisible();
  await expect.element(email).toHaveFocus();
});

// Four starts over one storage: the name is learnt, then drawn without an answer from the server,
// then forgotten on a signed-out start, so the last one falls back to the host.
test('a start without the server still calls the person by name, until they sign out', async () => {
  useOwnStorage();
  const body = { user: { id: 'usr_1', name: 'Анна Соколова' } };
  const account = (name: string) => page.getByRole('button', { name });
  await openApp({ signedIn: true, answers: { apiRequest: () => ({ outcome: 'response', status: 200, body }) } });
  await expect.element(account('Анна Соколова')).toBeVisible();
  await openApp({ signedIn: true });
  await expect.element(account('Анна Соколова')).toBeVisible();
  await openApp();
  await expect.element(email).toBeVisible();
  await openApp({ signedIn: true });
  await expect.element(account('orvanta.example.org')).toBeVisible();
});

test('an engine that does not start can be started again', async () => {
  await openApp({ signedIn: true, engine: 'idle' });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Ассистент не запустился.');
  await expect.element(page.getByRole('button', { name: 'Повторить' })).toHaveFocus();
  // Set before Enter, so that the retry meets an engine that is ready. The focus on 'Повторить'
  // makes the key enough.
  main.engine = 'ready';
  await userEvent.keyboard('{Enter}');
  await expect.element(messageField).toHaveFocus();
});
