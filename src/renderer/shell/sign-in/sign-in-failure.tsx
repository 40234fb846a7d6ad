import { useState } from 'react';
import type { SignInFailure } from '../../../shared/session-state.ts';
import type { CheckedServer } from './use-server-check.ts';

/** The last two come from the form itself. */
type Failure = SignInFailure | 'email_missing' | 'password_missing';

const FAILURE_TEXT: Readonly<Record<Failure, string | null>> = {
  invalid_credentials: 'Неверная почта или пароль',
  rate_limited: 'Слишком много попыток входа — подождите и попробуйте снова',
  server_unreachable: 'Сервер недоступен — проверьте адрес',
  certificate_refused: 'Сертификат сервера не прошёл проверку',
  login_failed: 'Войти не удалось, попробуйте ещё раз',
  sign_in_refused: 'Сервер не разрешил вход в этот аккаунт',
  timed_out: 'Время на вход вышло, попробуйте ещё раз',
  browser_failed: 'Не удалось открыть браузер, попробуйте ещё раз',
  // The person knows.
  cancelled: null,
  email_missing: 'Введите почту целиком, например anna@example.ru',
  password_missing: 'Введите пароль',
};

/** These last only as long as the server is down. */
const SERVER_DOWN: readonly (Failure | null)[] = ['server_unreachable', 'certificate_refused'];

/** Why the last sign-in has failed: until the next one, or until a server that was down answers again. */
export function useSignInFailure({ status, recheck }: CheckedServer) {
  const [code, setCode] = useState<Failure | null>(null);
  const [lastAnswer, setLastAnswer] = useState(status);
  if (status !== 'checking' && status !== lastAnswer) {
    setLastAnswer(status);
    if (status === 'ok' && SERVER_DOWN.includes(code)) setCode(null);
  }
  return {
    failure: code && FAILURE_TEXT[code],
    setFailure(code: Failure | null) {
      setCode(code);
      if (SERVER_DOWN.includes(code)) recheck();
    },
  };
}

/** Under what has failed. */
export function FailureLine({ text }: { text: string | null }) {
  return (
    text !== null && (
      <p role="alert" className="text-center text-small text-balance text-destructive">
        {text}
      </p>
    )
  );
}
