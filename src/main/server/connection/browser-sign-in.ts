import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { resolveServerUrl } from '../../../contract/box-requests.ts';
import {
  DESKTOP_LOOPBACK_CALLBACK_PATH,
  DESKTOP_LOOPBACK_HOST,
  desktopLoopbackCallbackQuerySchema,
  SITE_SIGN_IN_PATH,
} from '../../../contract/sign-in.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { ServerAddress } from '../../../shared/server-address.ts';
import type { SignInFailure, SignInResult } from '../../../shared/session-state.ts';
import type { Logger } from '../../log/logger.ts';
import { ownHosts, sameSecret } from '../../loopback/loopback-callers.ts';
import { isAnothersPeer } from '../../loopback/peer-user.ts';
import { sendPage } from '../../loopback/send-page.ts';
import { SIGN_IN_PAGES } from './sign-in-pages.ts';

const STATE_BYTES = 32;

export interface BrowserSignInDeps {
  readonly address: ServerAddress;
  readonly timeoutMs: number;
  readonly logger: Logger;
  /** Opens the address in the system's browser; rejects when that can't be done. */
  open(url: string): Promise<void>;
  exchange(code: string, state: string): Promise<SignInResult>;
  bringWindowForward(): void;
}

export interface BrowserSignIn {
  /** Never fails. */
  readonly result: Promise<SignInResult>;
  isOver(): boolean;
  /** Ends the wait for the browser; a sign-in that is already being answered goes on. */
  cancel(): void;
}

/**
 * Sends the person to the server's sign-in page in the system's browser and waits, on a port of this machine, until the
 * browser comes back with a one-time code.
 */
export function startBrowserSignIn(deps: BrowserSignInDeps): BrowserSignIn {
  const { address, timeoutMs, logger, open, exchange, bringWindowForward } = deps;
  const state = randomBytes(STATE_BYTES).toString('base64url');
  let settle: (outcome: SignInResult) => void;
  const result = new Promise<SignInResult>((resolve) => {
    settle = resolve;
  });
  let phase: 'waiting' | 'answering' | 'over' = 'waiting';

  const conclude = (outcome: SignInResult) => {
    if (phase === 'over') return;
    phase = 'over';
    clearTimeout(timer);
    server.close();
    server.closeAllConnections();
    if (!outcome.ok) logger.warn(`Browser sign-in ended without a session (${outcome.code})`);
    settle(outcome);
  };

  const giveUpWaiting = (code: SignInFailure) => {
    if (phase === 'waiting') conclude({ ok: false, code });
  };

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const query = callbackQuery(request);
    if (!query) return sendPage(response, SIGN_IN_PAGES.unknown);
    if (phase !== 'waiting') return sendPage(response, SIGN_IN_PAGES.handled);
    const callback = desktopLoopbackCallbackQuerySchema.safeParse(Object.fromEntries(query));
    if (!callback.success || !sameSecret(callback.data.state, state)) {
      logger.warn('Browser sign-in callback refused: state did not match');
      return sendPage(response, SIGN_IN_PAGES.failed);
    }
    // The state stands in the command line that opens the browser, which all users of the machine can read.
    if (await isAnothersPeer(request.socket)) {
      logger.warn('Browser sign-in callback refused: it came from another user of this machine');
      return sendPage(response, SIGN_IN_PAGES.failed);
    }
    if (phase !== 'waiting') return sendPage(response, SIGN_IN_PAGES.handled);
    phase = 'answering';
    const outcome = await exchange(callback.data.code, state);
    const finish = () => {
      conclude(outcome);
      bringWindowForward();
    };
    // Concluding closes the port, which would cut off the page that tells the person how it went.
    if (request.socket.destroyed) return finish();
    request.socket.once('close', finish);
    sendPage(response, pageFor(outcome));
  };

  const server = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      logger.error(`Browser sign-in failed: ${messageOf(error)}`);
      conclude({ ok: false, code: 'login_failed' });
    });
  });
  const timer = setTimeout(giveUpWaiting, timeoutMs, 'timed_out').unref();
  server.on('error', () => conclude({ ok: false, code: 'login_failed' }));
  server.listen(0, DESKTOP_LOOPBACK_HOST, () => {
    // Closing a server that doesn't listen yet doesn't stop it from listening.
    if (phase === 'over') {
      server.close();
      return;
    }
    const { port } = server.address() as AddressInfo;
    const query = new URLSearchParams({ port: String(port), state });
    open(resolveServerUrl(address.origin, `${SITE_SIGN_IN_PATH}?${query}`)).catch(() =>
      giveUpWaiting('browser_failed'),
    );
  });
  server.unref();

  return { result, isOver: () => phase === 'over', cancel: () => giveUpWaiting('cancelled') };
}

/** The query of a callback, or null for any other request. The server's page sends the browser here: any origin may. */
function callbackQuery(request: IncomingMessage): URLSearchParams | null {
  const { method, url, headers } = request;
  const target = `http://${DESKTOP_LOOPBACK_HOST}${url}`;
  if (method !== 'GET' || !ownHosts(request).includes(headers.host ?? '') || !URL.canParse(target)) return null;
  const { pathname, searchParams } = new URL(target);
  return pathname === DESKTOP_LOOPBACK_CALLBACK_PATH ? searchParams : null;
}

function pageFor(outcome: SignInResult) {
  if (outcome.ok) return SIGN_IN_PAGES.signedIn;
  return outcome.code === 'sign_in_refused' ? SIGN_IN_PAGES.refused : SIGN_IN_PAGES.failed;
}
