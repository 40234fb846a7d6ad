/*
 * Turns the code of a failed sign-in into the sentence to show, or into null for 'cancelled'. The
 * table's key type leaves that code out, so failureText has to sort it out before the lookup.
 */
import type { SignInFailure } from '../../../shared/session-state.ts';

const FAILURE_TEXT: Readonly<Record<Exclude<SignInFailure, 'cancelled'>, string>> = {
  invalid_credentials: 'Неверная почта или пароль',
  rate_limited: 'Слишком много попыток входа — подождите и попробуйте снова',
  server_unreachable: 'Сервер недоступен — проверьте адрес',
  login_failed: 'Войти не удалось, попробуйте ещё раз',
  sign_in_refused: 'Сервер не разрешил вход в этот аккаунт',
  timed_out: 'Время на вход вышло, попробуйте ещё раз',
  browser_failed: 'Не удалось открыть браузер, попробуйте ещё раз',
};

/** Nothing for what the person has cancelled. */
export function failureText(code: SignInFailure): string | null {
  return code === 'cancelled' ? null : FAILURE_TEXT[code];
}
