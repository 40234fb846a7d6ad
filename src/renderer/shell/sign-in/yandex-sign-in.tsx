import { useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { focusTaken } from '../../kit/focus-return.ts';
import { bridge } from '../../page-bridge.ts';
import { FailureLine, useSignInFailure } from './sign-in-failure.tsx';
import type { CheckedServer } from './use-server-check.ts';

/** Sign-in on a page of the server, in the system's own browser. */
export function YandexSignIn({ server }: { server: CheckedServer }) {
  const [waiting, setWaiting] = useState(false);
  const { failure, setFailure } = useSignInFailure(server);
  const button = useRef<HTMLButtonElement>(null);

  // One button takes the place of the other, and its focus.
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the change
  useLayoutEffect(() => {
    if (!focusTaken()) button.current?.focus();
  }, [waiting]);

  const signIn = async () => {
    setWaiting(true);
    setFailure(null);
    const result = await bridge()
      .auth.signInWithBrowser()
      .catch(() => ({ ok: false, code: 'login_failed' }) as const);
    setWaiting(false);
    if (!result.ok) setFailure(result.code);
  };
  const cancel = () => {
    // The waiting call ends by it; until then there is nothing to tell.
    bridge()
      .auth.cancelBrowserSignIn()
      .catch(() => {});
  };

  if (waiting) {
    return (
      <>
        <p role="status" className="py-2 text-center text-balance">
          Продолжите вход в открывшемся браузере
        </p>
        <Button ref={button} look="outline" onClick={cancel} className="w-full">
          Отменить
        </Button>
      </>
    );
  }
  return (
    <>
      <Button ref={button} look="primary" onClick={signIn} className="w-full">
        Войти через Яндекс ID
      </Button>
      <FailureLine text={failure} />
    </>
  );
}
