import { type ReactNode, useEffect, useState } from 'react';
import type { Credentials, SessionState } from '../../../shared/session-state.ts';
import { OrvantaMark } from '../../kit/orvanta-mark.tsx';
import { forgetKnownPerson } from '../../organisation/person.ts';
import { bridge } from '../../page-bridge.ts';
import { AppMenuButton } from '../corner-buttons.tsx';
import { PasswordForm } from './password-form.tsx';
import { ServerLine } from './server-line.tsx';
import { ServerNotice } from './server-notice.tsx';
import { useServerCheck } from './use-server-check.ts';
import { YandexSignIn } from './yandex-sign-in.tsx';

const MARK_SIZE = 48;

/** The screen of whoever isn't signed in. What is typed there outlives a change of server. */
export function LoginForm({ state }: { state: SessionState }) {
  const { serverOrigin: origin, serverAddressLocked: locked, persistenceEnabled } = state;
  const server = useServerCheck(origin);
  const method = useSignInScreen(origin, server.status === 'down');
  const [credentials, setCredentials] = useCredentials();
  const [signingIn, setSigningIn] = useState(false);
  // The state is told anew without it.
  const [hasExpired] = useState(state.hasExpired === true);
  useEffect(forgetKnownPerson, []);

  return (
    <SignInFrame
      notice={<ServerNotice origin={origin} locked={locked} server={server} hasExpired={hasExpired} />}
      footer={<ServerLine origin={origin} locked={locked} server={server} signingIn={signingIn} />}
    >
      {method === 'yandex' && <YandexSignIn server={server} />}
      {method === 'password' && (
        <PasswordForm
          server={server}
          credentials={credentials}
          onChange={setCredentials}
          signingIn={signingIn}
          onSigningIn={setSigningIn}
        />
      )}
      {method !== null && !persistenceEnabled && (
        <p className="text-center text-small text-balance text-muted-foreground">
          Вход не запомнится после закрытия приложения
        </p>
      )}
    </SignInFrame>
  );
}

interface SignInFrameProps {
  readonly notice?: ReactNode;
  readonly footer?: ReactNode;
  readonly children?: ReactNode;
}

/** Has room for everything before it is known. */
export function SignInFrame({ notice, footer, children }: SignInFrameProps) {
  return (
    <div className="flex h-full flex-col overflow-y-auto">
      <header className="flex h-12 shrink-0 items-center px-(--sidebar-toggle-left)">
        <AppMenuButton />
      </header>
      <main className="flex flex-1 flex-col px-4">
        <div className="mx-auto my-auto flex w-full max-w-form flex-col pb-8">
          <OrvantaMark size={MARK_SIZE} className="mx-auto" />
          <h1 className="mt-4 text-center text-title font-semibold">Вход в Orvanta</h1>
          <div className="flex min-h-19 items-center justify-center py-2 text-center text-small text-balance">
            {notice}
          </div>
          {/* A failure grows into the room below, and moves nothing. */}
          <div className="flex h-66 flex-col gap-3">{children}</div>
        </div>
        <footer className="flex min-h-14 shrink-0 justify-center py-3">{footer}</footer>
      </main>
    </div>
  );
}

/** The e-mail outlives a restart in the middle of the sign-in; the password is kept nowhere. */
function useCredentials(): [Credentials, (changed: Credentials) => void] {
  const [credentials, setCredentials] = useState<Credentials>({ email: '', password: '' });
  useEffect(() => {
    const { auth } = bridge();
    auth.notedEmail().then(
      (email) => setCredentials((typed) => (typed.email === '' ? { ...typed, email } : typed)),
      () => {},
    );
    // The screen goes when the person has signed in.
    return () => auth.noteEmail('');
  }, []);
  const change = (changed: Credentials) => {
    setCredentials(changed);
    if (changed.email !== credentials.email) bridge().auth.noteEmail(changed.email);
  };
  return [credentials, change];
}

const SIGN_IN_SCREEN_RETRY_MS = 10_000;

type Method = 'yandex' | 'password';

/** How the server at this address lets people in; null until it has told. */
function useSignInScreen(origin: string, down: boolean): Method | null {
  const [known, setKnown] = useState<{ readonly origin: string; readonly method: Method } | null>(null);

  useEffect(() => {
    if (origin === '' || down) return;
    let timer: ReturnType<typeof setTimeout>;
    let gone = false;
    const stopWaiting = () => {
      clearTimeout(timer);
      removeEventListener('focus', askAgain);
    };
    function askAgain() {
      stopWaiting();
      void ask();
    }
    async function ask() {
      const screen = await bridge()
        .auth.signInScreen()
        .catch(() => 'unknown' as const);
      if (gone) return;
      const method = screen === 'yandex' ? 'yandex' : 'password';
      // Once it was offered it stays, whatever a server in trouble says later.
      setKnown((before) => (before?.origin === origin && before.method === 'yandex' ? before : { origin, method }));
      if (screen !== 'unknown') return;
      timer = setTimeout(askAgain, SIGN_IN_SCREEN_RETRY_MS);
      addEventListener('focus', askAgain);
    }
    void ask();
    return () => {
      gone = true;
      stopWaiting();
    };
  }, [origin, down]);

  if (known?.origin === origin) return known.method;
  // Kept from now on: the form, with why it has failed, must not go whenever the server is asked anew.
  if (down) setKnown({ origin, method: 'password' });
  return null;
}
