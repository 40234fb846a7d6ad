import { useEffect, useState } from 'react';
import { bridge } from '../../bridge.ts';

const SIGN_IN_SCREEN_RETRY_MS = 10_000;

type Method = 'yandex' | 'password';

/** How the server at this address lets people in; null until it has told. */
export function useSignInScreen(origin: string, down: boolean): Method | null {
  const [known, setKnown] = useState<{ readonly origin: string; readonly method: Method } | null>(null);

  useEffect(() => {
    if (down) return;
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
  return down ? 'password' : null;
}
