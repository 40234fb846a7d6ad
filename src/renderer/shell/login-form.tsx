/*
 * Shows the password sign-in screen for the current server: a notice about its state, the form,
 * and a line with its address. One server check feeds both the notice and the line. When a sign-in
 * finds the server unreachable, the form asks for a new check, so that the rest of the screen
 * catches up with what the form has learnt. The form keeps its own input, progress and failure.
 */
import { type FormEvent, useRef, useState } from 'react';
import type { SessionState, SignInFailure } from '../../shared/session-state.ts';
import { bridge } from '../bridge.ts';
import { Button } from '../kit/button.tsx';
import { OrvantaMark } from '../kit/orvanta-mark.tsx';
import { TextField } from '../kit/text-field.tsx';
import { hostOf } from './host-of.ts';
import { ServerLine } from './server-line.tsx';
import { type ServerState, useServerCheck } from './use-server-check.ts';
import { WindowHeader } from './window-header.tsx';

const MARK_SIZE = 48;

/** By password; a sign-in through the browser can fail in more ways. */
const LOGIN_ERROR_TEXT: Partial<Record<SignInFailure, string>> = {
  invalid_credentials: 'Неверная почта или пароль',
  rate_limited: 'Слишком много попыток входа — подождите и попробуйте снова',
  server_unreachable: 'Сервер недоступен — проверьте адрес',
  login_failed: 'Войти не удалось, попробуйте ещё раз',
  sign_in_refused: 'Сервер не разрешил вход в этот аккаунт',
};

export function LoginForm({ state }: { state: SessionState }) {
  // `recheck` is taken out so that `server` holds just the state that the notice reads.
  const { recheck, ...server } = useServerCheck(state.serverOrigin);
  return (
    <div className="flex h-full flex-col overflow-y-auto">
      <WindowHeader />
      <main className="flex flex-1 flex-col px-4">
        <div className="mx-auto my-auto flex w-full max-w-form flex-col pb-6">
          <OrvantaMark size={MARK_SIZE} className="mx-auto" />
          <h1 className="mt-4 text-center text-title font-semibold">Вход в Orvanta</h1>
          <div className="flex min-h-14 items-center justify-center py-2 text-center text-small text-balance">
            <ServerNotice origin={state.serverOrigin} server={server} />
          </div>
          <PasswordForm remembered={state.persistenceEnabled} onServerUnreachable={recheck} />
        </div>
        <footer className="shrink-0 py-5">
          <ServerLine origin={state.serverOrigin} locked={state.serverAddressLocked} status={server.status} />
        </footer>
      </main>
    </div>
  );
}

function ServerNotice({ origin, server }: { origin: string; server: ServerState }) {
  // The order is the priority: a server that doesn't answer hides the other two messages, and a
  // version mismatch hides the server's own notice.
  if (server.status === 'down') {
    return (
      <p role="alert" className="text-destructive">
        Сервер {hostOf(origin)} не отвечает.
      </p>
    );
  }
  if (server.boxNewer) return <p role="status">Сервер обновился, а приложение нет. Обновите Orvanta</p>;
  // Without a notice this is an empty value, which React renders as nothing.
  return server.notice && <p role="status">{server.notice}</p>;
}

function PasswordForm({ remembered, onServerUnreachable }: { remembered: boolean; onServerUnreachable: () => void }) {
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [signingIn, setSigningIn] = useState(false);
  // Null means that nothing has failed, or that a new attempt is under way.
  const [failure, setFailure] = useState<SignInFailure | null>(null);
  const passwordField = useRef<HTMLInputElement>(null);

  const signIn = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Disables the submit button until the answer comes, which also keeps Enter in a field from
    // sending the form twice.
    setSigningIn(true);
    // Cleared before the request, so the old message isn't shown during the new attempt, and the
    // same failure appears as a new alert.
    setFailure(null);
    // A rejected call is turned into an ordinary `login_failed` result, so the lines below run
    // either way and the button can't stay disabled.
    const result = await bridge()
      .auth.login({ email, password })
      .catch(() => ({ ok: false, code: 'login_failed' }) as const);
    setSigningIn(false);
    // Nothing is left to do here on success; the form doesn't switch screens itself.
    if (result.ok) return;
    setFailure(result.code);
    if (result.code === 'server_unreachable') onServerUnreachable();
    // Selects the whole password and focuses it, so typing replaces it; the e-mail stays as it
    // was.
    if (result.code === 'invalid_credentials') passwordField.current?.select();
  };

  return (
    <form onSubmit={signIn} className="flex flex-col gap-4">
      <TextField
        label="Почта"
        type="email"
        required
        autoComplete="off"
        autoFocus
        value={email}
        onChange={(event) => setEmail(event.target.value)}
      />
      <TextField
        label="Пароль"
        type="password"
        required
        autoComplete="off"
        ref={passwordField}
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
      <Button type="submit" look="primary" disabled={signingIn} className="mt-1 w-full">
        {signingIn ? 'Входим…' : 'Войти'}
      </Button>
      <div className="min-h-10 text-center text-small text-balance">
        {failure !== null && (
          <p role="alert" className="text-destructive">
            {LOGIN_ERROR_TEXT[failure] ?? LOGIN_ERROR_TEXT.login_failed}
          </p>
        )}
        {!remembered && <p className="text-muted-foreground">Вход не запомнится после закрытия приложения</p>}
      </div>
    </form>
  );
}
