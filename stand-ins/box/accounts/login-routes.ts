import {
  DESKTOP_LOOPBACK_CALLBACK_PATH,
  DESKTOP_LOOPBACK_HOST,
  DESKTOP_SIGN_IN_EXCHANGE_PATH,
  desktopSignInExchangeRequestSchema,
  desktopSignInExchangeResponseSchema,
  desktopSignInStartSchema,
  SITE_SIGN_IN_PATH,
} from '../../../src/contract/sign-in.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { refuse } from '../checked-routes.ts';
import type { CredentialCheck } from './credential-check.ts';
import { loginPage, strayLoginPage } from './login-page.ts';
import { createSignInCodes } from './sign-in-codes.ts';

/** How an application signs somebody in through the browser: the page, the way back, and the code for a session. */
export function loginRoutes({ database, sessions, routes, settings }: BoxParts, check: CredentialCheck): Routes {
  const codes = createSignInCodes(database);
  const startOf = (query: URLSearchParams) =>
    settings.browserSignIn ? desktopSignInStartSchema.safeParse(Object.fromEntries(query)).data : undefined;

  return {
    [`GET ${SITE_SIGN_IN_PATH}`]: ({ query }) => {
      const start = startOf(query);
      return start ? loginPage(start) : strayLoginPage();
    },

    [`POST ${SITE_SIGN_IN_PATH}`]: async ({ query, body }) => {
      const start = startOf(query);
      if (!start || !Buffer.isBuffer(body)) return strayLoginPage();
      const { port, state } = start;
      const form = new URLSearchParams(body.toString());
      const email = form.get('email') ?? '';
      const checked = await check(email, form.get('password') ?? '');
      if (checked.outcome === 'wrong') {
        return loginPage({ port, email, complaint: 'Неверная почта или пароль', status: 401 });
      }
      if (checked.outcome === 'too_many') {
        const complaint = 'Слишком много попыток входа — подождите и попробуйте снова';
        return loginPage({ port, email, complaint, status: 429 });
      }
      // Somebody who is blocked goes back, too: the application then hears why from the exchange.
      const answer = new URLSearchParams({ code: codes.issue(checked.personId, state), state });
      const location = `http://${DESKTOP_LOOPBACK_HOST}:${port}${DESKTOP_LOOPBACK_CALLBACK_PATH}?${answer}`;
      return { status: 303, headers: { location, 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' } };
    },

    [`POST ${DESKTOP_SIGN_IN_EXCHANGE_PATH}`]: routes.forAnybody(
      { body: desktopSignInExchangeRequestSchema, answer: desktopSignInExchangeResponseSchema },
      ({ body }) => {
        const personId = codes.redeem(body.code, body.state);
        if (!personId) return refuse(400, 'invalid_code');
        const person = database.first<{ banned: number }>('SELECT banned FROM people WHERE id = ?', personId);
        return person?.banned === 0 ? { token: sessions.begin(personId) } : refuse(403, 'sign_in_refused');
      },
    ),
  };
}
