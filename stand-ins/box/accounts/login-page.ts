/*
 * Renders the browser's login form and the page for a login address that can't be used. The form
 * has no action, so it posts back to its own address and keeps the query. The application's port
 * goes into the origins passed to htmlReply.
 */
import { DESKTOP_LOOPBACK_HOST } from '../../../src/contract/sign-in.ts';
import type { Reply } from '../../local-server.ts';
import { escaped, htmlReply } from '../html-page.ts';

interface LoginForm {
  /** Where the application waits; the browser may be sent there and nowhere else. */
  readonly port: number;
  readonly email?: string;
  readonly complaint?: string;
  readonly status?: number;
}

export function loginPage({ port, email = '', complaint = '', status = 200 }: LoginForm): Reply {
  // The cursor starts in the first field still to be filled: the password if an address is already
  // there, otherwise the address.
  const [emailFocus, passwordFocus] = email ? ['', ' autofocus'] : [' autofocus', ''];
  return htmlReply(
    status,
    `'self' http://${DESKTOP_LOOPBACK_HOST}:${port}`,
    'Вход в Orvanta',
    `<p>После входа браузер вернёт вас в приложение.</p>
<form method="post">
<label>Почта <input name="email" type="email" required autocomplete="username" value="${escaped(email)}"${emailFocus}></label>
<label>Пароль <input name="password" type="password" required autocomplete="current-password" aria-describedby="complaint"${passwordFocus}></label>
<button>Войти</button>
<p role="alert" id="complaint">${complaint}</p>
</form>`,
  );
}

/** For an address that no application has made. */
export const strayLoginPage = (): Reply =>
  htmlReply(400, "'none'", 'Войти отсюда не получится', '<p>Вернитесь в приложение и начните вход ещё раз.</p>');
