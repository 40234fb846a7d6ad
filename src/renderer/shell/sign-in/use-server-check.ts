/*
 * Asks through the bridge whether the server answers and turns each reply into what the sign-in
 * screen can show. It asks for a new address, on window focus, on coming online, on demand, and by
 * timer while the server is down. All of these go through one attempt counter, so only the latest
 * question may write its answer.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { CertificateFault, ServerCheck } from '../../../shared/session-state.ts';
import { bridge } from '../../page-bridge.ts';

const DOWN_RECHECK_MS = 10_000;

export type ServerStatus = 'checking' | 'ok' | 'down';

export interface ServerState {
  readonly status: ServerStatus;
  /** Why a server that is there counts as down. */
  readonly certificate?: CertificateFault | undefined;
  readonly boxNewer: boolean;
  readonly notice: string | null;
}

export interface CheckedServer extends ServerState {
  /** Asks again, and shows it. */
  readonly recheck: () => void;
}

const CHECKING: ServerState = { status: 'checking', boxNewer: false, notice: null };
const DOWN: ServerState = { status: 'down', boxNewer: false, notice: null };

function stateOf(check: ServerCheck): ServerState {
  if (!check.reachable) return { ...DOWN, certificate: check.certificate };
  const boxNewer = check.verdict === 'box_newer';
  return { status: 'ok', boxNewer, notice: boxNewer ? null : check.notice };
}

/** Whether the server at this address answers; one that is down is asked again until it does. */
export function useServerCheck(origin: string): CheckedServer {
  const [server, setServer] = useState(CHECKING);
  const attempts = useRef(0);

  const check = useCallback(async () => {
    attempts.current += 1;
    const attempt = attempts.current;
    // A rejected call becomes DOWN too, so callers can drop the promise.
    const answer = await bridge()
      .auth.checkServer()
      .then(stateOf, () => DOWN);
    // With attempts 1 and 2 under way the counter stands at 2, and answer 1 is dropped even if it
    // comes last.
    if (attempt === attempts.current) setServer(answer);
  }, []);

  const recheck = useCallback(() => {
    setServer((known) => ({ ...known, status: 'checking' }));
    void check();
  }, [check]);

  useEffect(() => {
    setServer(CHECKING);
    if (origin === '') return;
    const checkQuietly = () => void check();
    checkQuietly();
    window.addEventListener('focus', checkQuietly);
    window.addEventListener('online', checkQuietly);
    return () => {
      // Makes an answer that is still under way for the old address count as outdated.
      attempts.current += 1;
      window.removeEventListener('focus', checkQuietly);
      window.removeEventListener('online', checkQuietly);
    };
  }, [origin, check]);

  useEffect(() => {
    if (server.status !== 'down') return;
    const timer = setInterval(() => void check(), DOWN_RECHECK_MS);
    return () => clearInterval(timer);
  }, [server.status, check]);

  return { ...server, recheck };
}
