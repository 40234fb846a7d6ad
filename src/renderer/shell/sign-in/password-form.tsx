/*
 * Draws the sign-in by e-mail and password and carries one attempt through: check the fields, mark
 * the attempt as running, ask the bridge, then show why it failed. The typed values and the
 * running flag belong to the parent and come back as props; the form itself keeps the failure and
 * a handle on the password field.
 */
import { type FormEvent, useRef } from 'react';
import type { Credentials } from '../../../shared/session-state.ts';
import { Button } from '../../kit/button.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { forgetKnownPerson, noteKnownPerson } from '../../organisation/person.ts';
import { bridge } from '../../page-bridge.ts';
import { FailureLine, useSignInFailure } from './sign-in-failure.tsx';
import type { CheckedServer } from './use-server-check.ts';

interface PasswordFormProps {
  readonly server: CheckedServer;
  readonly credentials: Credentials;
  readonly onChange: (credentials: Credentials) => void;
  readonly signingIn: boolean;
  readonly onSigningIn: (signingIn: boolean) => void;
}

export function PasswordForm({ server, credentials, onChange, signingIn, onSigningIn }: PasswordFormProps) {
  const { failure, setFailure } = useSignInFailure(server);
  const password = useRef<HTMLInputElement>(null);

  const signIn = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // noValidate keeps the browser's own messages away, yet :invalid still matches. The first
    // match in document order is taken, so with both fields empty the e-mail is named. 'anna' has
    // no @ and gives email_missing as well.
    const unfinished = event.currentTarget.querySelector<HTMLInputElement>(':invalid');
    if (unfinished) {
      unfinished.focus();
      return setFailure(unfinished.type === 'email' ? 'email_missing' : 'password_missing');
    }
    onSigningIn(true);
    setFailure(null);
    // Before the answer: whoever is signed in is drawn at once.
    noteKnownPerson({ name: null, email: credentials.email });
    // A rejected call becomes an ordinary login_failed result, so the lines below run either way
    // and the button is switched on again.
    const result = await bridge()
      .auth.login(credentials)
      .catch(() => ({ ok: false, code: 'login_failed' }) as const);
    onSigningIn(false);
    if (result.ok) return;
    forgetKnownPerson();
    // For a code that blames the server, this also has the server checked again.
    setFailure(result.code);
    // The button that was pressed was switched off, and has lost the focus.
    if (result.code === 'invalid_credentials') password.current?.select();
    else password.current?.focus();
  };

  return (
    // The browser would ask for what is missing in its own language.
    <form noValidate onSubmit={signIn} className="flex flex-col gap-4">
      <TextField
        label="Почта"
        type="email"
        required
        autoComplete="off"
        autoFocus
        value={credentials.email}
        onChange={({ target }) => onChange({ ...credentials, email: target.value })}
      />
      <TextField
        label="Пароль"
        type="password"
        required
        autoComplete="off"
        ref={password}
        value={credentials.password}
        onChange={({ target }) => onChange({ ...credentials, password: target.value })}
      />
      <Button type="submit" look="primary" disabled={signingIn} className="mt-1 w-full">
        {signingIn ? 'Входим…' : 'Войти'}
      </Button>
      <FailureLine text={failure} />
    </form>
  );
}
